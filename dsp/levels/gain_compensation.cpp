#include "dsp/levels/gain_compensation.h"

#include <algorithm>
#include <cmath>

#include "dsp/filters/biquad_design.h"
#include "dsp/math/vector_ops.h"

std::array<ZAudioFilters::Filter, 2> ZAudioFilters::DesignLoudnessWeighting(double sampleRate) {
  std::array<Filter, 2> sections = {DesignBandFilter(FilterType::HighShelf, 4, 1501.5, sampleRate, 0.7072),
                                    DesignBandFilter(FilterType::HighPass, 0, 38.05, sampleRate, 0.5)};
  Taps& taps = sections[1].taps;
  const double correction = std::pow(10, 0.00216);
  taps.b0 *= correction, taps.b1 *= correction, taps.b2 *= correction;
  return sections;
}

void ZAutomaticGainCompensation::Setup(double sampleRate, int channelCount, int inputDelay, int ringing) {
  weighting = ZAudioFilters::DesignLoudnessWeighting(sampleRate);
  inputLevel.SetLength(sampleRate * windowLength);
  outputLevel.SetLength(sampleRate * windowLength);
  inputStates = outputStates = {};
  ringing = std::min(ringing, inputDelay);
  rings = ringing > 0;
  if (rings) {
    earlyInputLevel.SetLength(sampleRate * windowLength);
    ringingDelay.SetLength(ringing);
  }
  delayed = inputDelay > ringing;
  if (delayed)
    for (int c = 0; c < std::min(channelCount, MaxChannels); ++c) delays[c].SetLength(inputDelay - ringing);
  gain = 1;
  secondsPerFrame = 1 / sampleRate;
  secondsHeard = 0;
}

double ZAutomaticGainCompensation::BoostShare() const {
  constexpr double fadeIn = 0.3;  // seconds
  return std::clamp((secondsHeard - windowLength) / fadeIn, 0.0, 1.0);
}

template <class Prepare, class Add>
void ZAutomaticGainCompensation::Measure(States& states, int frames, int channelCount, const Prepare& prepare,
                                         const Add& add) {
  constexpr int Part = 256;
  channelCount = std::min(channelCount, MaxChannels);
  if (channelCount <= 0) return;
  for (int start = 0; start < frames; start += Part) {
    const int now = std::min(Part, frames - start);
    float samples[Part], squares[Part] = {};
    for (int c = 0; c < channelCount; ++c) {
      prepare(c, start, samples, now);
      vec::makeFinite(samples, now);
      if (weightingOn) ZAudioFilters::RunBiquadCascade(weighting, states[c], samples, samples, now);
      vec::addProduct(squares, samples, samples, now);
    }
    vec::scale(squares, 1 / float(channelCount), now);
    add(squares, now);
  }
}

void ZAutomaticGainCompensation::MeasureInput(const float* const* channels, int frames, int channelCount) {
  assumedInputPower.reset();
  const auto prepare = [&](int c, int start, float* samples, int n) {
    if (delayed)
      delays[c].Process(channels[c] + start, samples, n);
    else
      vec::copy(samples, channels[c] + start, n);
  };
  Measure(inputStates, frames, channelCount, prepare, [&](float* squares, int n) {
    if (rings) {
      earlyInputLevel.Add(squares, n);
      ringingDelay.Process(squares, squares, n);
    }
    inputLevel.Add(squares, n);
  });
}

double ZAutomaticGainCompensation::GetInputPower(double outputPower) const {
  if (assumedInputPower) return *assumedInputPower;
  const double power = inputLevel.Mean();
  if (!rings) return power;
  const auto [lowest, highest] = std::minmax({power, earlyInputLevel.Mean()});
  return std::clamp(outputPower, lowest, highest);
}

void ZAutomaticGainCompensation::ProcessOutput(float* const* channels, int frames, int channelCount) {
  if (frames <= 0) return;
  Measure(
      outputStates, frames, channelCount,
      [&](int c, int start, float* samples, int n) { vec::copy(samples, channels[c] + start, n); },
      [&](const float* squares, int n) { outputLevel.Add(squares, n); });
  const double outputPower = outputLevel.Mean();
  double next = 1;
  if (outputPower >= 1e-10) next = std::clamp(std::sqrt(GetInputPower(outputPower) / outputPower), 0.01, 100.0);
  secondsHeard += frames * secondsPerFrame;
  if (next > 1) next = std::pow(next, BoostShare());
  for (int c = 0; c < channelCount; ++c)
    vec::ramp(channels[c], channels[c], float(gain), float((next - gain) / frames), frames);
  gain = next;
}
