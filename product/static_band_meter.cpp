#include "product/static_band_meter.h"

#include <algorithm>

#include "dsp/math/vector_ops.h"

double StaticBandMeter::Measure(ZEqualizerBase& equalizer, int band, const float* const* inputs,
                                const float* const* sideChain, int channels, int frames) {
  const bool isOther = std::exchange(measured, band) != band;
  if (settings.Follow(equalizer, band, 1, false) != BandChange::None || isOther) {
    if (!settings.enabled || !settings.HasGain()) return 0;
    settings.Build(record, settings.GetSeries(), gainCurve);
    for (BandState& state : std::span(states).first(channels)) {
      if (isOther) {
        state.highPass = state.lowPass = {};
        state.detector.fill({});
        ZDynamicsProcessorFollower::ResetState(state.follower);
      }
      record.dynamics.follower.AttachStateToSettings(state.follower);
    }
  }
  if (!settings.enabled || !settings.HasGain()) return 0;

  vec::zero(powers, frames);
  for (int c = 0; c < channels; c++) {
    states[c].Detect(record.dynamics, settings.sideChain ? sideChain[c] : inputs[c], detected, frames);
    vec::square(detected, detected, frames);
    vec::add(powers, detected, frames);
  }
  if (channels > 2) vec::scale(powers, 2.0f / channels, frames);
  record.dynamics.follower.Process(states[0].follower, powers, frames);
  return vec::maxAbs(powers, frames) * record.dynamics.levelGain;
}
