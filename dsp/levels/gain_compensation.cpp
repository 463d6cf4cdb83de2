/*
 * Brings a processed signal to the loudness of its input. For each block MeasureInput comes first
 * and stores the input's power per step and its peak per frame; ProcessOutput then compares the
 * output with them and changes it in place. Both go through Measure, whose steps of 32 frames
 * carry on across blocks, so the two calls need the same number of frames. ChooseGain sets the
 * target of the next step's ramp, and HoldDown lowers single frames at once.
 */
#include "dsp/levels/gain_compensation.h"

#include <algorithm>
#include <cmath>

#include "dsp/filters/biquad_design.h"
#include "dsp/math/sanitize.h"
#include "dsp/math/vector_ops.h"

namespace {

constexpr double LowestGain = 0.01, HighestGain = 100;

// How many times the input's peaks the output may be at once. What stays louder is meant to be: the limit opens for it.
constexpr double Tight = 6, Open = 1e3;

/// The loudest sample so far, which fades.
void FollowPeak(float& peak, float decay, const float* const* channels, int channelCount, int frame) {
  peak *= decay;
  // NaN fails the comparison and levels above LoudestSample are passed over, so a broken sample
  // can't stay in the peak.
  for (int c = 0; c < channelCount; c++)
    if (const float level = std::abs(channels[c][frame]); level > peak && level <= vec::LoudestSample) peak = level;
}

}  // namespace

std::array<ZAudioFilters::Filter, 2> ZAudioFilters::DesignLoudnessWeighting(double sampleRate) {
  std::array<Filter, 2> sections = {DesignBandFilter(FilterType::HighShelf, 4, 1501.5, sampleRate, 0.7072),
                                    DesignBandFilter(FilterType::HighPass, 0, 38.05, sampleRate, 0.5)};
  Taps& taps = sections[1].taps;
  // A factor of about 1.005, or 0.043 dB. On all three b taps it raises the whole response evenly.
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
  // Keeps the delay that remains, inputDelay - ringing, from becoming negative. With 1000 and 300
  // the input is delayed by 700 for the early level, and its squares by another 300 for the main
  // one.
  ringing = std::min(ringing, inputDelay);
  rings = ringing > 0;
  if (rings) {
    earlyInputLevel.SetLength(sampleRate * windowLength);
    ringingDelay.SetLength(ringing);
  }
  framesToSkip = inputDelay;
  delayed = inputDelay > ringing;
  if (delayed)
    for (int c = 0; c < std::min(channelCount, MaxChannels); ++c) delays[c].SetLength(inputDelay - ringing);
  gain = next = 1;
  inputPeaks.assign(LastFrame + 1, 0);
  inputPeak = outputPeak = 0;
  loudest = Tight;
  // The factor that adds up to the given decibels after one second of frames.
  const auto perFrame = [=](double decibels) { return std::pow(10, decibels / 20 / sampleRate); };
  inputDecay = float(perFrame(-10));  // a pause is no longer than the window
  outputDecay = float(perFrame(-150));
  // From Tight to Open is 44 dB, so the limit opens in about 0.56 seconds and closes again in 7.4.
  opening = perFrame(80);
  closing = perFrame(-6);
  secondsPerFrame = 1 / sampleRate;
  secondsHeard = 0;
}

double ZAutomaticGainCompensation::BoostShare() const {
  constexpr double fadeIn = 0.3;  // seconds
  // With a window of 0.4 seconds the share is 0 until then, 0.5 at 0.55 seconds and 1 from 0.7 on.
  return std::clamp((secondsHeard - windowLength) / fadeIn, 0.0, 1.0);
}

