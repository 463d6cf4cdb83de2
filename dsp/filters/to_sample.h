#pragma once

#include <limits>

namespace ZAudioFilters {

/// What a filter has computed in double precision, as a sample: finite, however loud it has become. Only NaN stays, so
/// that owners notice.
[[gnu::always_inline]] inline float ToSample(double x) {
  constexpr double most = std::numeric_limits<float>::max();
  x = most < x ? most : x;
  return float(x < -most ? -most : x);
}

}  // namespace ZAudioFilters
