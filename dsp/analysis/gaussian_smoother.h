#pragma once

#include <vector>

#include "dsp/math/real_fft.h"

/// Smooths curves and spectra with a Gaussian kernel: weighted means, or weighted maxima that follow the peaks.
///
///     ZGaussianSmoother smoother;
///     smoother.SetWidth(10);
///     smoother.ApplySymmetricKernel(smoothed, curve, 1024, true);
///
/// The destination may be the source. One thread at a time. Allocates until it has seen its largest curve.
class ZGaussianSmoother {
 public:
  /// In values: where the Gaussian has fallen to e^-4 on each side. The initial width of 0 changes nothing.
  void SetWidth(double width);
  /// From 0 to 1, where 1 is a width of 1024: the setting of the spectrum displays.
  void SetSmoothness(double smoothness);
  /// The number of neighbours on each side that a value depends on.
  int GetHalfWidth() const { return halfWidth; }

  /// The curve is padded with its first and last value. `fast` allows FFT convolution for wide kernels; the results are
  /// the same within rounding.
  void ApplySymmetricKernel(float* destination, const float* source, int count, bool fast);
  /// For one period of a repeating signal. At least as long as the width.
  void ApplySymmetricKernelCircular(float* destination, const float* source, int count, bool fast);
  /// An isolated peak keeps its height, and its neighbours rise to the Gaussian below it.
  void ApplyMaximumKernel(float* destination, const float* source, int count);

 private:
  void Apply(float* destination, const float* source, int count, bool fast, bool circular);
  void Pad(float* padded, const float* source, int count, int length, bool circular) const;
  void PrepareKernelSpectrum(int size);

  double width = 0;
  int halfWidth = 0;
  std::vector<float> kernel = {1};  // 2 * halfWidth + 1 values with the sum 1
  float centreWeight = 1;           // the largest of them
  std::vector<float> scratch;
  vec::RealFFT fft;
  std::vector<float> kernelSpectrum;  // empty until needed
};
