#pragma once

#include <memory>
#include <vector>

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
  /// The inverse divides by the size when asked to, and multiplies by the gain.
  explicit RealFFT(int size, bool divideInverse = true, float gain = 1);

  int size() const { return length; }
  void forward(float* samples);
  void inverse(float* spectrum);

 private:
  struct Tables;
  int length = 0;
  float inverseScale = 1;
  std::shared_ptr<const Tables> tables;
  std::vector<float> work;
};

}  // namespace vec
