#pragma once

#include <cmath>
#include <limits>

/// Halves go up: 2.5 gives 3, -2.5 gives -2.
inline double RoundedHalfUp(double value) {
  const double below = std::floor(value);
  return value - below >= 0.5 ? below + 1 : below;
}

/// Cuts the decimals off. Held to what T can say; not a number gives 0.
template <class T>
constexpr T ToInteger(long double value) {
  using Limits = std::numeric_limits<T>;
  if (value != value) return 0;
  if (value >= static_cast<long double>(Limits::max())) return Limits::max();
  if (value <= static_cast<long double>(Limits::min())) return Limits::min();
  return static_cast<T>(value);
}

/// The nearest whole number, with the same limits.
inline int RoundHalfUp(double value) {
  return ToInteger<int>(RoundedHalfUp(value));
}
