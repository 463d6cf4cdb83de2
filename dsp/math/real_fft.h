#pragma once

#include <memory>

#include "dsp/math/aligned_floats.h"

namespace vec {

/// The Fourier transform of real samples, in place, for sizes that are a power of two (2 and up; any other is rounded
/// down, below 2 nothing is transformed).
///
/// A spectrum of N values is packed: [0] the constant part, [1] the term at half the sample rate, then real and
/// imaginary part of the terms 1 to N/2 - 1. The exponent is -i 2 pi k n / N; forward doesn't scale.
///
/// Each object has work space of its own: one thread at a time. Copies share the tables.
class RealFFT {
 public:
  RealFFT() = default;
  /// The inverse divides by the size when asked to, and multiplies by the gain. It works with the processor's widest
  /// vectors, of 4, 8 or 16 values; with `widest`, tests take the way of older processors.
  explicit RealFFT(int size, bool divideInverse = true, float gain = 1, int widest = 16);

  int size() const { return length; }
  void forward(float* samples) { forward(samples, nullptr, samples); }
  /// Of the samples times the window, if there is one. The spectrum may be the samples.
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
