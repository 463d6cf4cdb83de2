#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>

/// Vectorized (SIMD) operations on arrays of samples. For all of them: a count of 0 or less does nothing; a destination
/// may be exactly one of the sources, but must not overlap otherwise (except in move); any alignment; no allocation;
/// any thread.
namespace vec {

template <class T>
void fill(T* d, std::type_identity_t<T> value, int n) {
  if (n > 0) std::fill_n(d, n, value);
}
template <class T>
void zero(T* d, int n) {
  fill(d, T(), n);
}
template <class T>
void copy(T* d, const T* s, int n) {
  if (n > 0 && d != s) std::copy_n(s, n, d);
}
/// The arrays may overlap.
template <class T>
void move(T* d, const T* s, int n) {
  if (n <= 0 || d == s) return;
  d < s ? void(std::copy(s, s + n, d)) : void(std::copy_backward(s, s + n, d + n));
}

void add(float* d, const float* s, int n);       // d += s
void subtract(float* d, const float* s, int n);  // d -= s
void multiply(float* d, const float* s, int n);  // d *= s
void maximum(float* d, const float* s, int n);   // the larger of d and s
void minimum(float* d, const float* s, int n);   // the smaller of d and s

void addConstant(float* d, float c, int n);
void scale(float* d, float gain, int n);
void scaleCopy(float* d, const float* s, float gain, int n);
/// The same result into two destinations; either may be a source.
void scaleToTwo(float* d1, float* d2, const float* s, float gain, int n);
void multiplyToTwo(float* d1, float* d2, const float* a, const float* b, int n, float gain = 1);

void addScaled(float* d, const float* s, float gain, int n);                          // d += s * gain
void addProduct(float* d, const float* a, const float* b, int n);                     // d += a * b
void multiply(float* d, const float* a, const float* b, int n, float gain = 1);       // a * b * gain
void mix(float* d, const float* a, float gainA, const float* b, float gainB, int n);  // a * gainA + b * gainB

struct Matrix2 {
  float leftToLeft, rightToLeft, leftToRight, rightToRight;
};
/// Both inputs are first multiplied by `gains` where that is given.
void stereoMatrix(float* left, float* right, const float* leftIn, const float* rightIn, const Matrix2& m, int n,
                  const float* gains = nullptr);

/// A linear gain ramp, against zipper noise: d = s times a gain that begins at `start` and grows by `step` per sample.
void ramp(float* d, const float* s, float start, float step, int n);

void clamp(float* d, float low, float high, int n);  // low above high gives high
/// Replaces NaN and infinity with 0 and clamps the rest to +-1e30, so that sums and filters of it stay finite.
void makeFinite(float* d, int n);
void raiseBelow(float* d, float level, int n);  // clamps from below
void square(float* d, const float* s, int n);
void squareRoot(float* d, int n);  // of a negative number: 0

/// Sums are accumulated in double precision.
double sum(const float* s, int n);
double sumAbs(const float* s, int n);
double dot(const float* a, const float* b, int n);

/// 0 for an empty array.
float maxAbs(const float* s, int n);
struct Extreme {
  float value;
  int index;  // the first one
};
/// {0, 0} for an empty array.
Extreme minimumAt(const float* s, int n);
Extreme maximumAt(const float* s, int n);

void toFloat(float* d, const int32_t* s, float gain, int n);
/// Zero-stuffing for upsampling. Writes n * factor values: each sample times the factor, then factor - 1 zeros.
void zeroStuff(float* d, const float* s, int n, int factor);

}  // namespace vec
