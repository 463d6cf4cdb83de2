#pragma once

#include <array>
#include <vector>

#include "dsp/filters/pass_filters.h"
#include "product/band_record.h"

/// Keeps low slopes from making a bang of their own dynamics. A gain that moves fast leaves a trace near 0 Hz, which
/// the slope, its copies and the low slopes behind lift by up to hundreds of dB. So the same sound also runs unheard
/// through slopes that stand still, each with the highest gain that its dynamics can reach. Those leave no trace, but
/// lift a real bass at least as far. What is heard of the low sounds is limited to some times their level. Otherwise no
/// sample changes.
///
///     guard.BeginPiece();
///     guard.Join(samples, frames);        // before a slope with dynamics runs
///     guard.Run(index, record, frames);
///     ...                                 // the slope runs over the samples
///     guard.Limit(index, record, samples, frames);
///
/// Between two slopes the guard keeps only what the still sound has more than the other one. That passes static filters
/// by itself. So when these have run over the samples: Run for each of them, then Join and Limit.
class SlopeGuard {
 public:
  static constexpr int MaximumFrames = 512, MaximumChannels = 8;

  SlopeGuard() = default;
  SlopeGuard(double sampleRate, int recordCount, int channelCount);

  /// The record's filter begins anew.
  void Begin(int index);
  /// It glides on from its origin.
  void MoveStates(int index, const BandRecord& record);
  void ResetChannel(int channel);

  void BeginPiece() { isRunning = false; }
  /// True behind the first slope with dynamics.
  bool IsRunning() const { return isRunning; }
  void Join(const float* const* samples, int frames);
  void Run(int index, const BandRecord& record, int frames);
  void Limit(int index, const BandRecord& record, float* const* samples, int frames);

 private:
  static constexpr int MaximumSections = ZDynamicEqProcessorFilters::FilterChain::MaximumSections;

  /// Of one record in one channel.
  struct Watch {
    std::array<ZAudioFilters::FilterState, MaximumSections> still;
    std::array<ZAudioFilters::FilterState, 3> highPass;
    double allowed = 0, low = 0;  // levels
    double part = 1;              // of the low sounds that remains
  };

  bool isRunning = false;
  double decay = 1;                        // of levels, a sample
  double smoothing = 1;                    // of what remains of the low sounds, when it becomes more
  ZAudioFilters::PassFilterBank highPass;  // passes the rest
  std::vector<Watch> watches;              // for each record those of all channels
  std::vector<std::array<float, MaximumFrames>> still;
};
