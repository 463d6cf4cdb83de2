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
  input = output = {};
  measuredSteps = 0;
  ringing = std::min(ringing, inputDelay);
  rings = ringing > 0;
  if (rings) {
    earlyInputLevel.SetLength(sampleRate * windowLength);
    ringingDelay.SetLength(ringing);
  }
  delayed = inputDelay > ringing;
  if (delayed)
    for (int c = 0; c < std::min(channelCount, MaxChannels); ++c) delays[c].SetLength(inputDelay - ringing);
  gain = next = 1;
  secondsPerFrame = 1 / sampleRate;
  secondsHeard = 0;
}

double ZAutomaticGainCompensation::BoostShare() const {
  constexpr double fadeIn = 0.3;  // seconds
  return std::clamp((secondsHeard - windowLength) / fadeIn, 0.0, 1.0);
}

template <class Prepare, class Add>
void ZAutomaticGainCompensation::Measure(Side& side, int frames, int channelCount, const Prepare& prepare,
                                         const Add& add) {
  channelCount = std::min(channelCount, MaxChannels);
  if (channelCount <= 0) return;
  for (int start = 0, now; start < frames; start += now) {
    now = std::min(Step - side.done, frames - start);
    float samples[Step], squares[Step] = {};
    for (int c = 0; c < channelCount; ++c) {
      prepare(c, start, samples, now);
      vec::makeFinite(samples, now);
      if (weightingOn) ZAudioFilters::RunBiquadCascade(weighting, side.states[c], samples, samples, now);
      vec::addProduct(squares, samples, samples, now);
    }
    vec::scale(squares, 1 / float(channelCount), now);
    side.done = (side.done + now) % Step;
    add(squares, start, now);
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
  measuredSteps = 0;
  Measure(input, frames, channelCount, prepare, [&](float* squares, int, int n) {
    if (rings) {
      earlyInputLevel.Add(squares, n);
      ringingDelay.Process(squares, squares, n);
    }
    inputLevel.Add(squares, n);
    if (input.done > 0) return;
    // Of endless blocks, the last step stands for all that have no room.
    measuredSteps = std::min(measuredSteps + 1, static_cast<int>(inputPowers.size()));
    inputPowers[measuredSteps - 1] = {inputLevel.Mean(), earlyInputLevel.Mean()};
  });
}

double ZAutomaticGainCompensation::GetInputPower(int step, double outputPower) const {
  if (assumedInputPower) return *assumedInputPower;
  if (measuredSteps == 0) return outputPower;
  const auto [power, earlyPower] = inputPowers[std::min(step, measuredSteps - 1)];
  if (!rings) return power;
  const auto [lowest, highest] = std::minmax(power, earlyPower);
  return std::clamp(outputPower, lowest, highest);
}

void ZAutomaticGainCompensation::ChooseGain(int step) {
  const double outputPower = outputLevel.Mean();
  gain = next;
  next = 1;
  if (outputPower >= 1e-10) next = std::clamp(std::sqrt(GetInputPower(step, outputPower) / outputPower), 0.01, 100.0);
  secondsHeard += Step * secondsPerFrame;
  if (next > 1) next = std::pow(next, BoostShare());
}

void ZAutomaticGainCompensation::ProcessOutput(float* const* channels, int frames, int channelCount) {
  int step = 0;
  const auto copy = [&](int c, int start, float* samples, int n) { vec::copy(samples, channels[c] + start, n); };
  Measure(output, frames, channelCount, copy, [&](const float* squares, int start, int n) {
    outputLevel.Add(squares, n);
    const int end = output.done > 0 ? output.done : Step;
    const double more = (next - gain) / Step;
    for (int c = 0; c < channelCount; ++c)
      vec::ramp(channels[c] + start, channels[c] + start, float(gain + (end - n) * more), float(more), n);
    if (output.done == 0) ChooseGain(step++);
  });
}
