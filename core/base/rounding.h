#pragma once

#include <cmath>
#include <limits>

/// Rounds halves up: 2.5 gives 3, -2.5 gives -2.
inline double RoundedHalfUp(double value) {
  const double below = std::floor(value);
  return value - below >= 0.5 ? below + 1 : below;
}

/// Truncates and saturates to the range of T; NaN gives 0.
template <class T>
constexpr T ToInteger(long double value) {
  using Limits = std::numeric_limits<T>;
  if (value != value) return 0;
  if (value >= static_cast<long double>(Limits::max())) return Limits::max();
  if (value <= static_cast<long double>(Limits::min())) return Limits::min();
  return static_cast<T>(value);
}

/// Rounds to the nearest integer, and saturates likewise.
inline int RoundHalfUp(double value) {
  return ToInteger<int>(RoundedHalfUp(value));
}
