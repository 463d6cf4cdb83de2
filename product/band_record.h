#pragma once

#include <array>
#include <cmath>
#include <numbers>

#include "dsp/filters/moving_gain.h"
#include "plugin/equalizer/harmonics.h"
#include "product/band_dynamics.h"

class ZEqualizerBase;

/// True for a channel that a band's switches "left" (even channels) and "right" (odd ones) choose. A single channel may
/// be any: left or right, mid or side.
constexpr bool ActsOn(bool left, bool right, int channel, int channelCount) {
  return channelCount == 1 ? left || right : channel % 2 == 0 ? left : right;
}

struct BandRecord;
struct BandState;

/// How far a dynamic band's filter is on the way to that of its record. What runs the band keeps it up.
struct BandMotion {
  using FilterChain = ZDynamicEqProcessorFilters::FilterChain;

  /// The band stands at this filter.
  void Begin(const FilterChain& filter);
  /// The next filter has other sections: new ones start without gain.
  void Rearrange(const FilterChain& next, const ZDynamicEqProcessorFilters::ChainOrigin& origin);
  /// Before samples are run. After a change of the record the way begins.
  void Follow(const BandRecord& record, int frames);
  /// After them.
  void Advance(const BandRecord& record, int frames);

  int left = 0;                                       // samples; 0: arrived
  bool isRetuning = false;                            // on the way is more than the gain
  unsigned strengthRevision = 0, tuningRevision = 0;  // of the record
  int count = 0;                                      // of sections
  std::array<ZAudioFilters::Tuning, FilterChain::MaximumSections> tunings;
  std::array<double, FilterChain::MaximumSections> shares;
};

/// The designed filter and dynamics of one band, or of one of its harmonic copies. Here and in the states, what most
/// bands need stands together: the long arrays come last.
struct BandRecord {
  double frequency = 0;  // Hz
  double gain = 0;       // dB; the static part
  bool left = true, right = true;
  bool isDynamic = false;
  bool isMoving = false;          // a static filter comes from `origin`, and gets to `filter` within a tick
  int settling = 0;               // samples until the new sections of a detector hear all; meanwhile no level falls
  int glide = 0;                  // samples from a change on until a dynamic band reaches these values; 0: at once
  unsigned strengthRevision = 0;  // incremented by every change
  unsigned timingRevision = 0;    // incremented when the follower has other times
  unsigned tuningRevision = 0;    // incremented when the filters are others
  ZDynamicEqProcessorFilters::FilterChain filter;
  BandDynamics dynamics;
  BandMotion motion;  // of a dynamic band
  ZDynamicEqProcessorFilters::ChainOrigin origin;

  bool ActsOn(int channel, int channelCount) const { return ::ActsOn(left, right, channel, channelCount); }
  /// How far the gain that a state has reached is from the one that its level now gives, in dB.
  float GetGainDistance(const BandState& state) const;
};

/// The filter and follower states of one record in one channel; zero when new.
struct BandState {
  float gain = 0;                                // dB, as it was at the end of the last block
  bool isNew = false;                            // has heard nothing yet, and begins within a sound
  ZAudioFilters::FilterState highPass, lowPass;  // in front of the detector
  ZDynamicsProcessorFollower::State follower;
  std::array<ZAudioFilters::FilterState, ZDynamicEqProcessorFilters::FilterChain::MaximumSections> filter, detector;

  // While a band is dynamic, its filter has the states of dsp/filters/moving_gain.h.

  /// The dynamics begin in silence.
  void ResetDetector(const BandDynamics& dynamics);
  /// The detector signals of all channels after the filters, before squaring. A missing source is silent.
  static void Detect(const BandDynamics& dynamics, std::span<BandState* const> states, const float* const* sources,
                     float* const* destinations, int frames);

  /// From a static band's states, which fit `chain`.
  void StartMoving(const ZDynamicEqProcessorFilters::FilterChain& chain);
  /// And back: `chain` gets the gain that the band has reached.
  void StopMoving(ZDynamicEqProcessorFilters::FilterChain& chain);
};

