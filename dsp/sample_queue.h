#pragma once

#include <vector>

/// Samples that wait: first in, first out. Filled with as many zeros as a delay is long, it is a delay line.
/// Allocates only to grow.
class ZArrayQueue {
 public:
  int Count() const { return count; }
  /// Makes room for so many samples.
  void Reserve(int samples);
  void Clear() { count = 0; }

  void Append(const float* samples, int n);
  void AppendZeros(int n);
  /// Takes out the n oldest samples. Throws "Not enough data in the queue." when there are fewer, and changes nothing.
  void Read(float* destination, int n);
  /// Drops the oldest samples, at most all.
  void Drop(int n);

  /// Passes a block through the delay line; the count stays. An empty queue copies. The destination may be the source.
  void DelayThrough(float* destination, const float* source, int n);

 private:
  std::vector<float> ring;
  int first = 0;  // the place of the oldest sample
  int count = 0;
};
