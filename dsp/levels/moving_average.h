#pragma once

#include <vector>

/// The mean of the newest values. Before SetLength it has no memory, takes nothing and stays 0.
class ZMovingAverage {
 public:
  /// How many values count, at least 1; starts again from 0. Allocates when there were never as many.
  void SetLength(double length);
  /// Starts again from 0, with the same length.
  void Clear();
  /// What is infinite or undefined counts as 0.
  void Add(const float* values, int count);
  /// A finite one.
  void Add(float value) {
    if (ring.empty()) return;
    sum += double(value) - ring[position];
    sinceStart += value;
    ring[position] = value;
    if (++position < int(ring.size())) return;
    position = 0;
    sum = sinceStart;
    sinceStart = 0;
  }
  int GetLength() const { return int(ring.size()); }
  double Mean() const { return sum > 0 ? sum / double(ring.size()) : 0; }

 private:
  std::vector<float> ring;
  int position = 0;
  double sum = 0;
  double sinceStart = 0;  // of the values before the position
};
