/*
 * Keeps the latest samples in a ring where `position` marks the slot to read next and then
 * overwrite, so a sample comes out one ring length after it went in.
 */
#include "dsp/filters/delay_line.h"

#include <algorithm>

#include "dsp/math/resample.h"
#include "dsp/math/vector_ops.h"

namespace ZAudioFilters {

bool Delay::SetLength(int samples) {
  samples = std::max(samples, 1);
  if (samples == Length()) return false;
  // Brings the samples into order of time first; otherwise the interpolation would blend the
  // newest with the oldest at the seam.
  std::rotate(ring.begin(), ring.begin() + position, ring.end());
  position = 0;
  vec::resizeLinear(ring, samples);
  return true;
}

void Delay::GoOnFrom(const Delay& other) {
  const int held = other.Length();
  if (held == 0) return;
  const int turn = std::max(2 * (held - 1), 1);  // from the newest sample to the oldest and back
  // With 4 held samples the ages run 0, 1, 2, 3, 2, 1, 0, 1: neither end is doubled.
  for (int i = 0; i < Length(); ++i) {
    const int age = std::min(i % turn, turn - i % turn);
    ring[(position + Length() - 1 - i) % Length()] = other.ring[(other.position + held - 1 - age) % held];
  }
}

void Delay::Process(const float* source, float* destination, int count) {
  if (ring.empty()) return vec::copy(destination, source, count);
  while (count > 0) {
    const int now = std::min(count, Length() - position);
    float* held = ring.data() + position;
    for (int i = 0; i < now; ++i) {
      const float in = source[i];
      destination[i] = held[i];
      held[i] = in;
    }
    source += now, destination += now, count -= now;
    position = (position + now) % Length();
  }
}

}  // namespace ZAudioFilters
