#pragma once

#include <array>

/// Foretells how a sound would go on, by linear prediction of order 16: each sample is a weighted sum of the ones
/// before it. Tones and chords go on as they are, noise fades out.
///
///     prediction.Learn(heard, 960);
///     for (float& sample : next) sample = prediction.Next();
///
/// The sound never rises above the loudest sample that it was learned from. Audio thread: allocates nothing.
class ZLinearPrediction {
 public:
  static constexpr int Order = 16;
  static constexpr int MaximumSamples = 4096;

  /// From the newest `count` samples, oldest first; at most MaximumSamples.
  void Learn(const float* samples, int count);
  float Next();

 private:
  std::array<double, Order> weights{};  // that of the newest sample first
  std::array<double, Order> past{};     // a ring; `newest` is the place of the newest sample
  int newest = 0;
  double loudest = 0;
};
