// The crossfade between two settings, when others are loaded while a sound plays. The old filters run on as a whole
// while the new ones settle unheard. If each band faded by itself, the sound could be far louder on the way than at
// both ends, and filters that began anew would ring up.
//
//     WholeFade fade(48000, 2);
//     fade.Start();                                  // from a sound without filters, or from those that follow:
//     fade.Add(channel, oldSections, oldStates);     // in their order; not on the audio thread, since it allocates
//     fade.Process(samples, frames, runNewFilters);  // while IsActive
#pragma once

#include <vector>

#include "dsp/filters/biquad.h"
#include "product/filter_fades.h"

class WholeFade {
 public:
  static constexpr int MaximumFrames = FilterFades::MaximumFrames;

  WholeFade() = default;
  WholeFade(double sampleRate, int channelCount) : channels(channelCount), step(FilterFades::GetStep(sampleRate)) {}

  bool IsActive() const { return left > 0; }
  /// Most of what is heard still is the old sound.
  bool HasHardlyBegun() const { return left > 0.5f; }
  void Start();
  void Add(int channel, std::span<const ZAudioFilters::Filter> sections,
           std::span<const ZAudioFilters::FilterState> states);
  /// The new filters are others once more, and settle.
  void StartAgain() { left = Beginning; }
  void Stop() { left = 0; }

  /// The gains before and behind the filters have jumped. With these factors the old sound stays as loud as it was.
  void Scale(double input, double output) {
    inputFactor *= static_cast<float>(input);
    outputFactor *= static_cast<float>(output);
  }

  /// `filters` runs the new ones over `samples` in place.
  template <class Function>
  void Process(float* const* samples, int frames, Function&& filters) {
    RunOldFilters(samples, frames);
    filters();
    Mix(samples, frames);
  }

 private:
  static constexpr float Beginning = 1 + FilterFades::Settling;  // of `left`

  struct Channel {
    std::vector<ZAudioFilters::Filter> sections;
    std::vector<ZAudioFilters::FilterState> states;
    std::array<float, MaximumFrames> samples;
  };

  void RunOldFilters(const float* const* samples, int frames);
  void Mix(float* const* samples, int frames);

  std::vector<Channel> channels;
  float inputFactor = 1, outputFactor = 1;
  float left = 0;  // falls to 0; what is above 1 waits
  float step = 1;  // what is less left after each sample
};
