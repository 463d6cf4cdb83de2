/*
 * Runs copies of the old filters over the input and blends their output with that of the new ones,
 * by one countdown, `left`, that the channels share. Within a block, RunOldFilters must read
 * `samples` before the new filters overwrite them in place; Mix then needs both results and lowers
 * `left`.
 */
#include "product/whole_fade.h"

#include "dsp/math/vector_ops.h"

using namespace ZAudioFilters;

void WholeFade::Start() {
  for (Channel& channel : channels) {
    channel.sections.clear();
    channel.states.clear();
  }
  left = Beginning;
  inputFactor = outputFactor = 1;
}

void WholeFade::Add(int channel, std::span<const Filter> sections, std::span<const FilterState> states) {
  auto& [oldSections, oldStates, samples] = channels[channel];
  oldSections.insert(oldSections.end(), sections.begin(), sections.end());
  oldStates.insert(oldStates.end(), states.begin(), states.begin() + sections.size());
}

void WholeFade::RunOldFilters(const float* const* samples, int frames) {
  for (size_t c = 0; c < channels.size(); c++) {
    auto& [sections, states, old] = channels[c];
    vec::scaleCopy(old.data(), samples[c], inputFactor, frames);
    RunBiquadCascade(sections, states, old.data(), old.data(), frames);
    vec::scale(old.data(), outputFactor, frames);
  }
}

void WholeFade::Mix(float* const* samples, int frames) {
  for (int i = 0; i < frames; i++) {
    const float weight = FilterFades::GetWeight(left - step * static_cast<float>(i + 1));
    for (size_t c = 0; c < channels.size(); c++)
      samples[c][i] += (channels[c].samples[i] - samples[c][i]) * weight;  // exact where both are the same
  }
  left -= step * static_cast<float>(frames);
  // A rest smaller than one step, or below 0, counts as the end, so that rounding can't keep
  // IsActive true.
  if (left < step) left = 0;
}
