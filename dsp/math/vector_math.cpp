#include "dsp/math/vector_math.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>
#include <numbers>

#include "dsp/math/clones.h"

// Without branches and calls the compiler vectorizes these loops. The polynomials are minimax fits; with rounding, log
// and exp are right to 1e-7, phases to 3e-7. Limits are set on the bits: positive floats are ordered as these are,
// negative ones the other way round, and what is infinite or undefined lies beyond them.

namespace vec {

namespace {

constexpr float Smallest = std::numeric_limits<float>::min(), Largest = std::numeric_limits<float>::max();

/// The constant term first.
template <class... Rest>
[[gnu::always_inline]] inline float polynomial(float x, float first, Rest... rest) {
  if constexpr (sizeof...(rest) == 0)
    return first;
  else
    return first + x * polynomial(x, rest...);
}

// x = 2^k m with m from sqrt(1/2) to sqrt(2); log x = k log 2 + log m.
[[gnu::always_inline]] inline float logOf(float x) {
  constexpr int32_t least = std::bit_cast<int32_t>(Smallest), most = std::bit_cast<int32_t>(Largest);
  constexpr int32_t root = std::bit_cast<int32_t>(std::numbers::sqrt2_v<float> / 2);
  int32_t bits = std::bit_cast<int32_t>(x);
  bits = bits > least ? bits : least;
  bits = bits < most ? bits : most;
  const int32_t k = (bits - root) >> 23;
  const float f = std::bit_cast<float>(bits - (k << 23)) - 1;
  const float tail = polynomial(f, -0.5f, 0.33333858f, -0.25001747f, 0.19965399f, -0.16565636f, 0.14876955f,
                                -0.14350195f, 0.089178780f);
  return float(k) * std::numbers::ln2_v<float> + (f + f * f * tail);
}

// exp x = 2^k exp r with r from -log(2) / 2 to log(2) / 2.
[[gnu::always_inline]] inline float expOf(float x) {
  constexpr int32_t most = std::bit_cast<int32_t>(88.722832f);
  constexpr uint32_t least = std::bit_cast<uint32_t>(-87.336544f);
  const int32_t bits = std::bit_cast<int32_t>(x);
  const uint32_t below = uint32_t(bits < most ? bits : most);
  x = std::bit_cast<float>(below < least ? below : least);
  constexpr float rounder = 12582912;  // 1.5 * 2^23: the last bits of the sum are the nearest whole number
  const float sum = x * std::numbers::log2e_v<float> + rounder, k = sum - rounder;
  // log 2 in two parts: the first has so few digits that its product with k is exact.
  const float r = (x - k * 0.693359375f) - k * -2.12194440e-4f;
  const float result = polynomial(r, 1.0f, 1.0f, 0.50000001f, 0.16666519f, 0.041666206f, 0.0083688893f, 0.0013950491f);
  return std::bit_cast<float>(std::bit_cast<int32_t>(result) + (std::bit_cast<int32_t>(sum) << 23));
}

[[gnu::always_inline]] inline float phaseOf(float re, float im) {
  const float across = std::abs(re), up = std::abs(im);
  const float less = up < across ? up : across, more = up < across ? across : up;
  const float t = less / (more > Smallest ? more : Smallest), u = t * t;
  float angle = t * polynomial(u, 0.99999999f, -0.33333094f, 0.19993054f, -0.14207134f, 0.10654678f, -0.075336771f,
                               0.043039380f, -0.016283016f, 0.0029035546f);
  angle = up > across ? std::numbers::pi_v<float> / 2 - angle : angle;
  angle = re < 0 ? std::numbers::pi_v<float> - angle : angle;
  return im < 0 ? -angle : angle;
}

}  // namespace

BRENVIK_CLONES void log(float* d, int n) {
  for (int i = 0; i < n; ++i) d[i] = logOf(d[i]);
}

BRENVIK_CLONES void exp(float* d, int n) {
  for (int i = 0; i < n; ++i) d[i] = expOf(d[i]);
}

void power(float* d, float exponent, int n) {
  for (int i = 0; i < n; ++i) {
    const float result = std::pow(d[i] > 0 ? d[i] : 0.0f, exponent);
    d[i] = result < Largest ? result : Largest;
  }
}

BRENVIK_CLONES void magnitudes(float* __restrict d, const float* __restrict pairs, int n) {
  for (int i = 0; i < n; ++i) {
    const float re = pairs[2 * i], im = pairs[2 * i + 1];
    d[i] = std::sqrt(re * re + im * im);
  }
}

BRENVIK_CLONES void phases(float* __restrict d, const float* __restrict pairs, int n) {
  for (int i = 0; i < n; ++i) d[i] = phaseOf(pairs[2 * i], pairs[2 * i + 1]);
}

BRENVIK_CLONES void multiplySpectra(float* __restrict d, const float* __restrict s, int size) {
  if (size < 2) return;
  d[0] *= s[0];
  d[1] *= s[1];
  for (int i = 2; i < size; i += 2) {
    const float re = d[i] * s[i] - d[i + 1] * s[i + 1];
    d[i + 1] = d[i] * s[i + 1] + d[i + 1] * s[i];
    d[i] = re;
  }
}

}  // namespace vec
