#pragma once

#include <limits>

#include "dsp/math/lanes.h"

namespace ZAudioFilters {

/// What a filter has computed in double precision, as a sample: finite, however loud it has become. Only NaN stays, so
/// that owners notice.
[[gnu::always_inline]] inline float ToSample(double x) {
  constexpr double most = std::numeric_limits<float>::max();
  x = most < x ? most : x;
  return float(x < -most ? -most : x);
}
/// Those of two channels.
[[gnu::always_inline]] inline void ToSamples(lanes::Double2 x, float& left, float& right) {
  constexpr double most = std::numeric_limits<float>::max();
  constexpr lanes::Double2 highest = {most, most}, lowest = {-most, -most};
  x = highest < x ? highest : x;
  x = x < lowest ? lowest : x;
  left = float(x[0]);
  right = float(x[1]);
}

}  // namespace ZAudioFilters
