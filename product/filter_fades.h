// Crossfades from replaced filters to their successors, also to and from no filter. A resonance that sweeps far carries
// along what it has picked up, and starting from silence clicks; so the old sections run on while the new ones settle
// unheard for 5 ms, and then fade in within 10 ms.
//
//     fades.Start(stage, channel, oldSections, oldStates);    // when the filter is replaced
//     fades.Process(stage, samples, frames, runNewFilter);    // for each stage of each piece, while IsActive
//     fades.Advance(frames);
//
// A fade is never interrupted: its owner waits with further jumps until it has ended.
#pragma once

#include <vector>

#include "product/band_filters.h"

/// Allocates only in its constructor.
class FilterFades {
 public:
  static constexpr int MaximumFrames = 512;
  /// Of a fade's length: for so long the new filter runs unheard, and settles.
  static constexpr float Settling = 0.5;

  /// How much of a fade passes with each sample.
  static float GetStep(double sampleRate);
  /// The old sound's part of the mixture, when `left` of the fade, 1 to 0, is left.
  static float GetWeight(float left) {
    left = std::clamp(left, 0.0f, 1.0f);
    return left * left * left * (10 - left * (15 - 6 * left));
  }

  FilterFades() = default;
  FilterFades(double sampleRate, int channelCount);

  bool IsActive() const { return runningCount > 0; }
  bool IsFading(int stage) const { return IsFading(stage, stage); }
  bool IsFading(int firstStage, int lastStage) const {
    return std::ranges::any_of(Running(),
                               [=](const Fade& fade) { return firstStage <= fade.stage && fade.stage <= lastStage; });
  }
  /// `stage` is any number that names the filter's place; no sections stand for no filter. False, and no fade, for a
  /// filter whose state is silent, and while the stage still fades. When all slots are taken, the fade with the least
  /// weight gives up its own. `isShared`: the stage is replaced together with others, and fades in ProcessShared.
  bool Start(int stage, int channel, std::span<const ZAudioFilters::Filter> sections,
             std::span<const ZAudioFilters::FilterState> states, bool isShared = false);
  void StopChannel(int channel);

  /// `filter` runs the stage's current filter over `samples` in place; the old ones are mixed into its result.
  template <class Function>
  void Process(int stage, float* const* samples, int frames, Function&& filter) {
    const unsigned fading = RunOldFilters(stage, samples, frames);
    filter();
    Mix(fading, parts, samples, frames);
  }
  /// `filters` runs the stages from `first` to `last`, each with Process. Their shared fade goes from the old chain's
  /// sound to the new one's. If each stage faded by itself, the chain could be far louder on the way than at both ends:
  /// the gains of its stages multiply.
  template <class Function>
  void ProcessShared(int first, int last, float* const* samples, int frames, Function&& filters) {
    const unsigned fading = RunOldChain(first, last, samples, frames);
    filters();
    Mix(fading, sharedParts, samples, frames);
  }
  /// After all stages have processed these frames.
  void Advance(int frames);

 private:
  static constexpr int MaximumSections = ZDynamicEqProcessorFilters::FilterChain::MaximumSections;

  struct Fade {
    int stage, channel;
    bool isShared;
    float left;  // falls to 0; what is above 1 waits
    size_t count;
    std::array<ZAudioFilters::Filter, MaximumSections> sections;
    std::array<ZAudioFilters::FilterState, MaximumSections> states;
  };
  /// The old filters' part of the sound of one channel.
  struct Part {
    float samples[MaximumFrames];
    float weights[MaximumFrames];
  };

  /// Returns a bit for each channel that fades.
  unsigned RunOldFilters(int stage, const float* const* samples, int frames);
  unsigned RunOldChain(int first, int last, const float* const* samples, int frames);
  void RunOldFilter(Fade& fade, Part& part, const float* const* samples, int frames, unsigned& fading);
  static void Mix(unsigned fading, std::span<const Part> parts, float* const* samples, int frames);

  std::span<Fade> Running() { return std::span(slots).first(runningCount); }
  std::span<const Fade> Running() const { return std::span(slots).first(runningCount); }
  template <class Condition>
  void RemoveIf(const Condition& condition) {
    runningCount -= std::ranges::remove_if(Running(), condition).size();
  }

  std::vector<Fade> slots;  // first those that run
  size_t runningCount = 0;
  std::vector<Part> parts;  // by channel
  std::vector<Part> sharedParts;
  float step = 1;  // what is less left after each sample
};
