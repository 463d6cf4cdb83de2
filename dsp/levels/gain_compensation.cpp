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

void ZAutomaticGainCompensation::Setup(double sampleRate, int channelCount, int inputDelay) {
  constexpr double hold = 2;  // seconds
  weighting = ZAudioFilters::DesignLoudnessWeighting(sampleRate);
  inputLevel.SetLength(sampleRate * windowLength);
  outputLevel.SetLength(sampleRate * windowLength);
  inputStates = outputStates = {};
  delayed = inputDelay > 0;
  if (delayed)
    for (int c = 0; c < std::min(channelCount, MaxChannels); ++c) delays[c].SetLength(inputDelay);
  gain = 0;
  holdFrames = int(hold * sampleRate);
}

template <class Prepare>
void ZAutomaticGainCompensation::Measure(ZMovingAverage& level, States& states, int frames, int channelCount,
                                         const Prepare& prepare) {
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
    level.Add(squares, now);
  }
}

void ZAutomaticGainCompensation::MeasureInput(const float* const* channels, int frames, int channelCount) {
  assumedInputPower.reset();
  Measure(inputLevel, inputStates, frames, channelCount, [&](int c, int start, float* samples, int n) {
    if (delayed)
      delays[c].Process(channels[c] + start, samples, n);
    else
      vec::copy(samples, channels[c] + start, n);
  });
}

void ZAutomaticGainCompensation::ProcessOutput(float* const* channels, int frames, int channelCount) {
  if (frames <= 0) return;
  Measure(outputLevel, outputStates, frames, channelCount,
          [&](int c, int start, float* samples, int n) { vec::copy(samples, channels[c] + start, n); });
  const double inputPower = assumedInputPower.value_or(inputLevel.Mean());
  const double outputPower = outputLevel.Mean();
  double next = outputPower < 1e-10 ? 1 : std::clamp(std::sqrt(inputPower / outputPower), 0.01, 100.0);
  if (holdFrames > 0) {
    next = std::min(next, 1.0);
    holdFrames -= frames;
  }
  for (int c = 0; c < channelCount; ++c)
    vec::ramp(channels[c], channels[c], float(gain), float((next - gain) / frames), frames);
  gain = next;
}
