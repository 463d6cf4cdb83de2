#pragma once

#include <cmath>

/// What remains of a sound that is `excess` times as loud as allowed: all of it far below 1, with a soft bend there.
inline double GetLimitingFactor(double excess) {
  if (excess < 0.1) return 1;
  const double square = excess * excess, fourth = square * square, eighth = fourth * fourth;
  return 1 / std::sqrt(std::sqrt(std::sqrt(std::sqrt(1 + eighth * eighth))));
}
