#include "product/filter_fades.h"

#include <algorithm>

#include "dsp/math/vector_ops.h"

using namespace ZAudioFilters;

namespace {

constexpr double FadeSeconds = 0.005;
constexpr size_t FadesPerChannel = 32;  // a band with all its harmonic copies takes 17

}  // namespace

FilterFades::FilterFades(double sampleRate, int channelCount)
    : slots(FadesPerChannel * channelCount),
      sums(channelCount),
      step(static_cast<float>(1 / std::max(sampleRate * FadeSeconds, 1.0))) {}

void FilterFades::Start(int stage, int channel, std::span<const Filter> sections, std::span<const FilterState> states) {
  constexpr double Silence = 1e-9;
  states = states.first(sections.size());
  const auto isSilent = [](const FilterState& s) { return std::abs(s.z1) + std::abs(s.z2) < Silence; };
  if (!states.empty() && std::ranges::all_of(states, isSilent)) return;

  float weight = 1;
  for (const Fade& fade : Running())
    if (fade.stage == stage && fade.channel == channel) weight -= fade.weight;
  if (weight <= 0) return;
  Fade& fade =
      runningCount < slots.size() ? slots[runningCount++] : *std::ranges::min_element(slots, {}, &Fade::weight);
  fade.stage = stage;
  fade.channel = channel;
  fade.weight = weight;
  fade.count = sections.size();
  std::ranges::copy(sections, fade.sections.begin());
  std::ranges::copy(states, fade.states.begin());
}

void FilterFades::StopChannel(int channel) {
  RemoveIf([channel](const Fade& fade) { return fade.channel == channel; });
}

unsigned FilterFades::RunOldFilters(int stage, const float* const* samples, int frames) {
  unsigned fading = 0;
  for (Fade& fade : Running()) {
    if (fade.stage != stage) continue;
    Sum& sum = sums[fade.channel];
    if (!(fading >> fade.channel & 1)) {
      vec::zero(sum.samples, frames);
      vec::zero(sum.weights, frames);
      fading |= 1u << fade.channel;
    }
    const int count = std::min(frames, static_cast<int>(fade.weight / step));
    const float* filtered = samples[fade.channel];
    float buffer[MaximumFrames];
    if (fade.count > 0) {
      RunBiquadCascade({fade.sections.data(), fade.count}, fade.states, filtered, buffer, count);
      filtered = buffer;
    }
    for (int i = 0; i < count; i++) {
      const float weight = fade.weight - step * static_cast<float>(i + 1);
      sum.samples[i] += filtered[i] * weight;
      sum.weights[i] += weight;
    }
  }
  return fading;
}

void FilterFades::Mix(unsigned fading, float* const* samples, int frames) const {
  for (size_t channel = 0; channel < sums.size(); channel++) {
    if (!(fading >> channel & 1)) continue;
    const Sum& sum = sums[channel];
    for (int i = 0; i < frames; i++) samples[channel][i] = samples[channel][i] * (1 - sum.weights[i]) + sum.samples[i];
  }
}

void FilterFades::Advance(int frames) {
  for (Fade& fade : Running()) fade.weight -= step * static_cast<float>(frames);
  RemoveIf([this](const Fade& fade) { return fade.weight < step; });
}
