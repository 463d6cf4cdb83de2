/*
 * Holds the kernels of the smoother against the Gaussian formula in Bell. SetWidth or
 * SetSmoothness comes first and stays in force for the calls that follow; a kernel then smooths a
 * curve, in place or into another buffer. For the symmetric kernels the last argument allows the
 * fast way, whose result must agree with the direct sums.
 */
#include "dsp/analysis/gaussian_smoother.h"

#include <gtest/gtest.h>

#include "tests/dsp/signals.h"

namespace {

// Falls to exp(-1) at half the width and to exp(-4), about 0.018, at the width itself.
double Bell(double distance, double width) {
  return std::exp(-4 * distance * distance / (width * width));
}

TEST(GaussianSmoother, ImpulseResponseIsGaussian) {
  // 2.5 after 2.9: another bell of as many values. 40: through the Fourier transform.
  ZGaussianSmoother smoother;
  for (const double width : {1.0, 2.9, 2.5, 10.0, 40.0})
    for (const bool fast : {false, true}) {
      std::vector<float> curve(200);
      // In the middle of 200 values even the widest bell, from 60 to 140, does not touch the ends.
      curve[100] = 1;
      smoother.SetWidth(width);
      smoother.ApplySymmetricKernel(curve.data(), curve.data(), 200, fast);
      double sum = 0;
      for (const float x : curve) sum += x;
      EXPECT_NEAR(sum, 1, 1e-5) << width;
      for (int d = 1; d <= std::ceil(width); ++d) {
        // Dividing by the centre removes the scale that makes the sum 1.
        EXPECT_NEAR(curve[100 + d] / curve[100], Bell(d, width), 1e-4) << width << " " << d;
        EXPECT_NEAR(curve[100 - d], curve[100 + d], 1e-6);
      }
    }
}

TEST(GaussianSmoother, FFTConvolutionMatchesDirectConvolution) {
  for (const int width : {30, 31, 100, 1024}) {
    const std::vector<float> noise = Noise(1024);
    ZGaussianSmoother smoother;
    smoother.SetWidth(width);
    for (const bool circular : {false, true}) {
      const auto apply =
          circular ? &ZGaussianSmoother::ApplySymmetricKernelCircular : &ZGaussianSmoother::ApplySymmetricKernel;
      std::vector<float> plain(1024), fast(1024);
      (smoother.*apply)(plain.data(), noise.data(), 1024, false);
      (smoother.*apply)(fast.data(), noise.data(), 1024, true);
      EXPECT_LT(LargestDifference(plain, fast), 1e-6) << width;
    }
  }
}

TEST(GaussianSmoother, EndsArePaddedOrWrapped) {
  // If zeros stood beyond the ends, they would pull the outer values below 3.
  std::vector<float> flat(50, 3.0f), period(50);
  period[0] = 1;
  ZGaussianSmoother smoother;
  smoother.SetSmoothness(0.01);
  smoother.ApplySymmetricKernel(flat.data(), flat.data(), 50, true);
  EXPECT_LT(LargestDifference(flat, std::vector<float>(50, 3.0f)), 1e-5);
  smoother.ApplyMaximumKernel(flat.data(), flat.data(), 50);
  EXPECT_LT(LargestDifference(flat, std::vector<float>(50, 3.0f)), 1e-5);

  smoother.ApplySymmetricKernelCircular(period.data(), period.data(), 50, true);
  for (int d = 1; d <= 10; ++d) {
    EXPECT_NEAR(period[50 - d], period[d], 1e-7);
    EXPECT_NEAR(period[d] / period[0], Bell(d, 10), 1e-5);
  }
}

TEST(GaussianSmoother, MaximumKeepsPeaks) {
  std::vector<float> curve(100);
  curve[30] = 5;
  curve[34] = 4;
  ZGaussianSmoother smoother;
  smoother.SetWidth(8);
  smoother.ApplyMaximumKernel(curve.data(), curve.data(), 100);
  for (int i = 0; i < 100; ++i) {
    // The bells are cut off at the width and compete instead of adding up: at 34 the first gives 5
    // * exp(-1) = 1.84 and the second 4, so 4 stays.
    const double first = std::abs(i - 30) <= 8 ? 5 * Bell(i - 30, 8) : 0;
    const double second = std::abs(i - 34) <= 8 ? 4 * Bell(i - 34, 8) : 0;
    EXPECT_NEAR(curve[i], std::max(first, second), 1e-5) << i;
  }
}

}  // namespace
