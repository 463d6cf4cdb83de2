#pragma once

#include <cmath>

#include "dsp/analysis/pitch_detector.h"
#include "plugin/modulators/auto_tune.h"
#include "plugin/modulators/cached_function.h"
#include "plugin/modulators/modulator.h"
#include "plugin/modulators/pitch_analyses.h"

/// The pitch tracker of a modulator in the mode "Pitch": maps the detected pitch into its range. Audio thread.
class ZPitchFollower {
 public:
  using Settings = ZLFO::PitchSettings;

  void Prepare(double sampleRate);
  /// -1 to 1. Stays where it is while there is no pitch; 0 until there was one.
  double Process(const Settings& settings, ZPitchAnalyses& analyses, int bus, const float* samples, int frames);

 private:
  void ApplySettings(const Settings& settings, ZPitchAnalyses& analyses, int bus);
  static double ToHertz(double logarithm) { return std::pow(10, logarithm); }
  static double ToLogarithm(double hertz) { return std::log10(hertz); }

  ZPitchTracker tracker;
  ZCachedFunction<ToHertz> lowestPitch, highestPitch;
  ZCachedFunction<ToLogarithm> pitchLogarithm;
  double holdTime = -1, smoothing = -1;  // what the tracker was set to; -1: nothing yet
  ZPitchAnalyses::Source source;
  int analysis = -1;  // of the source
  bool isPrepared = false;
  ZAutoTune autoTune;
  double value = 0;
};
