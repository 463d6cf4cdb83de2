#include "product/static_band_meter.h"

#include <algorithm>

#include "dsp/math/vector_ops.h"

double StaticBandMeter::Measure(ZEqualizerBase& equalizer, int band, const float* const* inputs,
                                const float* const* sideChain, int channels, int frames) {
  const bool isOther = std::exchange(measured, band) != band;
  if (isOther)
    for (BandState& state : states) {
      state.highPass = state.lowPass = {};
      state.detector.fill({});
      ZDynamicsProcessorFollower::ResetState(state.follower);
    }
  if (settings.Follow(equalizer, band, 1, false) != BandChange::None || isOther) {
    if (!settings.enabled || !settings.HasGain()) return 0;
    settings.Build(record, settings.GetSeries(), gainCurve);
    for (BandState& state : states) record.dynamics.follower.AttachStateToSettings(state.follower);
  }
  if (!settings.enabled || !settings.HasGain()) return 0;

  const float* const* const source = settings.sideChain ? sideChain : inputs;
  // One processed channel still hears both sides of a side-chain.
  const int heard = channels == 1 && settings.sideChain && source[1] ? 2 : channels;
  vec::zero(powers, frames);
  for (int c = 0; c < heard; c++) {
    states[c].Detect(record.dynamics, source[c], detected, frames);
    vec::square(detected, detected, frames);
    vec::add(powers, detected, frames);
  }
  if (heard != 2) vec::scale(powers, 2.0f / heard, frames);
  record.dynamics.follower.Process(states[0].follower, powers, frames);
  return vec::maxAbs(powers, frames) * record.dynamics.levelGain;
}
