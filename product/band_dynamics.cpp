/*
 * Mixes a band's detector powers, either into one shared level or into one per channel, and maps
 * followed levels to gain offsets in dB. Both mixes weight the channels to a total of 2, so
 * linking doesn't shift the level of equally loud channels. The mapping runs in place: shape and
 * threshold, then the optional curve, then depth.
 */
#include "product/band_dynamics.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "dsp/math/clones.h"
#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"

namespace {

BRENVIK_CLONES void Rescale(float* samples, float offset, float factor, float lowest, float highest, int count) {
  for (int i = 0; i < count; i++) samples[i] = std::clamp((samples[i] + offset) * factor, lowest, highest);
}

}  // namespace

void BandDynamics::JoinPowers(const DetectorPowers& powers, int heard, float* joined, int frames) {
  vec::copy(joined, powers[0], frames);
  for (int c = 1; c < heard; c++) vec::add(joined, powers[c], frames);
  if (heard != 2) vec::scale(joined, 2.0f / heard, frames);
}

void BandDynamics::LinkPowers(const DetectorPowers& powers, int channelCount, int channel, float* linked,
                              int frames) const {
  const auto part = static_cast<float>(link);
  // With two channels and a link of 0.5 this gives 1.5 and 0.5.
  const float own = 2 * (1 - part + part / channelCount), others = 2 * part / channelCount;
  vec::scaleCopy(linked, powers[channel], own, frames);
  for (int other = 0; other < channelCount; other++)
    if (other != channel && others != 0) vec::addScaled(linked, powers[other], others, frames);
}

int BandDynamics::GetSettlingTime() const {
  if (filter.Count() < 2) return 0;
  double seconds = 0;
  // Q / (pi f) is the time in which a section's ringing decays to 1/e: two at 100 Hz with Q 0.707
  // make 216 samples at 48 kHz.
  for (const ZAudioFilters::Filter& section : filter.Sections())
    seconds += section.Q / (std::numbers::pi * section.frequency);
  return static_cast<int>(seconds * followerSettings.SampleRate);
}

void BandDynamics::LevelsToGains(float* samples, int count) const {
  if (levelGain != 1) vec::scale(samples, levelGain, count);
  // Here the threshold is a natural logarithm below 0: it maps to 0 and full level to 1, so at -4
  // a logarithm of -1 gives 0.75.
  if (shape == ZDynamicBandEqShape::Logarithmic) {
    vec::addConstant(samples, 1e-15f, count);
    vec::log(samples, count);
    Rescale(samples, -threshold, -1 / threshold, 0, 1, count);
  } else {
    if (shape == ZDynamicBandEqShape::Squared) vec::squareRoot(samples, count);
    if (threshold > 0) Rescale(samples, -threshold, 1, 0, std::numeric_limits<float>::max(), count);
  }
  if (gainCurve) {
    gainCurve->Map(samples, count);
    vec::addConstant(samples, curveShift, count);
    vec::scale(samples, curveScale, count);
  }
  Rescale(samples, 0, depth, lowest, highest, count);
}
