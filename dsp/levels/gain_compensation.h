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
/// limited to 40 dB either way, and does not boost in the first two seconds. Audio thread, except for Setup.
class ZAutomaticGainCompensation {
 public:
  static constexpr int MaxChannels = 8;

  // Set before Setup.

  double windowLength = 0.4;  // seconds
  bool weightingOn = true;    // false measures plain power

  /// `inputDelay` is the latency of the output against the input, in samples. Clears the state. Allocates.
  void Setup(double sampleRate, int channelCount, int inputDelay);

  /// First the input of each block, before it is processed ...
  void MeasureInput(const float* const* channels, int frames, int channelCount);
  /// In place of MeasureInput where there is no input: the output is brought to this mean power.
  void AssumeInputPower(double power) { assumedInputPower = power; }
  /// ... then its output, which is changed in place.
  void ProcessOutput(float* const* channels, int frames, int channelCount);
  /// The linear gain at the end of the last block.
  double Gain() const { return gain; }

 private:
  using States = std::array<std::array<ZAudioFilters::FilterState, 2>, MaxChannels>;

  template <class Prepare>
  void Measure(ZMovingAverage& level, States& states, int frames, int channelCount, const Prepare& prepare);

  std::array<ZAudioFilters::Filter, 2> weighting;
  ZMovingAverage inputLevel, outputLevel;
  States inputStates, outputStates;
  std::array<ZAudioFilters::Delay, MaxChannels> delays;
  std::optional<double> assumedInputPower;  // until the next MeasureInput
  bool delayed = false;
  double gain = 0;     // at the end of the last block
  int holdFrames = 0;  // as long as the gain may not exceed 1
};
