#pragma once

#include <cmath>
#include <numbers>
#include <random>
#include <vector>

/// Loud and quiet by turns, so that levels rise and fall.
inline std::vector<float> MakeNoise(int count) {
  std::mt19937 random(1);
  std::uniform_real_distribution<float> sample(-0.5f, 0.5f);
  std::vector<float> samples(count);
  for (int i = 0; i < count; i++) samples[i] = sample(random) * (i / 5000 % 3 == 1 ? 1 : 0.05f);
  return samples;
}

/// Syllables on a wandering note with twelve harmonics, the second one the loudest, and some breath. At 48 kHz.
inline std::vector<float> MakeVoice(int count) {
  std::vector<float> samples = MakeNoise(count);
  constexpr double Rate = 48000;
  double phase = 0;
  for (int i = 0; i < count; i++) {
    const double turn = 2 * std::numbers::pi * i / Rate;
    phase += 2 * std::numbers::pi / Rate * (200 + 50 * std::sin(turn / 2) + 4 * std::sin(5.5 * turn));
    double tone = 0;
    for (int harmonic = 1; harmonic <= 12; harmonic++)
      tone += std::sin(harmonic * (phase + harmonic)) / (1 + std::abs(harmonic - 2));
    samples[i] = static_cast<float>(0.15 * tone * (1.05 - std::cos(3 * turn)) + 0.01 * samples[i]);
  }
  return samples;
}
