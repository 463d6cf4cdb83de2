#pragma once

#include <algorithm>
#include <array>
#include <span>
#include <vector>

#include "dsp/filters/pass_filters.h"
#include "product/band_record.h"

/// Keeps bands from making a bang of their own dynamics. A gain that moves fast leaves traces of other frequencies. Low
/// slopes lift those near 0 Hz, and copies that overlap all of them, by up to hundreds of dB. So the same sound also
/// runs unheard through filters that stand still, each with the highest gain that its dynamics can reach. Those leave
/// no trace, but lift what is really there at least as far. What is heard is limited to some times their level: the low
/// sounds behind each low slope, and the whole sound behind the last band, since any band may take off what one before
/// has lifted. Otherwise no sample changes.
///
///     guard.BeginPiece();
///     guard.Join(samples, frames);        // before a guarded filter with dynamics runs
///     guard.Run(index, record, frames);
///     ...                                 // the filter runs over the samples
///     guard.Leave(samples, frames);       // or LimitLow, if it is a low slope
///
/// Between two guarded filters the guard keeps only what the still sound has more than the other one. That passes
/// static filters by itself. So when these have run over the samples: RunStatic, and Join and LimitLow behind a low
/// slope. At the end of the chain: Join and LimitAll.
class DynamicsGuard {
 public:
  static constexpr int MaximumFrames = 512, MaximumChannels = 8;

  DynamicsGuard() = default;
  DynamicsGuard(double sampleRate, int recordCount, int channelCount);

  /// The record's filter begins anew.
  void Begin(int index);
  /// It has run with these states until now, unguarded.
  void Begin(int index, int channel, std::span<const ZAudioFilters::FilterState> states);
  /// It glides on from its origin.
  void MoveStates(int index, const BandRecord& record);
  void ResetChannel(int channel);

  void BeginPiece() { isRunning = false; }
  /// True behind the first guarded filter with dynamics.
  bool IsRunning() const { return isRunning; }
  void Join(const float* const* samples, int frames);
  void Run(int index, const BandRecord& record, int frames);
  /// `run(samples, getStates)` passes samples through static filters, whose states `getStates(index, channel)` returns.
  template <class Function>
  void RunStatic(Function&& run) {
    const auto pass = [&](Sound& sound, auto states) {
      run(GetSamples(sound).data(),
          [=, this](int index, int c) { return (watches[index * still.size() + c].*states).data(); });
    };
    pass(still, &Watch::still);
    pass(lowest, &Watch::lowest);
  }
  /// What the next limit compares with.
  std::array<float*, MaximumChannels> GetStillSamples() { return GetSamples(still); }
  void LimitLow(int index, const BandRecord& record, float* const* samples, int frames);
  void LimitAll(float* const* samples, int frames);
  void Leave(const float* const* samples, int frames);

 private:
  static constexpr int MaximumSections = ZDynamicEqProcessorFilters::FilterChain::MaximumSections;
  using Sound = std::vector<std::array<float, MaximumFrames>>;  // of all channels
  static std::array<float*, MaximumChannels> GetSamples(Sound& sound) {
    std::array<float*, MaximumChannels> samples{};
    std::ranges::transform(sound, samples.begin(), [](auto& channel) { return channel.data(); });
    return samples;
  }
  struct Limit {
    double allowed = 0, heard = 0;  // levels
    double part = 1;                // of what is limited that remains
  };
  /// Of one record in one channel.
  struct Watch {
    std::array<ZAudioFilters::FilterState, MaximumSections> still, lowest;
    std::array<ZAudioFilters::FilterState, 3> highPass;
    Limit limit;
  };

  /// Moves the limit on by one sample, and returns what remains of it.
  double Follow(Limit& limit, double still, double heard, double heardDecay) const;

  bool isRunning = false;
  double decay = 1;                        // of levels, a sample
  double fastDecay = 1;                    // of a trace: a softer sound must not stay quiet because of it
  double smoothing = 1;                    // of what remains, when it becomes more
  ZAudioFilters::PassFilterBank highPass;  // passes what isn't low
  std::vector<Watch> watches;              // for each record those of all channels
  std::vector<Limit> limits;               // of the whole sound, by channel
  Sound still;                             // with the highest gains
  Sound lowest;                            // without dynamics, but narrow shelves with the lowest gains
};
