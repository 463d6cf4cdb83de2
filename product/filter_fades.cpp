/*
 * Lets a replaced filter's old sections run on beside the new ones and blends both outputs channel
 * by channel. Start copies the old sections and states into a slot. For each piece, the old copies
 * read the samples before the current filter overwrites them in place, and Mix then weighs the two
 * results. Advance must follow once all stages have run, since they share the same position in the
 * fade. Running slots stay packed at the front.
 */
#include "product/filter_fades.h"

#include <algorithm>

#include "dsp/math/vector_ops.h"

using namespace ZAudioFilters;

namespace {

constexpr double FadeSeconds = 0.01;
constexpr size_t FadesPerChannel = 64;  // for three bands at a time: with all harmonic copies, one takes 17

}  // namespace

FilterFades::FilterFades(double sampleRate, int channelCount)
    : slots(FadesPerChannel * channelCount),
      parts(channelCount),
      sharedParts(channelCount),
      step(GetStep(sampleRate)) {}

float FilterFades::GetStep(double sampleRate) {
  // At 48000 Hz a fade takes 480 samples, so the step is 1/480. The lower bound keeps it from
  // exceeding 1.
  return static_cast<float>(1 / std::max(sampleRate * FadeSeconds, 1.0));
}

bool FilterFades::Start(int stage, int channel, std::span<const Filter> sections, std::span<const FilterState> states,
                        bool isShared) {
  constexpr double Silence = 1e-9;
  states = states.first(sections.size());
  const auto isSilent = [](const FilterState& s) { return std::abs(s.z1) + std::abs(s.z2) < Silence; };
  // An empty span has no state to judge, and all_of would call it silent, so it is let through.
  if (!states.empty() && std::ranges::all_of(states, isSilent)) return false;
  const auto isSame = [=](const Fade& fade) { return fade.stage == stage && fade.channel == channel; };
  if (std::ranges::any_of(Running(), isSame)) return false;

  // When all slots run, the one with the least left is overwritten and runningCount stays the
  // same.
  Fade& fade = runningCount < slots.size() ? slots[runningCount++] : *std::ranges::min_element(slots, {}, &Fade::left);
  fade.stage = stage;
  fade.channel = channel;
  fade.isShared = isShared;
  // Weights stay at 1 while this is above 1. From 1.5, at 480 samples a fade, the old sound plays
  // alone for 240 samples and then gives way over 480.
  fade.left = 1 + Settling;
  fade.count = sections.size();
  std::ranges::copy(sections, fade.sections.begin());
  std::ranges::copy(states, fade.states.begin());
  return true;
}

void FilterFades::StopChannel(int channel) {
  RemoveIf([channel](const Fade& fade) { return fade.channel == channel; });
}

unsigned FilterFades::RunOldFilters(int stage, const float* const* samples, int frames) {
  unsigned fading = 0;
  for (Fade& fade : Running())
    if (fade.stage == stage && !fade.isShared) RunOldFilter(fade, parts[fade.channel], samples, frames, fading);
  return fading;
}

unsigned FilterFades::RunOldChain(int first, int last, const float* const* samples, int frames) {
  unsigned fading = 0;
  for (Fade& fade : Running())
    if (first <= fade.stage && fade.stage <= last && fade.isShared)
      RunOldFilter(fade, sharedParts[fade.channel], samples, frames, fading);
  return fading;
}

/// The first one in a channel takes the samples, the next ones go on with its result.
void FilterFades::RunOldFilter(Fade& fade, Part& part, const float* const* samples, int frames, unsigned& fading) {
  const bool isFirst = !(fading >> fade.channel & 1);
  const float* const source = isFirst ? samples[fade.channel] : part.samples;
  fading |= 1u << fade.channel;
  if (fade.count > 0)
    RunBiquadCascade({fade.sections.data(), fade.count}, fade.states, source, part.samples, frames);
  else if (isFirst)
    vec::copy(part.samples, source, frames);
  // Each channel is mixed once, so later fades in it share the weights of the first.
  if (!isFirst) return;
  for (int i = 0; i < frames; i++) part.weights[i] = GetWeight(fade.left - step * static_cast<float>(i + 1));
}

void FilterFades::Mix(unsigned fading, std::span<const Part> parts, float* const* samples, int frames) {
  for (size_t channel = 0; channel < parts.size(); channel++) {
    if (!(fading >> channel & 1)) continue;
    const Part& part = parts[channel];
    for (int i = 0; i < frames; i++)
      samples[channel][i] = samples[channel][i] * (1 - part.weights[i]) + part.samples[i] * part.weights[i];
  }
}

void FilterFades::Advance(int frames) {
  for (Fade& fade : Running()) fade.left -= step * static_cast<float>(frames);
  // With less than one step left, the next weight would be 0.
  RemoveIf([this](const Fade& fade) { return fade.left < step; });
}
