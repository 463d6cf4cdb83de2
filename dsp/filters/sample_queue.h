#pragma once

#include <algorithm>
#include <vector>

#include "core/base/exception.h"

/// A FIFO of samples, for blocks that arrive and leave in different sizes. One thread at a time.
/// Storage only grows, so a queue allocates nothing once it has held its largest content.
template <class T>
class ZArrayQueue {
 public:
  int Count() const { return static_cast<int>(samples.size()); }
  void Append(const T* source, int count) { samples.insert(samples.end(), source, source + count); }
  void AppendZeros(int count) { samples.resize(samples.size() + count); }

  /// Removes the oldest samples. Throws, and changes nothing, when there are fewer than `count`.
  void Read(T* destination, int count) {
    if (count > Count()) throw ZException("Not enough data in the queue.");
    std::copy_n(samples.begin(), count, destination);
    samples.erase(samples.begin(), samples.begin() + count);
  }

  /// Delays the source by Count() samples. The destination may be the source.
  void DelayThrough(T* destination, const T* source, int count) {
    Append(source, count);
    Read(destination, count);
  }

 private:
  std::vector<T> samples;  // oldest first
};
