// A host changes parameters between blocks. So that a long block doesn't begin with a jump, the smoothed ones move in
// a straight line from where the last block ended, in steps of the interpolation block:
//
//     1024 frames, steps of 256, from 0.2 to 0.6: the steps run with 0.2, 0.3, 0.4, 0.5; the next block begins at 0.6.
//
// The adapters keep the ramp beside the value. What the host sets meanwhile stays, and is the target of the next block.

#include "plugin/base/audio_plugin.h"

bool ZAudioPlugin::InterpolationPrepare(int frames) {
  const bool reset = resetInterpolation.exchange(false, std::memory_order_relaxed);
  const bool takeAtOnce = reset || frames <= SubBlockLength(interpolationBlock);
  bool ramped = false;
  for (Ramp& ramp : ramps) {
    ramp.target = ramp.adapter->GetValue(ramp.index);
    ramp.active = !takeAtOnce && std::abs(ramp.target - ramp.previous) > 1e-5;
    if (ramp.active) {
      ramp.step = (ramp.target - ramp.previous) / frames;
      ramp.adapter->SetRamp(ramp.index, ramp.previous);
      ramped = true;
    } else {
      ramp.previous = ramp.target;
    }
  }
  if (ramped) OnParametersInterpolated();
  return ramped;
}

void ZAudioPlugin::InterpolationProcess(int frames) {
  for (Ramp& ramp : ramps)
    if (ramp.active) {
      ramp.previous += frames * ramp.step;
      ramp.adapter->SetRamp(ramp.index, ramp.previous);
    }
  OnParametersInterpolated();
}

void ZAudioPlugin::InterpolationFinish() {
  for (Ramp& ramp : ramps)
    if (ramp.active) {
      ramp.previous = ramp.target;
      ramp.active = false;
      ramp.adapter->ClearRamp(ramp.index);
    }
  OnParametersInterpolated();
}
