#pragma once

#include <algorithm>
#include <atomic>
#include <memory>

#include "platform/memory.h"

/// A lock-free single-producer, single-consumer ring buffer for samples, from the audio thread to a worker. Neither
/// side waits or allocates.
class ZSampleRing {
 public:
  static constexpr int Capacity = 1 << 16;  // 1.5 seconds at 44100 Hz

  /// Before the first samples, so that the audio thread finds the buffer in memory.
  void Load() { LoadMemory(samples.get(), Capacity * sizeof(float)); }

  int GetWaiting() const { return int(written.load(std::memory_order_acquire) - read.load(std::memory_order_relaxed)); }

  /// Takes as many samples as there is room for and returns their number. `copy(destination, first, count)` puts them
  /// in place, in up to two pieces.
  template <class Copy>
  int Write(int count, const Copy& copy) {
    const unsigned end = written.load(std::memory_order_relaxed);
    count = std::min(count, Capacity - int(end - read.load(std::memory_order_acquire)));
    const int place = int(end % Capacity), head = std::min(count, Capacity - place);
    if (head > 0) copy(samples.get() + place, 0, head);
    if (count > head) copy(samples.get(), head, count - head);
    written.store(end + unsigned(count), std::memory_order_release);
    return count;
  }

  /// Returns the number of samples read, which is smaller than `count` when fewer are queued.
  int Read(float* destination, int count) {
    const unsigned start = read.load(std::memory_order_relaxed);
    count = std::min(count, int(written.load(std::memory_order_acquire) - start));
    const int place = int(start % Capacity), head = std::min(count, Capacity - place);
    std::copy_n(samples.get() + place, head, destination);
    std::copy_n(samples.get(), count - head, destination + head);
    read.store(start + unsigned(count), std::memory_order_release);
    return count;
  }

 private:
  // Not cleared: without an editor nobody writes it, and it takes no memory.
  std::unique_ptr<float[]> samples = std::make_unique_for_overwrite<float[]>(Capacity);
  // On separate cache lines, against false sharing.
  alignas(64) std::atomic<unsigned> written{0};
  alignas(64) std::atomic<unsigned> read{0};
};
