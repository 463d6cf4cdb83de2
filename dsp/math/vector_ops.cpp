/*
 * Does arithmetic on arrays of samples, or reduces an array to a sum or an extreme. The EACH loops
 * read what they need at index i before they write there, which is what lets a destination be one
 * of the sources. The sums share sumOf and differ only in the term they pass; minimumAt and
 * maximumAt share extremeOf and differ only in the comparison.
 */
#include "dsp/math/vector_ops.h"

#include <bit>
#include <cmath>

#include "dsp/math/clones.h"
#include "dsp/math/lanes.h"

// The loops are plain so that the compiler vectorizes them. "ivdep" tells it that a destination is either a source
// itself or apart from it; otherwise work in place would run one value at a time.
#define EACH _Pragma("GCC ivdep") for (int i = 0; i < n; ++i)

namespace vec {

BRENVIK_CLONES void add(float* d, const float* s, int n) {
  EACH d[i] += s[i];
}

BRENVIK_CLONES void subtract(float* d, const float* s, int n) {
  EACH d[i] -= s[i];
}

BRENVIK_CLONES void multiply(float* d, const float* s, int n) {
  EACH d[i] *= s[i];
}

// A comparison with NaN is false, so d keeps its value where s is NaN; the same holds for minimum.
BRENVIK_CLONES void maximum(float* d, const float* s, int n) {
  EACH d[i] = d[i] < s[i] ? s[i] : d[i];
}

BRENVIK_CLONES void minimum(float* d, const float* s, int n) {
  EACH d[i] = s[i] < d[i] ? s[i] : d[i];
}

BRENVIK_CLONES void addConstant(float* d, float c, int n) {
  EACH d[i] += c;
}

BRENVIK_CLONES void scale(float* d, float gain, int n) {
  EACH d[i] *= gain;
}

BRENVIK_CLONES void scaleCopy(float* d, const float* s, float gain, int n) {
  EACH d[i] = s[i] * gain;
}

// s is read completely before d2 is written, so d2 may be s.
void scaleToTwo(float* d1, float* d2, const float* s, float gain, int n) {
  scaleCopy(d1, s, gain, n);
  copy(d2, d1, n);
}

void multiplyToTwo(float* d1, float* d2, const float* a, const float* b, int n, float gain) {
  multiply(d1, a, b, n, gain);
  copy(d2, d1, n);
}

BRENVIK_CLONES void addScaled(float* d, const float* s, float gain, int n) {
  EACH d[i] += s[i] * gain;
}

BRENVIK_CLONES void addProduct(float* d, const float* a, const float* b, int n) {
  EACH d[i] += a[i] * b[i];
}

BRENVIK_CLONES void multiply(float* d, const float* a, const float* b, int n, float gain) {
  EACH d[i] = a[i] * b[i] * gain;
}

BRENVIK_CLONES void mix(float* d, const float* a, float gainA, const float* b, float gainB, int n) {
  EACH d[i] = a[i] * gainA + b[i] * gainB;
}

BRENVIK_CLONES void stereoMatrix(float* left, float* right, const float* leftIn, const float* rightIn, const Matrix2& m,
                                 int n, const float* gains) {
  // As a local copy, the coefficients can't be changed by the writes to left and right, and
  // needn't be loaded again for each sample.
  const Matrix2 k = m;
  if (gains) {
    EACH {
      const float l = leftIn[i] * gains[i], r = rightIn[i] * gains[i];
      left[i] = l * k.leftToLeft + r * k.rightToLeft;
      right[i] = l * k.leftToRight + r * k.rightToRight;
    }
  } else {
    EACH {
      const float l = leftIn[i], r = rightIn[i];
      left[i] = l * k.leftToLeft + r * k.rightToLeft;
      right[i] = l * k.leftToRight + r * k.rightToRight;
    }
  }
}

BRENVIK_CLONES void ramp(float* d, const float* s, float start, float step, int n) {
  if (std::abs(step) < 1e-20f) {
    if (start == 1) return copy(d, s, n);
    return scaleCopy(d, s, start, n);
  }
  // The gain comes from i and not from a running sum, so rounding errors don't pile up and no
  // sample depends on the one before. From start 0 with step 0.25 the gains are 0, 0.25, 0.5,
  // 0.75.
  EACH d[i] = s[i] * (start + step * float(i));
}

BRENVIK_CLONES void clamp(float* d, float low, float high, int n) {
  EACH {
    const float raised = d[i] < low ? low : d[i];
    d[i] = high < raised ? high : raised;
  }
}

BRENVIK_CLONES void makeFinite(float* d, int n) {
  constexpr float most = 1e30f;
  // An exponent of all ones marks infinity and NaN.
  constexpr int32_t exponent = 0x7F800000;
  EACH {
    const float x = (std::bit_cast<int32_t>(d[i]) & exponent) == exponent ? 0 : d[i];
    const float raised = x < -most ? -most : x;
    d[i] = raised > most ? most : raised;
  }
}

BRENVIK_CLONES void raiseBelow(float* d, float level, int n) {
  EACH d[i] = d[i] < level ? level : d[i];
}

BRENVIK_CLONES void square(float* d, const float* s, int n) {
  EACH d[i] = s[i] * s[i];
}

BRENVIK_CLONES void squareRoot(float* d, int n) {
  // NaN fails the comparison too and gives 0.
  EACH d[i] = std::sqrt(d[i] > 0 ? d[i] : 0.0f);
}

namespace {

using namespace lanes;

// Adds up term(i) in eight running sums; the compiler may not change the order of additions by itself.
template <class Term>
[[gnu::always_inline]] inline double sumOf(int n, const Term& term) {
  double sums[8] = {};
  int i = 0;
  // 19 values make two rounds of eight, and the last three go to `rest`.
  for (; i + 8 <= n; i += 8)
    for (int k = 0; k < 8; ++k) sums[k] += term(i + k);
  double rest = 0;
  for (; i < n; ++i) rest += term(i);
  return ((sums[0] + sums[4]) + (sums[1] + sums[5])) + ((sums[2] + sums[6]) + (sums[3] + sums[7])) + rest;
}

// The extreme first, then its place: two simple passes are faster than one that carries the index along.
template <class Better>
[[gnu::always_inline]] inline Extreme extremeOf(const float* s, int n, const Better& better) {
  if (n <= 0) return {0, 0};
  float best = s[0];
  int i = 0;
  if (n >= 8) {
    // Each of the eight lanes keeps the extreme of its own column; the lanes are compared with
    // each other afterwards.
    Float8 group = load<Float8>(s);
    for (i = 8; i + 8 <= n; i += 8) {
      const Float8 next = load<Float8>(s + i);
      group = better(next, group) ? next : group;
    }
    for (int k = 0; k < 8; ++k) best = better(group[k], best) ? group[k] : best;
  }
  for (; i < n; ++i) best = better(s[i], best) ? s[i] : best;
  // Looks at 32 values at a time without a branch per value. For a first match at 70 the blocks at
  // 0 and 32 pass, the one at 64 stops the loop, and single steps go on from there.
  for (i = 0; i + 32 <= n; i += 32) {
    int found = 0;
    for (int k = 0; k < 32; ++k) found |= s[i + k] == best;
    if (found) break;
  }
  while (i < n && s[i] != best) ++i;
  // If s[0] is NaN, nothing replaces it and nothing equals it, so the index falls back to 0.
  return {best, i < n ? i : 0};
}

}  // namespace

BRENVIK_CLONES double sum(const float* s, int n) {
  return sumOf(n, [s](int i) { return double(s[i]); });
}

BRENVIK_CLONES double sumAbs(const float* s, int n) {
  return sumOf(n, [s](int i) { return double(std::abs(s[i])); });
}

BRENVIK_CLONES double dot(const float* a, const float* b, int n) {
  // The product of two floats is exact in double, so only the additions round.
  return sumOf(n, [a, b](int i) { return double(a[i]) * b[i]; });
}

BRENVIK_CLONES float maxAbs(const float* s, int n) {
  // Without their sign, floats are ordered as their bits are, and a maximum of integers vectorizes.
  int32_t most = 0;
  for (int i = 0; i < n; ++i) {
    const int32_t bits = std::bit_cast<int32_t>(s[i]) & 0x7FFFFFFF;
    most = most < bits ? bits : most;
  }
  // NaN has larger bits than infinity, so one NaN in the array makes the result NaN.
  return std::bit_cast<float>(most);
}

BRENVIK_CLONES Extreme minimumAt(const float* s, int n) {
  return extremeOf(s, n, [](const auto& a, const auto& b) { return a < b; });
}

BRENVIK_CLONES Extreme maximumAt(const float* s, int n) {
  return extremeOf(s, n, [](const auto& a, const auto& b) { return a > b; });
}

BRENVIK_CLONES void toFloat(float* d, const int32_t* s, float gain, int n) {
  EACH d[i] = float(s[i]) * gain;
}

BRENVIK_CLONES void zeroStuff(float* d, const float* s, int n, int factor) {
  if (n <= 0 || factor <= 0) return;
  // With factor 3, {a, b} becomes {3a, 0, 0, 3b, 0, 0}. The sizes are computed as size_t because n
  // * factor may exceed an int.
  std::fill_n(d, size_t(n) * factor, 0.0f);
  for (int i = 0; i < n; ++i) d[size_t(i) * factor] = s[i] * float(factor);
}

}  // namespace vec
