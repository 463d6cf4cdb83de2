#pragma once

#include <vector>

/// A moving average of the newest values. Before SetLength it ignores input and stays 0.
class ZMovingAverage {
 public:
  /// Sets the window length, at least 1, and clears the average. Allocates when the window exceeds all earlier ones.
  void SetLength(double length);
  /// Clears the average and keeps the window length.
  void Clear();
  /// NaN and infinity count as 0.
  void Add(const float* values, int count);
  /// The value must be finite.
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
