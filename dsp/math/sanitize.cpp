/*
 * Copies, adds or checks samples against a limit, with comparisons written so that NaN ends up on
 * the rejected side.
 */
#include "dsp/math/sanitize.h"

#include <cmath>

#include "dsp/math/clones.h"

namespace vec {

namespace {

[[gnu::always_inline]] inline float sanitized(float x) {
  return std::abs(x) <= LoudestSample ? x : 0;
}

}  // namespace

BRENVIK_CLONES void sanitize(float* d, const float* s, int n) {
#pragma GCC ivdep
  for (int i = 0; i < n; ++i) d[i] = sanitized(s[i]);
}

BRENVIK_CLONES void addSanitized(float* d, const float* s, int n) {
#pragma GCC ivdep
  for (int i = 0; i < n; ++i) d[i] += sanitized(s[i]);
}

BRENVIK_CLONES bool isWithin(const float* s, float limit, int n) {
  int outside = 0;
  // Negating <= counts NaN as outside, which > would not; without an early exit the loop can be
  // vectorized.
  for (int i = 0; i < n; ++i) outside |= !(std::abs(s[i]) <= limit);
  return !outside;
}

}  // namespace vec
