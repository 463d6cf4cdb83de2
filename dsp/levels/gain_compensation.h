#pragma once

#include <array>
#include <optional>
#include <vector>

#include "dsp/filters/biquad.h"
#include "dsp/filters/delay_line.h"
#include "dsp/levels/moving_average.h"

namespace ZAudioFilters {

/// Loudness weighting (K-weighting) as two biquads: a high shelf of 4 dB at 1.5 kHz and a high-pass at 38 Hz.
std::array<Filter, 2> DesignLoudnessWeighting(double sampleRate);

}  // namespace ZAudioFilters

/// Auto-gain: matches the output's loudness to the input's, by weighted mean power over a short window. The gain is
/// limited to 40 dB either way. It starts at 1, and boosts only when the window has been filled. It moves in short
/// steps of its own, so that blocks of any length sound the same. An effect that suddenly becomes far louder is held
/// down at once, since the window learns of it too late. Audio thread, except for Setup.
class ZAutomaticGainCompensation {
 public:
  static constexpr int MaxChannels = 8;

  // Set before Setup.

  double windowLength = 0.4;  // seconds
  bool weightingOn = true;    // false measures plain power

  /// `inputDelay` is the latency of the output against the input, in samples. Linear-phase filters ring ahead of a hit:
  /// `ringing` is how early the output may begin. Clears the state. Allocates.
  void Setup(double sampleRate, int channelCount, int inputDelay, int ringing = 0);

  /// First the input of each block, before it is processed ...
  void MeasureInput(const float* const* channels, int frames, int channelCount);
  /// In place of MeasureInput where there is no input: the output is brought to this mean power.
  void AssumeInputPower(double power) { assumedInputPower = power; }
  /// ... then its output, which is changed in place.
  void ProcessOutput(float* const* channels, int frames, int channelCount);
  /// The linear gain that follows from all that was measured; the sound has it a step later.
  double Gain() const { return next; }

 private:
  static constexpr int Step = 32;        // frames
  static constexpr int StepCount = 512;  // of a block. Of endless ones, the last step and frame stand for all others
  static constexpr int LastFrame = StepCount * Step - 1;

  struct Side {
    std::array<std::array<ZAudioFilters::FilterState, 2>, MaxChannels> states;
    int done = 0;  // frames of the step
  };
  struct InputPower {
    double power, early;
  };

  /// Calls `add` for each part of a step.
  template <class Prepare, class Add>
  void Measure(Side& side, int frames, int channelCount, const Prepare& prepare, const Add& add);
  /// What the output of a step is compared with. While it rings ahead, that is any power between the early input's and
  /// the input's.
  double GetInputPower(int step, double outputPower) const;
  /// At the end of a step of this block: where the gain goes during the next one.
  void ChooseGain(int step);
  /// How much of a gain above 1 is used, 0 to 1: a window with little in it would boost the first sound.
  double BoostShare() const;
  /// For the frames from `start` on, whose gain goes from `first` in equal steps. False when none is too loud with it.
  /// Otherwise `parts` has what remains of the gain in each.
  bool HoldDown(const float* const* channels, int channelCount, int start, int frames, double first, double step,
                float* parts);

  std::array<ZAudioFilters::Filter, 2> weighting;
  ZMovingAverage inputLevel, earlyInputLevel, outputLevel;
  Side input, output;
  std::array<InputPower, StepCount> inputPowers;  // at the ends of the block's steps
  int measuredSteps = 0;
  std::vector<float> inputPeaks;  // for each frame of the block
  float inputPeak = 0, outputPeak = 0;
  double loudest = 0;  // that the output may be, as a factor of the input's peaks
  // Factors a frame.
  float inputDecay = 1, outputDecay = 1;
  double opening = 1, closing = 1;  // of `loudest`
  std::array<ZAudioFilters::Delay, MaxChannels> delays;
  int framesToSkip = 0;                     // of the output, whose input was never measured
  std::optional<double> assumedInputPower;  // until the next MeasureInput
  ZAudioFilters::Delay ringingDelay;        // of the squared input
  bool delayed = false, rings = false;
  double gain = 1, next = 1;  // at the beginning and the end of the step
  double secondsPerFrame = 0, secondsHeard = 0;
};
