// Parameter smoothing. Hosts change parameters between blocks, which would give zipper noise with long blocks. So
// smoothed parameters ramp linearly from their value at the end of the last block, in steps of the interpolation block:
//
//     1024 frames, steps of 256, from 0.2 to 0.6: the steps run with 0.2, 0.3, 0.4, 0.5; the next block begins at 0.6.
//
// The adapters keep the ramp beside the value. What the host sets meanwhile stays, and is the target of the next block.

#include <bit>

#include "plugin/base/audio_plugin.h"

namespace {

uint64_t ReadBits(const ZRelaxed<double>& number) {
  return std::bit_cast<uint64_t>(number.Get());
}

}  // namespace

bool ZAudioPlugin::InterpolationPrepare(int frames) {
  const bool reset = resetInterpolation.load(std::memory_order_relaxed) && resetInterpolation.exchange(false);
  const bool takeAtOnce = reset || frames <= SubBlockLength(interpolationBlock);
  const auto isResting = [](const RampWatch& watch) { return ReadBits(*watch.storage) == watch.restingBits; };
  bool ramped = false;
  const auto end = rampWatches.end();
  for (auto watch = rampWatches.begin(); (watch = std::find_if_not(watch, end, isResting)) != end; ++watch)
    ramped |= PrepareRamp(watch - rampWatches.begin(), frames, takeAtOnce);
  if (ramped) OnParametersInterpolated();
  return ramped;
}

bool ZAudioPlugin::PrepareRamp(size_t number, int frames, bool takeAtOnce) {
  Ramp& ramp = ramps[number];
  RampWatch& watch = rampWatches[number];
  const uint64_t before = ReadBits(*watch.storage);
  ramp.target = ramp.adapter->GetValue(ramp.index);
  ramp.active = !takeAtOnce && std::abs(ramp.target - ramp.previous) > 1e-5;
  // Another thread may have written between the two reads: then the next block looks again.
  const bool isKnown = watch.storage != &RampWatch::Nowhere && ReadBits(*watch.storage) == before;
  watch.restingBits = isKnown && !ramp.active ? before : RampWatch::Unknown;
  if (ramp.active) {
    ramp.step = (ramp.target - ramp.previous) / frames;
    ramp.adapter->SetRamp(ramp.index, ramp.previous);
  } else {
    ramp.previous = ramp.target;
  }
  return ramp.active;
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

void ZAudioPlugin::EndRamp(const Parameter& parameter, double value) {
  if (!isInBlock || parameter.ramp < 0) return;
  Ramp& ramp = ramps[parameter.ramp];
  ramp.previous = value;
  rampWatches[parameter.ramp].restingBits = RampWatch::Unknown;
  if (std::exchange(ramp.active, false)) parameter.adapter->ClearRamp(parameter.index);
}
