#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>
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

inline std::vector<float> Sine(double hertz, double rate, int count) {
  std::vector<float> samples(count);
  for (int i = 0; i < count; i++) samples[i] = float(std::sin(2 * M_PI * hertz * i / rate));
  return samples;
}

/// Infinite for a sound that holds a NaN.
inline float GetPeak(std::span<const float> sound) {
  float peak = 0;
  for (const float sample : sound) {
    if (std::isnan(sample)) return INFINITY;
    peak = std::max(peak, std::abs(sample));
  }
  return peak;
}

/// Infinite for sounds of different lengths, and for those that hold a NaN.
inline double LargestDifference(std::span<const float> a, std::span<const float> b) {
  if (a.size() != b.size()) return INFINITY;
  double largest = 0;
  for (size_t i = 0; i < a.size(); i++) {
    const double difference = std::abs(double(a[i]) - b[i]);
    if (std::isnan(difference)) return INFINITY;
    largest = std::max(largest, difference);
  }
  return largest;
}

/// Of all channels.
inline double LargestDifference(std::span<const std::vector<float>> a, std::span<const std::vector<float>> b) {
  double largest = a.size() == b.size() ? 0 : INFINITY;
  for (size_t i = 0; i < std::min(a.size(), b.size()); i++) largest = std::max(largest, LargestDifference(a[i], b[i]));
  return largest;
}
