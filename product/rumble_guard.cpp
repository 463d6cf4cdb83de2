#include "product/rumble_guard.h"

#include <cmath>

#include "product/limiting_factor.h"

using namespace ZAudioFilters;

namespace {

// Limits of the rumble, as factors of the level of the rest. The first leaves steady tones of 20 Hz alone.
// A bass that begins after a pause is as good as all rumble at first, so slopes that lift little have a limit that it
// doesn't reach.
constexpr double Tight = 2.8, Slight = 8, Beginning = 100, Open = 2.5e5;
// dB a second. What a movement leaves in the lowest shelf of a slope fades by 80, faster than the limit opens.
constexpr double Closing = -1000, Opening = 40, Decay = -60;
constexpr double HoldSeconds = 0.3;   // until what a movement leaves has grown to its full size
constexpr double ReachSeconds = 0.1;  // what was rumble in one half of a swing still is in the other
constexpr double RiseSeconds = 0.01;  // of the rest's level: a bang must not lift its own limit
constexpr double SmoothingSeconds = 0.001;
constexpr double Whole = 1 - 1e-9, NearlySilent = 1e-15;

}  // namespace

RumbleGuard::RumbleGuard(double sampleRate, int stageCount, int channelCount)
    : sampleRate(sampleRate), reaches(stageCount), watches(2 * stageCount * channelCount), inputs(channelCount) {
  if (!(sampleRate > 0)) return;
  const auto perSample = [=](double decibels) { return std::pow(10, decibels / 20 / sampleRate); };
  decay = perSample(Decay);
  closing = perSample(Closing);
  opening = perSample(Opening);
  smoothing = std::min(1 / (SmoothingSeconds * sampleRate), 1.0);
  rise = std::min(1 / (RiseSeconds * sampleRate), 1.0);
  longestHold = static_cast<int>(HoldSeconds * sampleRate);
  longestReach = static_cast<int>(ReachSeconds * sampleRate);
}

void RumbleGuard::Expect(const Rumble& next, int stage, int frames) {
  Reach& reach = reaches[stage];
  reach.held -= frames;
  if (next.edge >= reach.rumble.edge || reach.held <= 0) reach = {next, longestReach};
  if (reach.rumble.edge != expected.edge || reach.rumble.split != expected.split)
    DesignHighPass(highPass, reach.rumble.edge, sampleRate, reach.rumble.split);
  expected = reach.rumble;
}

void RumbleGuard::Wake(double level) {
  held = longestHold;
  if (isActive) return;
  isActive = true;
  std::ranges::fill(reaches, Reach());
  limit = level > 0 ? Tight : Beginning;  // a level that is known needs no time to be heard
  levelBefore = level;
  run++;
}

void RumbleGuard::ResetChannel(int channel) {
  for (size_t i = channel; i < watches.size(); i += inputs.size()) watches[i] = {};
}

void RumbleGuard::LimitUnheard(int stage, float* const* samples, int frames) {
  if (expected.grows) return;
  const size_t first = (reaches.size() + stage) * inputs.size();
  for (size_t c = 0; c < inputs.size(); c++) Limit(watches[first + c], nullptr, samples[c], frames);
}

double RumbleGuard::GetLimit(int frames) const {
  return held > 0 ? std::max(limit * std::pow(closing, frames), Tight) : limit * std::pow(opening, frames);
}

void RumbleGuard::Advance(int frames) {
  limit = GetLimit(frames);
  levelBefore *= std::pow(decay, frames);
  held = std::max(held - frames, 0);
  if (held == 0 && limit > Open) isActive = false;
}

void RumbleGuard::Limit(Watch& watch, const float* input, float* output, int frames) const {
  if (watch.run != run) {
    // As if the first sample had stood there for long.
    watch = {run};
    watch.sound = std::max<double>(std::abs(output[0]), levelBefore);
    watch.highPass[0].z2 = highPass.filters[0].taps.b0 * output[0];
    watch.highPass[0].z1 = -watch.highPass[0].z2;
  }
  const auto pass = [](const Taps& t, FilterState& s, double x) {
    const double y = t.b0 * x + s.z1;
    s.z1 = t.b1 * x - t.a1 * y + s.z2;
    s.z2 = t.b2 * x - t.a2 * y;
    return y;
  };
  // What is let through after one copy must not allow the next one more.
  const double inputPart = expected.grows ? 1 / Tight : 1;
  Watch w = watch;
  double most = limit;
  const double step = held > 0 ? closing : opening;
  for (int i = 0; i < frames; i++) {
    most = std::max(most * step, Tight);
    // What runs unheard may be lifted further, so that its traces fade later.
    const double allowed = !input              ? std::max(most * most / Open, Tight)
                           : expected.isSlight ? std::max(most, Slight)
                                               : most;
    double sound = output[i];
    for (int k = 0; k < highPass.count; k++) sound = pass(highPass.filters[k].taps, w.highPass[k], sound);
    const double rumble = output[i] - sound;
    const double fromInput = input ? std::abs(double(input[i])) * inputPart : 0;
    w.sound = std::max({w.sound * decay, w.sound + (std::abs(sound) - w.sound) * rise, fromInput});
    w.rumble = std::max(w.rumble * decay, std::abs(rumble));
    const double excess = w.rumble / (allowed * w.sound + NearlySilent);
    const double factor = GetLimitingFactor(excess);  // squared: the louder the rumble, the less remains of it
    w.part += (factor * factor - w.part) * smoothing;
    if (w.part < Whole) output[i] = static_cast<float>(sound + rumble * w.part);
  }
  watch = w;
}