template <class Prepare, class Add>
void ZAutomaticGainCompensation::Measure(Side& side, int frames, int channelCount, const Prepare& prepare,
                                         const Add& add) {
  channelCount = std::min(channelCount, MaxChannels);
  if (channelCount <= 0) return;
  for (int start = 0, now; start < frames; start += now) {
    // A part ends with its step or with the block. If 20 frames are done, a block of 50 becomes
    // parts of 12, 32 and 6.
    now = std::min(Step - side.done, frames - start);
    float samples[Step], squares[Step] = {};
    for (int c = 0; c < channelCount; ++c) {
      prepare(c, start, samples, now);
      // Has to precede the filters: they feed back their own output, and a NaN would stay in their
      // states.
      vec::makeFinite(samples, now);
      if (weightingOn) ZAudioFilters::RunBiquadCascade(weighting, side.states[c], samples, samples, now);
      vec::addProduct(squares, samples, samples, now);
    }
    vec::scale(squares, 1 / float(channelCount), now);
    // Advanced before `add` is called, which recognizes the end of a step by a 0 here.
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
  Measure(input, frames, channelCount, prepare, [&](float* squares, int start, int n) {
    for (int i = start; i < start + n; i++) {
      // Peaks are taken from the input as it arrives, not from the delayed copy, so they are there
      // before the output's; the slow decay carries them over.
      FollowPeak(inputPeak, inputDecay, channels, channelCount, i);
      inputPeaks[std::min(i, LastFrame)] = inputPeak;
    }
    if (rings) {
      // The early level needs the squares before the delay replaces them in place.
      earlyInputLevel.Add(squares, n);
      ringingDelay.Process(squares, squares, n);
    }
    inputLevel.Add(squares, n);
    if (input.done > 0) return;
    measuredSteps = std::min(measuredSteps + 1, StepCount);
    inputPowers[measuredSteps - 1] = {inputLevel.Mean(), earlyInputLevel.Mean()};
  });
}

double ZAutomaticGainCompensation::GetInputPower(int step, double outputPower) const {
  if (assumedInputPower) return *assumedInputPower;
  if (measuredSteps == 0) return outputPower;
  const auto [power, earlyPower] = inputPowers[std::min(step, measuredSteps - 1)];
  if (!rings) return power;
  const auto [lowest, highest] = std::minmax(power, earlyPower);
  // An output between the two powers is compared with itself and keeps a gain of 1. With 0.01 and
  // 0.04, an output of 0.09 is compared with 0.04, which gives 0.67.
  return std::clamp(outputPower, lowest, highest);
}

void ZAutomaticGainCompensation::ChooseGain(int step) {
  const double outputPower = outputLevel.Mean();
  // The next ramp begins where the last one ended, so the gain never jumps between steps.
  gain = next;
  next = 1;
  if (outputPower >= 1e-10)
    next = std::clamp(std::sqrt(GetInputPower(step, outputPower) / outputPower), LowestGain, HighestGain);
  secondsHeard += Step * secondsPerFrame;
  // As an exponent the share scales the decibels: half of a gain of 4 is 2. Cuts are used in full
  // from the start.
  if (next > 1) next = std::pow(next, BoostShare());
}

bool ZAutomaticGainCompensation::HoldDown(const float* const* channels, int channelCount, int start, int frames,
                                          double first, double step, float* parts) {
  if (assumedInputPower) return false;
  bool isAnyTooLoud = false;
  for (int i = 0; i < frames; i++) {
    FollowPeak(outputPeak, outputDecay, channels, channelCount, start + i);
    const double wish = first + i * step, most = loudest * inputPeaks[std::min(start + i, LastFrame)];
    const bool isTooLoud = wish > LowestGain && wish * outputPeak > most;
    // With an input peak of 0.1 and a limit of 6, `most` is 0.6; an output peak of 3 at a gain of
    // 1 leaves 0.2. Both terms of the maximum are below `wish` here, so the part stays below 1.
    parts[i] = isTooLoud ? float(std::max(most / outputPeak, LowestGain) / wish) : 1;
    // An effect that stays loud widens its own limit until it passes.
    loudest = std::clamp(loudest * (isTooLoud ? opening : closing), Tight, Open);
    isAnyTooLoud |= isTooLoud;
  }
  return isAnyTooLoud;
}

void ZAutomaticGainCompensation::ProcessOutput(float* const* channels, int frames, int channelCount) {
  int step = 0;
  const auto copy = [&](int c, int start, float* samples, int n) {
    vec::copy(samples, channels[c] + start, n);
    // Silences only the copy that is measured; the sound itself keeps these frames.
    vec::zero(samples, std::clamp(framesToSkip - start, 0, n));
  };
  Measure(output, frames, channelCount, copy, [&](const float* squares, int start, int n) {
    outputLevel.Add(squares, n);
    const int end = output.done > 0 ? output.done : Step;
    // `done` already counts this part, so it began at end - n: a part of 12 that completes the
    // step starts its ramp at frame 20.
    const double more = (next - gain) / Step, first = gain + (end - n) * more;
    float parts[Step];
    // Needs the samples before the ramp changes them, since it applies the gain to their peaks
    // itself.
    const bool isTooLoud = HoldDown(channels, channelCount, start, n, first, more, parts);
    for (int c = 0; c < channelCount; ++c) {
      vec::ramp(channels[c] + start, channels[c] + start, float(first), float(more), n);
      if (isTooLoud) vec::multiply(channels[c] + start, parts, n);
    }
    if (output.done == 0) ChooseGain(step++);
  });
  framesToSkip = std::max(framesToSkip - frames, 0);
}
