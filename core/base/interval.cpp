/*
 * Finds the interval of an ascending list that holds a value, by binary search.
 */
#include "core/base/interval.h"

#include <algorithm>

int FindInterval(std::span<const double> numbers, double value) {
  // Differences below this are rounding errors around 0.
  constexpr double tolerance = 1e-50;
  const int count = static_cast<int>(numbers.size());
  if (count < 2) return -1;
  const auto above = std::upper_bound(numbers.begin(), numbers.end(), value + tolerance);
  // Values outside get the nearest interval: in {1, 2, 4}, 0 gives 0 and 9 gives 1.
  return std::clamp(static_cast<int>(above - numbers.begin()) - 1, 0, count - 2);
}
