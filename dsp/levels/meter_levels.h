#pragma once

#include <array>
#include <atomic>

#include "core/base/relaxed.h"
#include "core/base/string.h"

/// The ballistics of a level meter, without its GUI: falling levels, peak hold and the maxima since the last reset.
/// Lock-free: the audio thread feeds it, the editor reads it and requests resets.
///
///     levels.AddSamples(channel, samples, frames);      // audio thread
///     MeterLevels::Bar bar = levels.GetBar(channel);    // editor, when it is idle
class MeterLevels {
 public:
  static constexpr int ChannelCount = 8;

  enum class Scale {
    Level,                // fed with amplitudes
    Reduction,            // fed with linear gains: a gain reduction bar that hangs from the top
    ReductionInDecibels,  // the same, down to `minimum` dB
    GainRange,            // fed with gains in dB: cuts and boosts leave the middle of `minimum` to `maximum`
  };
  explicit MeterLevels(Scale scale = Scale::Level, double minimum = -24, double maximum = 24);

  // Audio thread. Other channels than 0 to 7 are ignored.

  /// Levels then fall by 0.3 s, peaks are held for 2 s.
  void SetSampleRate(double sampleRate);
  /// The largest value of a block of `frames`.
  void AddPeak(int channel, double value, int frames);
  void AddSamples(int channel, const float* samples, int frames);
  /// The lowest and the highest gain of a block.
  void AddGainRange(int channel, double lowest, double highest, int frames);

  // Any thread.

  /// Where the bar begins and ends, and its mark: 0 to 1.
  struct Bar {
    double from, to, mark;
  };
  Bar GetBar(int channel) const;
  Scale GetScale() const { return scale; }
  /// Where a gain lies on the bar of a gain range: 0 to 1.
  double GetGainPosition(double decibels) const;
  /// Since the last reset. Of a gain range the largest change, which is negative for a cut.
  double GetMaximum(int channel) const;
  double GetMaximum(int firstChannel, int count) const;
  /// Of all channels.
  double GetMaximum() const;
  /// "-6.02", "silence"; of a gain range "+6.02".
  ZString FormatValue(double maximum) const;
  void ResetMaxima();
  /// Levels, peaks and maxima. A reduction keeps its maximum.
  void Reset();

 private:
  struct Track {
    ZRelaxed<double> power = 0.0;
    ZRelaxed<double> held = 0.0;
    int heldFrames = 0;  // audio thread
  };
  struct Channel {
    Track main;  // level, reduction or cut
    Track boost;
    ZRelaxed<double> maximum = 0.0;
    // Set by the editor, obeyed by the next block; until then the channel reads as reset.
    std::atomic<bool> maximumIsOld{false}, levelIsOld{false};
  };

  void Add(Channel& channel, Track& track, double value, int frames);
  double GetReductionPosition(double reduction) const;

  const Scale scale;
  const double minimum, maximum;
  double fallFrames = 256;
  int holdFrames = 256;
  std::array<Channel, ChannelCount> channels;
};
