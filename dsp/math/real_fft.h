#pragma once

#include <memory>

#include "dsp/math/aligned_floats.h"

namespace vec {

/// An in-place FFT of real samples, for sizes that are a power of two (2 and up; other sizes are rounded down, and
/// below 2 nothing is transformed).
///
/// A spectrum of N values is packed: [0] is DC, [1] is Nyquist, then the real and imaginary parts of bins 1 to N/2 - 1.
/// The exponent is -i 2 pi k n / N; the forward transform doesn't scale.
///
/// Each object has its own scratch buffer: one thread at a time. Copies share the twiddle tables.
class RealFFT {
 public:
  RealFFT() = default;
  /// The inverse divides by the size if `divideInverse` is set, and multiplies by `gain`. The FFT uses the CPU's widest
  /// SIMD vectors, of 4, 8 or 16 floats; tests use `widest` to force those of older CPUs.
  explicit RealFFT(int size, bool divideInverse = true, float gain = 1, int widest = 16);

  int size() const { return length; }
  void forward(float* samples) { forward(samples, nullptr, samples); }
  /// Transforms the samples times the window, which may be null. `spectrum` may be `samples`.
  void forward(const float* samples, const float* window, float* spectrum);
  void inverse(float* spectrum);

 private:
  struct Tables;
  int length = 0;
  float inverseScale = 1;
  std::shared_ptr<const Tables> tables;
  ZAlignedFloats work;
};

}  // namespace vec