/// How much of a band must be redesigned after a change. Each value includes those before it.
enum class BandChange {
  None,
  Strength,  // gain, depth, threshold
  Timing,    // attack, release
  Tuning,    // frequency, width
  Form,      // all the rest
};

/// All that a band's records are built from, as plain values.
struct BandSettings {
  /// Copies what is set for the band, with `ramped` as of now while the host's changes ramp across a block. `amount` is
  /// the dry/wet ratio, 0 to 1. Settings that currently have no effect are not copied.
  BandChange Follow(ZEqualizerBase& equalizer, int band, double amount, bool ramped);
  bool operator==(const BandSettings&) const = default;

  /// True when the band changes the sound.
  bool IsAudible() const { return enabled && (gain != 0 || depth != 0 || alone || monitored || !HasGain()); }
  /// False when the way to the other settings needs a crossfade: another type, or a resonance that would sweep far and
  /// carry along what it has picked up.
  bool CanGlideTo(const BandSettings& next) const;
  bool HasGain() const { return GetFilterKindInfo(kind).hasGain; }
  bool HasDynamics() const { return depth != 0 && HasGain(); }
  double GetFrequency() const { return std::exp(logFrequency * std::numbers::ln10); }
  HarmonicSeries GetSeries() const;
  /// Harmonic copies that are heard.
  int CountCopies() const;
  /// Builds the record of the series' current harmonic.
  void Build(BandRecord& record, const HarmonicSeries& series, ZEnvelopeComputer& gainCurve) const;
  /// Only the audible filter of the series' current harmonic.
  void BuildFilter(ZDynamicEqProcessorFilters::FilterChain& filter, const HarmonicSeries& series) const;
  /// Fast path of Build for modulation, which changes a band every 32 samples: a change of a dynamic band without
  /// harmonics. False: Build is needed.
  bool TryMove(BandRecord& record, BandChange change) const;

  bool enabled = false;
  bool alone = false;  // soloed: the output is the band's detector filter
  FilterKind kind = FilterKind::Peak;
  double sampleRate = 0;
  double logFrequency = 0;  // log10 of Hz
  double gain = 0;          // dB
  double width = 0;
  int order = 0;
  bool left = true, right = true;
  double link = 1;  // of the channels' levels
  HarmonicSettings harmonics;

  double depth = 0;                // dB, 0 when the band is static
  double attack = 0, release = 0;  // seconds, 0 is automatic
  double threshold = 0, levelGain = 0;
  bool sideChain = false;
  bool monitored = false;    // the output is its detector signal
  bool hasDetector = false;  // also while the band is static
  ZDynamicBandEqMode mode = ZDynamicBandEqMode::FilteredCompensated;
  ZDynamicBandEqShape shape = ZDynamicBandEqShape::Squared;
  bool hasBandPass = false;                                               // in front of the detector
  double highPass = 0, highPassWidth = 0, lowPass = 0, lowPassWidth = 0;  // log10 of Hz
  bool hasCurve = false;
  double curveShift = 0, curveScale = 1;

 private:
  bool IsDynamic(const HarmonicSeries& series) const { return !alone && HasGain() && series.dynamics != 0; }
  ZDynamicEqProcessorFilters::ChainSettings GetChainSettings(const HarmonicSeries& series) const;
  void BuildForm(BandDynamics& dynamics, ZEnvelopeComputer& gainCurve) const;
  void BuildTuning(BandDynamics& dynamics, double frequency, double Q) const;
  /// False when the times stay.
  bool BuildTiming(BandDynamics& dynamics, double frequency) const;
  void BuildStrength(BandDynamics& dynamics, double range) const;
  ZDynamicsProcessorFollower::Settings GetFollowerSettings(double frequency) const;
  double GetCompensation(double frequency, double Q) const;
};
