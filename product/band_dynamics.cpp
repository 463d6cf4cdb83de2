#include "product/band_dynamics.h"

#include <cmath>
#include <numbers>

#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"

int BandDynamics::GetSettlingTime() const {
  if (filter.Count() < 2) return 0;
  double seconds = 0;
  for (const ZAudioFilters::Filter& section : filter.Sections())
    seconds += section.Q / (std::numbers::pi * section.frequency);
  return static_cast<int>(seconds * followerSettings.SampleRate);
}

void BandDynamics::LevelsToGains(float* samples, int count) const {
  constexpr float NoThreshold = 1e-5f;
  if (levelGain != 1) vec::scale(samples, levelGain, count);
  if (shape == ZDynamicBandEqShape::Logarithmic) {
    vec::addConstant(samples, 1e-15f, count);
    vec::log(samples, count);
    vec::addConstant(samples, -threshold, count);
    vec::scale(samples, -1 / threshold, count);
    vec::clamp(samples, 0, 1, count);
  } else {
    if (shape == ZDynamicBandEqShape::Squared) vec::squareRoot(samples, count);
    if (threshold > NoThreshold) {
      vec::addConstant(samples, -threshold, count);
      vec::raiseBelow(samples, 0, count);
    }
  }
  if (gainCurve) {
    gainCurve->Map(samples, count);
    vec::addConstant(samples, curveShift, count);
    vec::scale(samples, curveScale, count);
  }
  vec::scale(samples, depth, count);
  vec::clamp(samples, lowest, highest, count);
}
