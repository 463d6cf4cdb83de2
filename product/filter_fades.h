// Crossfades from replaced filters to their successors, also to and from no filter. A filter that jumps far cannot keep
// its state (that would be a bang), and starting from silence clicks; so the old sections run on for 5 ms while the new
// ones fade in.
//
//     fades.Start(stage, channel, oldSections, oldStates);    // when the filter is replaced
//     fades.Process(stage, samples, frames, runNewFilter);    // for each stage of each piece, while IsActive
//     fades.Advance(frames);
//
// The old filters of a stage have weights that fall at one fixed rate, and the current filter has the rest. A jump
// during a fade retires the current filter with the weight that it has reached, so the output never steps.
#pragma once

#include <vector>

#include "product/band_filters.h"

/// Allocates only in its constructor.
class FilterFades {
 public:
  static constexpr int MaximumFrames = 512;

  FilterFades() = default;
  FilterFades(double sampleRate, int channelCount);

  bool IsActive() const { return runningCount > 0; }
  bool IsFading(int stage) const {
    return std::ranges::any_of(Running(), [stage](const Fade& fade) { return fade.stage == stage; });
  }
  /// `stage` is any number that names the filter's place; no sections stand for no filter. Nothing for a filter whose
  /// state is silent. When all slots are taken, the fade with the least weight gives up its own.
  void Start(int stage, int channel, std::span<const ZAudioFilters::Filter> sections,
             std::span<const ZAudioFilters::FilterState> states);
  void StopChannel(int channel);

  /// `filter` runs the stage's current filter over `samples` in place; the old ones are mixed into its result.
  template <class Function>
  void Process(int stage, float* const* samples, int frames, Function&& filter) {
    const unsigned fading = RunOldFilters(stage, samples, frames);
    filter();
    Mix(fading, samples, frames);
  }
  /// After all stages have processed these frames.
  void Advance(int frames);

 private:
  static constexpr int MaximumSections = ZDynamicEqProcessorFilters::FilterChain::MaximumSections;

  struct Fade {
    int stage, channel;
    float weight;
    size_t count;
    std::array<ZAudioFilters::Filter, MaximumSections> sections;
    std::array<ZAudioFilters::FilterState, MaximumSections> states;
  };
  /// The old filters of one stage and channel together.
  struct Sum {
    float samples[MaximumFrames];  // weighted
    float weights[MaximumFrames];
  };

  /// Returns a bit for each channel that fades.
  unsigned RunOldFilters(int stage, const float* const* samples, int frames);
  void Mix(unsigned fading, float* const* samples, int frames) const;

  std::span<Fade> Running() { return std::span(slots).first(runningCount); }
  std::span<const Fade> Running() const { return std::span(slots).first(runningCount); }
  template <class Condition>
  void RemoveIf(const Condition& condition) {
    runningCount -= std::ranges::remove_if(Running(), condition).size();
  }

  std::vector<Fade> slots;  // first those that run
  size_t runningCount = 0;
  std::vector<Sum> sums;  // by channel
  float step = 1;         // what a weight loses with each sample
};
