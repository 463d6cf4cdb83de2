#pragma once

#include <cmath>
#include <cstdint>
#include <vector>

/// Samples from -1 to 1, the same in every run.
inline std::vector<float> Noise(int n, uint32_t seed = 1) {
  std::vector<float> samples(n);
  for (float& x : samples) {
    seed = seed * 1664525 + 1013904223;
    x = float(int32_t(seed)) / 2147483648.0f;
  }
  return samples;
}

inline double LargestDifference(const std::vector<float>& a, const std::vector<float>& b) {
  double most = a.size() == b.size() ? 0 : INFINITY;
  for (size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
    const double difference = std::abs(double(a[i]) - b[i]);
    if (!(difference <= most)) most = difference;
  }
  return most;
}
