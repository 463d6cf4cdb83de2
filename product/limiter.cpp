#include "product/limiter.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "dsp/math/sanitize.h"
#include "dsp/math/vector_ops.h"

namespace {

constexpr double HighestRise = 32;                 // 30 dB, as a factor of the level
constexpr double LevelRise = 30, LevelFall = -20;  // dB a second
constexpr double HoldSeconds = 0.5, ReturnSeconds = 0.02;

}  // namespace

Limiter::Limiter(double sampleRate)
    : sampleRate(sampleRate), hold(static_cast<int>(HoldSeconds * sampleRate)), awake(hold) {}

float Limiter::GetPeak(const float* const* channels, int channelCount, int frames) {
  std::array<float, 8> peaks{};
  for (int c = 0; c < channelCount; c++) peaks[c] = vec::maxAbs(channels[c], frames);
  return vec::maxAbs(peaks.data(), channelCount);
}

bool Limiter::Process(float* const* channels, int channelCount, int frames, double loudestInput) {
  const double loudest = GetPeak(channels, channelCount, frames);
  if (!(loudest <= vec::LoudestSample)) {
    for (int c = 0; c < channelCount; c++) vec::zero(channels[c], frames);
    *this = Limiter(sampleRate);
    return std::isfinite(loudest);
  }
  const auto after = [&](double decibelsPerSecond) {
    return level * std::pow(10, decibelsPerSecond / 20 * frames / sampleRate);
  };
  const double heard = awake > 0 ? std::min(loudest, after(LevelRise)) : loudest;
  level = std::max({after(LevelFall), loudestInput, heard});
  awake = std::max(awake - frames, 0);
  const double highest = HighestRise * level;
  if (volume == 1 && loudest <= highest) return true;

  const double step = 1 / (ReturnSeconds * sampleRate);
  for (int i = 0; i < frames; i++) {
    double peak = 0;
    for (int c = 0; c < channelCount; c++) peak = std::max<double>(peak, std::abs(channels[c][i]));
    volume = std::min(volume + step, 1.0);
    if (peak * volume > highest) volume = highest / peak;
    for (int c = 0; c < channelCount; c++) channels[c][i] = static_cast<float>(channels[c][i] * volume);
  }
  if (volume < 1) awake = std::max(awake, 1);
  return true;
}
