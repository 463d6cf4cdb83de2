#pragma once

#include "product/band_record.h"

/// The detector of a band without dynamics, which runs for its meter alone: who sets up the dynamics sees the level
/// before there are any. Under the equalizer's lock; nothing here changes the sound.
class StaticBandMeter {
 public:
  static constexpr int MaximumChannels = 8, MaximumFrames = 512;

  /// The highest levels of a block, 0 for a band that is off or can have no dynamics. `inputs` are what the bands are
  /// about to process. Channels that are not fully linked have a level each; else `levels` gets that of all channels at
  /// its first place. Returns their number. Audio thread.
  int Measure(ZEqualizerBase& equalizer, int band, const float* const* inputs, const float* const* sideChain,
              int channels, int frames, std::array<double, MaximumChannels>& levels);
  bool HearsSideChain() const { return settings.sideChain; }
  /// The next block begins with silence. Call while no band is measured.
  void Reset() { measured = -1; }

 private:
  int measured = -1;
  BandSettings settings{.hasDetector = true};
  BandRecord record;
  ZEnvelopeComputer gainCurve;
  std::array<BandState, MaximumChannels> states;
  DetectorPowers detected;
  float powers[MaximumFrames];
};
