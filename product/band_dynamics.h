#pragma once

#include <optional>

#include "dsp/envelopes/envelope_computer.h"
#include "dsp/levels/level_follower.h"
#include "product/band_filters.h"

/// How a level moves the gain of one band: what the detector hears, how the level follows it, what gain that makes.
struct BandDynamics {
  // The detector
  std::optional<ZAudioFilters::Filter> highPass, lowPass;  // in front of the filter
  ZDynamicEqProcessorFilters::FilterChain filter;          // empty: the entire spectrum
  double link = 1;                                         // 1: one level for all channels, 0: each its own

  ZDynamicsProcessorFollower follower;
  ZDynamicsProcessorFollower::Settings followerSettings;

  // From level to gain
  ZDynamicBandEqShape shape = ZDynamicBandEqShape::Squared;
  float threshold = 0;                     // in the shape's domain
  float levelGain = 1;                     // linear
  ZEnvelopeComputer* gainCurve = nullptr;  // owned elsewhere
  float curveShift = 0, curveScale = 1;
  double compensation = 1;        // evens out what the detector's filters take away
  float depth = 0;                // dB at full level, compensated
  float lowest = 0, highest = 0;  // dB

  /// Turns levels into the gains (dB) that they add. In place.
  void LevelsToGains(float* samples, int count) const;
};
