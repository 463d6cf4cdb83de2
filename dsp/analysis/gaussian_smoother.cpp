/*
 * Builds a normalised Gaussian kernel and slides it over a curve, as a weighted mean or a weighted
 * maximum. Each call first lays a padded copy of the source into the shared scratch buffer, so
 * that edges need no special cases. Narrow kernels run tap by tap; wide ones may go through an
 * FFT, with a kernel spectrum cached until the width or the transform size changes.
 */
#include "dsp/analysis/gaussian_smoother.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"

void ZGaussianSmoother::SetWidth(double newWidth) {
  // Negative widths and NaN become 0, and the cap keeps the kernel length within an int.
  newWidth = newWidth > 0 ? std::min(newWidth, 1e6) : 0;
  if (newWidth == width) return;
  width = newWidth;
  halfWidth = int(std::ceil(width));
  kernel.assign(2 * halfWidth + 1, 1.0f);
  for (int d = 1; d <= halfWidth; ++d) {
    // At width 10 a neighbour 5 values away has x = 1 and so the unscaled weight e^-1, about 0.37.
    const double x = 2 * d / width;
    kernel[halfWidth - d] = kernel[halfWidth + d] = float(std::exp(-x * x));
  }
  centreWeight = float(1 / vec::sum(kernel.data(), int(kernel.size())));
  vec::scale(kernel.data(), centreWeight, int(kernel.size()));
  // PrepareKernelSpectrum compares only sizes, so a spectrum left here would go on applying the
  // old kernel.
  kernelSpectrum.clear();
}

void ZGaussianSmoother::SetSmoothness(double smoothness) {
  const double values = std::floor(smoothness * 1024 + 0.5);
  SetWidth(values < 3 ? 1 : std::min(values, 1024.0));
}

void ZGaussianSmoother::ApplySymmetricKernel(float* destination, const float* source, int count, bool fast) {
  Apply(destination, source, count, fast, false);
}

void ZGaussianSmoother::ApplySymmetricKernelCircular(float* destination, const float* source, int count, bool fast) {
  Apply(destination, source, count, fast, true);
}

void ZGaussianSmoother::Apply(float* destination, const float* source, int count, bool fast, bool circular) {
  if (count <= 0) return;
  const int taps = 2 * halfWidth + 1, needed = count + 2 * halfWidth;
  if (!fast || halfWidth < 31) {
    scratch.resize(std::max<size_t>(scratch.size(), needed));
    Pad(scratch.data(), source, count, needed, circular);
    vec::scaleCopy(destination, scratch.data(), kernel[0], count);
    for (int k = 1; k < taps; ++k) vec::addScaled(destination, scratch.data() + k, kernel[k], count);
    return;
  }
  const int size = int(std::bit_ceil(unsigned(needed)));
  scratch.resize(std::max<size_t>(scratch.size(), size));
  Pad(scratch.data(), source, count, size, circular);
  PrepareKernelSpectrum(size);
  fft.forward(scratch.data());
  vec::multiplySpectra(scratch.data(), kernelSpectrum.data(), size);
  fft.inverse(scratch.data());
  // The first 2 * halfWidth results wrap around to the end of the buffer. After them, result i + 2
  // * halfWidth covers padded[i] to padded[i + 2 * halfWidth], which is centred on source[i].
  vec::copy(destination, scratch.data() + 2 * halfWidth, count);
}

void ZGaussianSmoother::Pad(float* padded, const float* source, int count, int length, bool circular) const {
  if (circular) {
    // With count 8 and half width 3 the copy begins at source[5] and runs 5, 6, 7, 0, 1 and so on.
    for (int i = 0, from = count - halfWidth % count; i < length; ++i, ++from) padded[i] = source[from %= count];
    return;
  }
  vec::fill(padded, source[0], halfWidth);
  vec::copy(padded + halfWidth, source, count);
  vec::fill(padded + halfWidth + count, source[count - 1], length - halfWidth - count);
}

void ZGaussianSmoother::PrepareKernelSpectrum(int size) {
  if (int(kernelSpectrum.size()) == size) return;
  if (fft.size() != size) fft = vec::RealFFT(size);
  kernelSpectrum.assign(size, 0.0f);
  std::copy(kernel.begin(), kernel.end(), kernelSpectrum.begin());
  fft.forward(kernelSpectrum.data());
}

void ZGaussianSmoother::ApplyMaximumKernel(float* destination, const float* source, int count) {
  if (count <= 0) return;
  const int needed = count + 2 * halfWidth;
  scratch.resize(std::max<size_t>(scratch.size(), needed + count));
  float *padded = scratch.data(), *weighted = padded + needed;
  Pad(padded, source, count, needed, false);
  vec::scaleCopy(destination, padded, kernel[0], count);
  for (int k = 1; k < int(kernel.size()); ++k) {
    vec::scaleCopy(weighted, padded + k, kernel[k], count);
    vec::maximum(destination, weighted, count);
  }
  // Undoes the scaling to the sum 1, so that the centre counts fully and a peak keeps its height.
  vec::scale(destination, 1 / centreWeight, count);
}
