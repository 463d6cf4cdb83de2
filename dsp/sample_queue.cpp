/*
 * Keeps waiting samples in a ring whose size is a power of two, so that a run of them is at most
 * two straight pieces. Appending grows the ring if need be and writes behind the newest sample;
 * reading copies from the oldest on and then drops what it copied. The delay line reads and writes
 * in step.
 */
#include "dsp/sample_queue.h"

#include <algorithm>
#include <bit>

#include "core/exception.h"
#include "dsp/vector_ops.h"

namespace {

/// Calls part(place in the ring, samples already done, length) for each of the at most two straight pieces.
template <class Part>
void ForEachPart(int place, int size, int n, const Part& part) {
  const int straight = std::min(n, size - place);
  if (straight > 0) part(place, 0, straight);
  if (n > straight) part(0, straight, n - straight);
}

}  // namespace

void ZArrayQueue::Reserve(int samples) {
  if (samples <= int(ring.size())) return;
  // The power of two lets DelayThrough wrap with a mask: 5 samples get a ring of 8.
  std::vector<float> larger(std::bit_ceil(unsigned(samples)));
  ForEachPart(first, int(ring.size()), count,
              [&](int place, int done, int n) { vec::copy(larger.data() + done, ring.data() + place, n); });
  ring.swap(larger);
  first = 0;
}

void ZArrayQueue::Append(const float* samples, int n) {
  if (n <= 0) return;
  Reserve(count + n);
  // Taken after Reserve, which may replace the ring and move the oldest sample to place 0. With
  // size 8, first 6 and count 1, three samples go to places 7, 0 and 1.
  const int size = int(ring.size());
  ForEachPart((first + count) % size, size, n,
              [&](int place, int done, int part) { vec::copy(ring.data() + place, samples + done, part); });
  count += n;
}

void ZArrayQueue::AppendZeros(int n) {
  if (n <= 0) return;
  Reserve(count + n);
  const int size = int(ring.size());
  ForEachPart((first + count) % size, size, n, [&](int place, int, int part) { vec::zero(ring.data() + place, part); });
  count += n;
}

void ZArrayQueue::Read(float* destination, int n) {
  if (n > count) throw ZException("Not enough data in the queue.");
  if (n <= 0) return;
  ForEachPart(first, int(ring.size()), n,
              [&](int place, int done, int part) { vec::copy(destination + done, ring.data() + place, part); });
  Drop(n);
}

void ZArrayQueue::Drop(int n) {
  n = std::clamp(n, 0, count);
  if (n == 0) return;
  first = (first + n) % int(ring.size());
  count -= n;
}

void ZArrayQueue::DelayThrough(float* destination, const float* source, int n) {
  if (count == 0) return vec::copy(destination, source, n);
  const int mask = int(ring.size()) - 1;
  int oldest = first, free = (first + count) & mask;
  // In a full ring both are the same place: read, then write.
  for (int i = 0; i < n; ++i) {
    // Taken before the destination is written, which may be the same memory.
    const float in = source[i];
    const float out = ring[oldest];
    ring[free] = in;
    destination[i] = out;
    oldest = (oldest + 1) & mask;
    free = (free + 1) & mask;
  }
  first = oldest;
}
