/*
 * Checks the real FFT against a sum written out term by term, and its inverse against the samples
 * that went in. Spectra are compared in the packed layout: the first two places hold the real
 * parts of terms 0 and n / 2, then term k has its real and imaginary part at 2k and 2k + 1.
 * Further tests cover a window, the scale of the inverse and the product of two spectra.
 */
#include "dsp/math/real_fft.h"

#include <gtest/gtest.h>

#include "dsp/math/vector_math.h"
#include "tests/dsp/signals.h"

namespace {

/// The packed spectrum by its definition, for the terms from `first` on.
std::vector<double> PlainTerm(const std::vector<float>& x, int k) {
  double re = 0, im = 0;
  for (size_t i = 0; i < x.size(); ++i) {
    // The product comes close to 2^35 at the largest size, so it needs 64 bits. Taking it modulo
    // the size first keeps the angle within one turn and the sine accurate.
    const double angle = 2 * M_PI * double(uint64_t(i) * k % x.size()) / double(x.size());
    re += x[i] * std::cos(angle), im -= x[i] * std::sin(angle);
  }
  return {re, im};
}

/// With the vectors of each kind of processor, as far as this one has them.
using RealFFTOfWidth = testing::TestWithParam<int>;
INSTANTIATE_TEST_SUITE_P(All, RealFFTOfWidth, testing::Values(4, 8, 16));

TEST_P(RealFFTOfWidth, GivesThePackedSpectrumAndTheSamplesBack) {
  for (int n = 2; n <= 262144; n *= 2) {
    const std::vector<float> samples = Noise(n);
    std::vector<float> x = samples;
    vec::RealFFT fft(n, true, 1, GetParam());
    fft.forward(x.data());
    const double tolerance = 1e-6 * std::sqrt(n) * std::log2(n) + 1e-6;
    EXPECT_NEAR(x[0], PlainTerm(samples, 0)[0], tolerance) << n;
    EXPECT_NEAR(x[1], PlainTerm(samples, n / 2)[0], tolerance) << n;
    // All terms of small sizes, some of the large ones.
    for (int k = 1; k < n / 2; k += n <= 2048 ? 1 : n / 61) {
      const std::vector<double> term = PlainTerm(samples, k);
      ASSERT_NEAR(x[2 * k], term[0], tolerance) << n << " " << k;
      ASSERT_NEAR(x[2 * k + 1], term[1], tolerance) << n << " " << k;
    }
    fft.inverse(x.data());
    EXPECT_LT(LargestDifference(x, samples), 2e-6) << n;
  }
}

TEST_P(RealFFTOfWidth, AppliesAWindow) {
  for (const int n : {16, 128, 4096}) {
    const std::vector<float> samples = Noise(n), window = Noise(n, 2);
    std::vector<float> spectrum(n), expected(n);
    for (int i = 0; i < n; ++i) expected[i] = samples[i] * window[i];
    vec::RealFFT fft(n, true, 1, GetParam());
    fft.forward(expected.data());
    fft.forward(samples.data(), window.data(), spectrum.data());
    EXPECT_LT(LargestDifference(spectrum, expected), 1e-4) << n;
  }
}

TEST(RealFFT, InverseScalesAsAsked) {
  for (const int n : {16, 1024}) {
    const std::vector<float> samples = Noise(n);
    std::vector<float> x = samples, expected = samples;
    // Without scaling a round trip multiplies by n, and the factor 0.5 leaves n / 2: 8 for 16
    // samples.
    vec::RealFFT fft(n, false, 0.5f);
    fft.forward(x.data());
    fft.inverse(x.data());
    for (float& v : expected) v *= float(n) / 2;
    EXPECT_LT(LargestDifference(x, expected), n * 1e-6) << n;
  }
}

TEST(RealFFT, ProductOfSpectraConvolves) {
  const int n = 256;
  std::vector<float> x = Noise(n), late(n);
  std::vector<float> expected(n);
  late[3] = 2;  // three samples later, twice as loud
  // The convolution is circular: sample 255 comes out at (255 + 3) % 256 = 2.
  for (int i = 0; i < n; ++i) expected[(i + 3) % n] = 2 * x[i];
  vec::RealFFT fft(n);
  fft.forward(x.data());
  vec::RealFFT copy = fft;
  copy.forward(late.data());
  vec::multiplySpectra(x.data(), late.data(), n);
  fft.inverse(x.data());
  EXPECT_LT(LargestDifference(x, expected), 1e-5);
}

}  // namespace
