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
  if (settings.Follow(equalizer, band, 1, false) != BandChange::None || isOther) {
    if (!settings.enabled || !settings.HasGain()) return 1;
    settings.Build(record, settings.GetSeries(), gainCurve);
    for (BandState& state : states) record.dynamics.follower.AttachStateToSettings(state.follower);
  }
  if (!settings.enabled || !settings.HasGain()) return 1;

  const float* const* const source = settings.sideChain ? sideChain : inputs;
  // One processed channel still hears both sides of a side-chain.
  const int heard = channels == 1 && settings.sideChain && source[1] ? 2 : channels;
  for (int c = 0; c < heard; c++) {
    states[c].Detect(record.dynamics, source[c], detected[c], frames);
    vec::square(detected[c], detected[c], frames);
  }
  const auto follow = [&](int c) {
    record.dynamics.follower.Process(states[c].follower, powers, frames);
    levels[c] = vec::maxAbs(powers, frames) * record.dynamics.levelGain;
  };
  if (record.dynamics.link == 1 || channels == 1) {
    vec::copy(powers, detected[0], frames);
    for (int c = 1; c < heard; c++) vec::add(powers, detected[c], frames);
    if (heard != 2) vec::scale(powers, 2.0f / heard, frames);
    follow(0);
    return 1;
  }
  const auto link = static_cast<float>(record.dynamics.link);
  const float own = 2 * (1 - link + link / channels), others = 2 * link / channels;
  for (int c = 0; c < channels; c++) {
    levels[c] = 0;
    if (channels == 2 && !record.ActsOn(c, channels)) continue;
    vec::scaleCopy(powers, detected[c], own, frames);
    for (int other = 0; other < channels; other++)
      if (other != c) vec::addScaled(powers, detected[other], others, frames);
    follow(c);
  }
  return channels;
}
