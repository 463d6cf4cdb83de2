/*
 * Measures how loud a band's detector hears a block, and leaves the input samples as they are.
 * Measure follows the band's settings, rebuilds the record when they change, then filters and
 * squares the signals and sends the powers through a follower for each level. The states go on
 * from block to block for as long as the same band is measured.
 */
#include "product/static_band_meter.h"

#include <algorithm>

#include "dsp/math/vector_ops.h"

int StaticBandMeter::Measure(ZEqualizerBase& equalizer, int band, const float* const* inputs,
                             const float* const* sideChain, int channels, int frames,
                             std::array<double, MaximumChannels>& levels) {
  levels[0] = 0;
  const bool isOther = std::exchange(measured, band) != band;
  if (isOther)
    for (BandState& state : states) {
      state.highPass = state.lowPass = {};
      state.detector.fill({});
      ZDynamicsProcessorFollower::ResetState(state.follower);
    }
  // Follow has to stand first. Behind `isOther` it would be skipped for a new band, and the
  // settings would still be those of the one before.
  if (settings.Follow(equalizer, band, 1, false) != BandChange::None || isOther) {
    if (!settings.enabled || !settings.HasGain()) return 1;
    settings.Build(record, settings.GetSeries(), gainCurve);
    for (BandState& state : states) record.dynamics.follower.AttachStateToSettings(state.follower);
  }
  if (!settings.enabled || !settings.HasGain()) return 1;

  const float* const* const source = settings.sideChain ? sideChain : inputs;
  // One processed channel still hears both sides of a side-chain.
  const int heard = channels == 1 && settings.sideChain && source[1] ? 2 : channels;
  BandState* heardBy[MaximumChannels];
  float* signals[MaximumChannels];
  for (int c = 0; c < heard; c++) {
    heardBy[c] = &states[c];
    signals[c] = detected[c];
  }
  BandState::Detect(record.dynamics, {heardBy, size_t(heard)}, source, signals, frames);
  for (int c = 0; c < heard; c++) vec::square(signals[c], signals[c], frames);
  // Takes its input from `powers`, which all levels share, so they must be filled anew before each
  // call.
  const auto follow = [&](int c) {
    record.dynamics.follower.Process(states[c].follower, powers, frames);
    levels[c] = vec::maxAbs(powers, frames) * record.dynamics.levelGain;
  };
  if (record.dynamics.HasSharedLevel(channels)) {
    BandDynamics::JoinPowers(detected, heard, powers, frames);
    follow(0);
    return 1;
  }
  for (int c = 0; c < channels; c++) {
    levels[c] = 0;
    if (channels == 2 && !record.ActsOn(c, channels)) continue;
    record.dynamics.LinkPowers(detected, channels, c, powers, frames);
    follow(c);
  }
  return channels;
}
