/*
 * Reads arrays at fractional positions, or brings them to another length or range. Both
 * resampleCubic overloads run the same template in double precision and differ only in sample type
 * and scale. resizeLinear lets resampleArrayLinear fill a new array and then swaps it in, because
 * the source must stay whole while it is read.
 */
#include "dsp/math/resample.h"

#include <algorithm>
#include <cmath>

#include "dsp/math/vector_ops.h"

namespace vec {

namespace {

template <class Sample>
void resample(float* d, const Sample* s, double position, double step, int n, int last, double scale) {
  for (int i = 0; i < n; ++i, position += step) {
    // From `last` on the index stands still and t grows past 1: with last = 5, position 6.5 gives
    // index 5 and t = 1.5.
    const int index = position < last ? int(position) : last;
    const double t = position - index;
    const double before = s[index - 1], y0 = s[index], y1 = s[index + 1], after = s[index + 2];
    // The Catmull-Rom curve: through y0 and y1, with the slopes of their neighbours.
    const double slope = 0.5 * (y1 - before), a = slope + y0 - y1, b = 0.5 * (after - y0) + a + y0 - y1;
    d[i] = float((((b * t - (a + b)) * t + slope) * t + y0) * scale);
  }
}

}  // namespace

void resampleCubic(float* d, const float* s, double position, double step, int n, int last) {
  resample(d, s, position, step, n, last, 1);
}

void resampleCubic(float* d, const int16_t* s, double position, double step, int n, int last) {
  resample(d, s, position, step, n, last, 1.0 / 32768);
}

void resampleArrayLinear(std::span<float> destination, std::span<const float> source) {
  const size_t m = destination.size(), n = source.size();
  if (m == 0 || n == 0) return;
  if (m == 1 || n == 1) {
    std::fill(destination.begin(), destination.end(), source[0]);
    return;
  }
  const double step = double(n - 1) / double(m - 1);
  for (size_t i = 0; i + 1 < m; ++i) {
    const double position = double(i) * step;
    // The limit keeps k + 1 inside the source even if rounding lifts the position to n - 1. For n
    // = 3 and m = 5 the step is 0.5, and i = 3 reads halfway between source[1] and source[2].
    const size_t k = std::min(size_t(position), n - 2);
    const double f = position - double(k);
    destination[i] = float((1 - f) * source[k] + f * source[k + 1]);
  }
  destination[m - 1] = source[n - 1];
}

void resizeLinear(std::vector<float>& values, int size) {
  size = std::max(size, 0);
  if (size < 2 || values.empty()) {
    values.resize(size);
  } else if (size != int(values.size())) {
    std::vector<float> resized(size);
    resampleArrayLinear(resized, values);
    values.swap(resized);
  }
}

void normalizeToUnitRange(float* d, const float* s, int n) {
  const float low = minimumAt(s, n).value, range = maximumAt(s, n).value - low;
  // Leaves d unwritten, also when it is not s.
  if (std::abs(range) < 1e-20f) return;
  copy(d, s, n);
  addConstant(d, -low, n);
  scale(d, 1 / range, n);
}

}  // namespace vec
