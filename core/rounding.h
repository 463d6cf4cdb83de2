#pragma once

#include <cmath>

/// The nearest whole number, halves up: 2.5 gives 3, -2.5 gives -2. Held to what an int can say; not a number gives 0.
inline int RoundHalfUp(double value) {
  if (!(value > -2147483648.0)) return value != value ? 0 : -2147483647 - 1;
  if (value >= 2147483647.0) return 2147483647;
  const double below = std::floor(value);
  return static_cast<int>(below) + (value - below >= 0.5 ? 1 : 0);
}
