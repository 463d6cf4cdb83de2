#pragma once

#include <array>
#include <vector>

#include "dsp/filters/pass_filters.h"
#include "product/band_record.h"

/// Keeps low slopes from making a bang of their own dynamics. A gain that moves fast leaves a trace near 0 Hz, which
/// the slope and its copies lift by up to hundreds of dB. So the same slope also runs unheard, with the highest gain
/// that its dynamics can reach. That one stands still and leaves no trace, but lifts a real bass at least as far. The
/// low sounds of the band that is heard are limited to some times its level. Otherwise no sample changes.
///
///     guard.RunStill(index, record, samples, frames, isFirst);  // for the band, then for each copy
///     ...                                                       // the record runs over the samples
///     guard.Limit(index, record, rumble, samples, frames);
class SlopeGuard {
 public:
  static constexpr int MaximumFrames = 512, MaximumChannels = 8;

  SlopeGuard() = default;
  SlopeGuard(double sampleRate, int recordCount, int channelCount);

  /// The record's dynamics begin.
  void Begin(int index);
  void ResetChannel(int channel);
  /// `isFirst`: `samples` are the band's input, and not that of a copy.
  void RunStill(int index, const BandRecord& record, const float* const* samples, int frames, bool isFirst);
  void Limit(int index, const BandRecord& record, const Rumble& rumble, float* const* samples, int frames);

 private:
  static constexpr int MaximumSections = ZDynamicEqProcessorFilters::FilterChain::MaximumSections;

  /// Of one record in one channel.
  struct Watch {
    std::array<ZAudioFilters::FilterState, MaximumSections> still;
    std::array<ZAudioFilters::FilterState, 3> highPass;
    double allowed = 0, rumble = 0;  // levels
    double part = 1;                 // of the rumble that remains
  };

  double sampleRate = 0;
  double decay = 1;                        // of levels, a sample
  double smoothing = 1;                    // of what remains of the rumble, when it becomes more
  double edge = 0;                         // Hz
  ZAudioFilters::PassFilterBank highPass;  // passes what is above the edge
  std::vector<Watch> watches;              // for each record those of all channels
  std::vector<std::array<float, MaximumFrames>> still;
};
