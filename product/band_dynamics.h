#pragma once

#include <optional>

#include "dsp/envelopes/envelope_computer.h"
#include "dsp/levels/level_follower.h"
#include "product/band_filters.h"

/// The squared detector signals of a band, for each channel that it hears.
using DetectorPowers = float[8][512];

/// The dynamics of one band: detector filters, envelope follower, and the transfer function from level to gain.
struct BandDynamics {
  // The detector
  std::optional<ZAudioFilters::Filter> highPass, lowPass;  // in front of the filter
  double link = 1;                                         // 1: one level for all channels, 0: each its own

  ZDynamicsProcessorFollower follower;
  ZDynamicsProcessorFollower::Settings followerSettings;

  // From level to gain
  ZDynamicBandEqShape shape = ZDynamicBandEqShape::Squared;
  float threshold = 0;                     // in the shape's domain
  float levelGain = 1;                     // linear
  ZEnvelopeComputer* gainCurve = nullptr;  // owned elsewhere
  float curveShift = 0, curveScale = 1;
  double compensation = 1;        // makes up for the level lost in the detector's filters
  float depth = 0;                // dB at full level, compensated
  float lowest = 0, highest = 0;  // dB

  ZDynamicEqProcessorFilters::FilterChain filter;  // the detector's; empty: the entire spectrum

  /// True when one level moves the gain of all channels.
  bool HasSharedLevel(int channelCount) const { return link == 1 || channelCount == 1; }
  /// The power that this level follows. `heard` counts the channels; one channel may hear both sides of a side-chain.
  static void JoinPowers(const DetectorPowers& powers, int heard, float* joined, int frames);
  /// The power of a channel that has its own level, with as much of the others as `link` says.
  void LinkPowers(const DetectorPowers& powers, int channelCount, int channel, float* linked, int frames) const;

  /// Samples that the detector's filter takes to pass on all of a sound that begins. 0 for a single section: it is
  /// quick, and runs in SIMD lanes, which wait for nothing.
  int GetSettlingTime() const;
  /// Converts detector levels into gain offsets in dB. In place.
  void LevelsToGains(float* samples, int count) const;
};
