#include "product/swell_guard.h"

#include <cmath>
#include <span>
#include <utility>

namespace {

constexpr double Tight = 5, Open = 1e5;      // limits, as factors of the level
constexpr double Opening = 40, Decay = -60;  // dB a second
constexpr double HalfWaveSeconds = 0.008;    // of a low tone
constexpr double ShortestHold = 0.3;         // seconds, until most traces have grown to their full size
constexpr double SmoothingSeconds = 0.001;
constexpr double Whole = 1 - 1e-9, NearlySilent = 1e-15;

/// What remains of a sound that is `excess` times as loud as allowed: all of it far below 1, with a soft bend there.
double GetPart(double excess) {
  if (excess < 0.1) return 1;
  const double square = excess * excess, fourth = square * square, eighth = fourth * fourth;
  return 1 / std::sqrt(std::sqrt(std::sqrt(std::sqrt(1 + eighth * eighth))));
}

}  // namespace

SwellGuard::SwellGuard(double sampleRate, int bandCount, int channelCount)
    : sampleRate(sampleRate),
      bands(bandCount),
      holds(bandCount),
      watches(bandCount * channelCount),
      inputs(channelCount) {
  if (!(sampleRate > 0)) return;
  const auto perSample = [=](double decibels) { return std::pow(10, decibels / 20 / sampleRate); };
  decay = perSample(Decay);
  opening = perSample(Opening);
  smoothing = std::min(1 / (SmoothingSeconds * sampleRate), 1.0);
  halfWave = static_cast<int>(HalfWaveSeconds * sampleRate);
}

void SwellGuard::SetTraceSeconds(int band, double seconds) {
  holds[band] = static_cast<int>(std::max(seconds, ShortestHold) * sampleRate);
  bands[band].held = std::min(bands[band].held, holds[band]);
}

void SwellGuard::Wake(int index, bool isNew) {
  Band& band = bands[index];
  const auto own = std::span(watches).subspan(index * inputs.size(), inputs.size());
  if (!band.isActive) {
    band = {.isActive = true, .toHear = isNew ? 0 : halfWave / 2};
    activeCount++;
    std::ranges::fill(own, Watch());
  } else if (band.held == 0) {
    // What has grown since the last movement may stay, and what has faded doesn't come back.
    for (Watch& watch : own) watch.level = watch.GetSound() * watch.part;
  }
  band.held = holds[index];
  band.limit = Tight;
}

void SwellGuard::Stop() {
  std::ranges::fill(bands, Band());
  activeCount = 0;
}

void SwellGuard::ResetChannel(int channel) {
  for (size_t i = channel; i < watches.size(); i += inputs.size()) watches[i] = {};
}

void SwellGuard::Advance(Band& band, int frames) {
  band.toHear = std::max(band.toHear - frames, 0);
  if (band.held == 0) band.limit *= std::pow(opening, frames);
  band.held = std::max(band.held - frames, 0);
  if (band.limit <= Open) return;
  band = {};
  activeCount--;
}

void SwellGuard::Limit(const Band& band, Watch& watch, const float* input, float* output, int frames) const {
  Watch w = watch;
  double limit = band.limit;
  const double step = band.held > 0 ? 1 : opening;
  for (int i = 0; i < frames; i++) {
    limit *= step;
    if (++w.age > halfWave) {
      w.age = 0;
      w.lastPeak = std::exchange(w.peak, 0);
    }
    w.peak = std::max(w.peak, std::abs(double(output[i])));
    const double sound = w.GetSound();
    if (i < band.toHear)
      w.level = std::max(w.level, sound);
    else if (sound * w.part < w.level)
      w.level *= decay;
    w.level = std::max(w.level, std::abs(double(input[i])));
    const double part = GetPart(sound / (limit * w.level + NearlySilent));
    w.part = part < w.part ? part : w.part + (part - w.part) * smoothing;
    if (w.part < Whole) output[i] = static_cast<float>(output[i] * w.part);
  }
  watch = w;
}
