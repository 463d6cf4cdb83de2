/*
 * Hashes four neighbouring whole positions into random values and blends a line with a cubic
 * through the middle two.
 */
#include "plugin/modulators/smooth_noise.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace {

double GetRandom(uint64_t place) {
  const uint64_t hash = place * 0x7F902C850237D73D;
  return (((hash >> 18 ^ hash) >> 19 ^ hash) & 0xFFFF) / 65535.0;
}

}  // namespace

double GetSmoothNoise(double position, double smoothness) {
  // Keeps the conversion to int64_t below within its range.
  position = std::clamp(position, -1e15, 1e15);
  const double step = std::floor(position), x = position - step;
  const auto place = static_cast<uint64_t>(static_cast<int64_t>(step));
  const double p0 = GetRandom(place), p1 = GetRandom(place + 1), p2 = GetRandom(place + 2), p3 = GetRandom(place + 3);
  // Catmull-Rom coefficients: the curve meets p1 at x = 0 and p2 at x = 1, with matching slopes
  // between neighbouring steps.
  const double a1 = (p2 - p0) / 2, a2 = p0 + 2 * p2 - (5 * p1 + p3) / 2, a3 = (3 * (p1 - p2) - p0 + p3) / 2;
  const double curve = ((a3 * x + a2) * x + a1) * x + p1, line = (1 - x) * p1 + x * p2;
  return std::max(smoothness * curve + (1 - smoothness) * line, 0.0);
}
