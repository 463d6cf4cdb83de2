/*
 * Keeps a running sum over a ring of the newest values, so the mean costs the same for any window
 * length.
 */
#include "dsp/levels/moving_average.h"

#include <algorithm>
#include <cmath>

#include "dsp/math/vector_ops.h"

void ZMovingAverage::SetLength(double length) {
  // The comparison is false for NaN too, which gives length 1; the cap keeps the size within int.
  ring.resize(length >= 1 ? size_t(std::min(length, 1e9)) : 1);
  Clear();
}

void ZMovingAverage::Clear() {
  std::fill(ring.begin(), ring.end(), 0.0f);
  position = 0;
  sum = sinceStart = 0;
}

void ZMovingAverage::Add(const float* values, int count) {
  const int length = int(ring.size());
  if (count > length) {
    // Older values would be overwritten within this call anyway.
    values += count - length;
    count = length;
  }
  while (count > 0) {
    const int now = std::min(count, length - position);
    float* part = ring.data() + position;
    // These values leave the window; the copy overwrites them.
    const double old = vec::sum(part, now);
    vec::copy(part, values, now);
    double added = vec::sum(part, now);
    if (!std::isfinite(added)) {
      std::replace_if(
          part, part + now, [](float x) { return !std::isfinite(x); }, 0.0f);
      added = vec::sum(part, now);
    }
    sum += added - old;
    sinceStart += added;
    values += now, count -= now, position += now;
    if (position == length) {
      // Once round, the sum is known anew: rounding never piles up.
      position = 0;
      sum = sinceStart;
      sinceStart = 0;
    }
  }
}
