#include "product/limiter.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

#include "dsp/math/clones.h"
#include "dsp/math/sanitize.h"
#include "dsp/math/vector_ops.h"

namespace {

constexpr double HighestRise = 32;                    // 30 dB, as a factor of the level
constexpr double LevelRise = 3.45, LevelFall = -2.3;  // a second, as parts of the level: 30 and -20 dB
constexpr double HoldSeconds = 0.5, ReturnSeconds = 0.02;

}  // namespace

Limiter::Limiter(double sampleRate)
    : sampleRate(sampleRate), hold(static_cast<int>(HoldSeconds * sampleRate)), awake(hold) {}

// As integers, magnitudes are in the same order, and NaN is above them all.
BRENVIK_CLONES float Limiter::GetPeak(const float* const* channels, int channelCount, int frames) {
  uint32_t highest = 0;
  for (int c = 0; c < channelCount; c++) {
    const float* const samples = channels[c];
    for (int i = 0; i < frames; i++) highest = std::max(highest, std::bit_cast<uint32_t>(samples[i]) & 0x7FFFFFFF);
  }
  return std::bit_cast<float>(highest);
}

bool Limiter::Process(float* const* channels, int channelCount, int frames, double loudestInput) {
  const double loudest = GetPeak(channels, channelCount, frames);
  if (!(loudest <= vec::LoudestSample)) {
    for (int c = 0; c < channelCount; c++) vec::zero(channels[c], frames);
    *this = Limiter(sampleRate);
    return std::isfinite(loudest);
  }
  // A straight line is close enough for a block, and far cheaper than a power.
  const auto after = [&](double speed) { return level * std::max(1 + speed * frames / sampleRate, 0.0); };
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
