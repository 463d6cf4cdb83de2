#include "product/band_record.h"

#include <algorithm>
#include <cmath>

#include "dsp/biquad_design.h"
#include "plugin/equalizer/band_parameters.h"
#include "plugin/equalizer/equalizer_base.h"

using ZDynamicEqProcessorFilters::ChainSettings;

namespace {

/// A drawn curve may turn the gain round; no further than this (dB).
constexpr float FarthestGain = 48;
constexpr double LowestFrequency = BandPoint::LowestFrequency, HighestFrequency = BandPoint::HighestFrequency;

enum class Side { Middle, Low, High };

/// Where in the spectrum the filter works.
Side GetSide(FilterKind kind) {
  switch (kind) {
    case FilterKind::LowShelfHO:
    case FilterKind::LowShelf:
    case FilterKind::LowSlope:
      return Side::Low;
    case FilterKind::HighShelfHO:
    case FilterKind::HighShelf:
    case FilterKind::HighSlope:
      return Side::High;
    default:
      return Side::Middle;
  }
}

// Filtered signals are quieter. How much a pass filter takes is measured from the ends of the spectrum, in decades.
double CompensateHighPass(double logFrequency) {
  return 1 + 0.45 * (logFrequency - LowestFrequency);
}
double CompensateLowPass(double logFrequency) {
  return 1 + 0.3 * (3 - (logFrequency - LowestFrequency));
}

}  // namespace

BandSettings BandSettings::Read(ZEqualizerBase& equalizer, int index, double amount) {
  const BandPoint& band = equalizer.GetBands()[index];
  const BandParameters& parameters = equalizer.GetParameters();
  const auto field = [&](BandParameters::Item item) { return parameters.GetField(index, item); };
  BandSettings s;
  s.enabled = band.Enabled && amount > 1e-20;
  if (!s.enabled) return s;
  s.alone = equalizer.GetSoloBand() == index;
  s.kind = GetFilterKind(static_cast<DynamicBandType>(std::clamp(band.Type.Get(), 0, DynamicBandTypes.Count() - 1)));
  s.sampleRate = equalizer.sampleRate;
  s.logFrequency = field(BandParameters::Frequency);
  s.gain = amount * field(BandParameters::Gain);
  s.width = field(BandParameters::Q);
  s.order = std::clamp(band.Order.Get(), 0, 9);
  s.left = band.Left;
  s.right = band.Right;
  s.link = band.DynamicsLinkChannels;
  if (const double harmonicsDepth = field(BandParameters::Harmonics); harmonicsDepth != 0) {
    s.harmonics = HarmonicSettings(band);
    s.harmonics.depth = harmonicsDepth;
    s.harmonics.semitones = field(BandParameters::HarmonicsSemitones);
  }

  s.depth = band.DynamicsEnabled ? amount * field(BandParameters::Dynamics) : 0;
  s.monitored = equalizer.monitoredBand == index;
  if (s.depth == 0 && !s.monitored) return s;
  s.attack = band.DynamicsAttack;
  s.release = band.DynamicsRelease;
  s.threshold = band.DynamicsThreshold;
  s.levelGain = band.DynamicsLevelGain;
  s.sideChain = band.DynamicsSideChain;
  s.mode = static_cast<ZDynamicBandEqMode>(band.DynamicsMode.Get());
  s.shape = static_cast<ZDynamicBandEqShape>(band.DynamicsShape.Get());
  s.hasBandPass = band.DynamicsBandPassEnabled;
  if (s.hasBandPass) {
    s.highPass = band.DynamicsHighPass;
    s.highPassWidth = band.DynamicsHighPassQ;
    s.lowPass = band.DynamicsLowPass;
    s.lowPassWidth = band.DynamicsLowPassQ;
  }
  s.hasCurve = band.DynamicsGainShapeEnabled;
  if (s.hasCurve) {
    s.curveShift = band.DynamicsGainShapeShift;
    s.curveScale = band.DynamicsGainShapeScale;
  }
  return s;
}

HarmonicSeries BandSettings::GetSeries() const {
  // Filters without gain have copies as long as these would be heard with a gain next to nothing.
  return HarmonicSeries(harmonics, GetFrequency(), width, HasGain() ? gain : 0.01, depth);
}

void BandSettings::Build(BandRecord& record, const HarmonicSeries& series, ZEnvelopeComputer& gainCurve) const {
  record.revision++;
  ChainSettings chain{kind, HasGain() ? series.gain : 0, series.frequency, sampleRate, series.Q, series.width, order};
  record.gain = chain.gain;
  record.isDynamic = !alone && HasGain() && series.dynamics != 0;
  record.left = alone || left;
  record.right = alone || right;
  if (alone) return DesignDetector(record.filter, chain);

  // Slopes at the ends of the spectrum reach their gain where it is largest.
  if (const double moved = chain.gain + series.dynamics; record.isDynamic && std::abs(moved) > std::abs(chain.gain))
    chain.gain = moved;
  Design(record.filter, chain);
  if (!record.isDynamic && !monitored) return;
  chain.gain = 0;
  BuildDynamics(record, series, chain);
  record.dynamics.gainCurve = hasCurve ? &gainCurve : nullptr;
}

void BandSettings::BuildDynamics(BandRecord& record, const HarmonicSeries& series, const ChainSettings& chain) const {
  BandDynamics& d = record.dynamics;
  d.mode = mode;
  d.link = link;
  const ZDynamicsProcessorFollower::Settings follower = GetFollowerSettings(series.first);
  if (std::exchange(d.followerSettings, follower) != follower) d.follower.Setup(follower);
  d.shape = shape;
  const double power = threshold * threshold;
  d.threshold = static_cast<float>(shape == ZDynamicBandEqShape::Linear    ? power
                                   : shape == ZDynamicBandEqShape::Squared ? threshold
                                                                           : std::log(power));
  if (shape == ZDynamicBandEqShape::Logarithmic)
    d.threshold = std::clamp(d.threshold, -23.025850296020508f, -9.999999747378752e-06f);
  d.levelGain = static_cast<float>(std::pow(10, levelGain / 20));
  d.curveShift = static_cast<float>(curveShift);
  d.curveScale = static_cast<float>(curveScale);

  double compensation = 1;
  if (mode == ZDynamicBandEqMode::FilteredCompensated) compensation = GetCompensation(series.frequency, series.Q);
  d.highPass.reset();
  d.lowPass.reset();
  const auto design = [&](ZAudioFilters::FilterType type, double logFrequency, double passWidth) {
    return ZAudioFilters::DesignBandFilter(type, 0, std::pow(10, logFrequency), sampleRate, QFromWidth(passWidth));
  };
  if (hasBandPass && highPass > LowestFrequency) {
    d.highPass = design(ZAudioFilters::FilterType::HighPass, highPass, highPassWidth);
    compensation *= CompensateHighPass(highPass);
  }
  if (hasBandPass && lowPass < HighestFrequency) {
    d.lowPass = design(ZAudioFilters::FilterType::LowPass, lowPass, lowPassWidth);
    compensation *= CompensateLowPass(lowPass);
  }
  d.filter.Clear();
  if (mode != ZDynamicBandEqMode::EntireSpectrum) DesignDetector(d.filter, chain, &record.filter);

  const float range = static_cast<float>(series.dynamics);
  d.depth = static_cast<float>(series.dynamics * compensation);
  d.lowest = range < 0 ? range : -FarthestGain;
  d.highest = range < 0 ? FarthestGain : range;
}

double BandSettings::GetCompensation(double f, double Q) const {
  switch (GetSide(kind)) {
    case Side::Low:
      return CompensateLowPass(std::log10(f));
    case Side::High:
      return CompensateHighPass(std::log10(f));
    default:
      return kind == FilterKind::Peak ? 2 * std::sqrt(std::max(Q, 0.25)) : 1;
  }
}

ZDynamicsProcessorFollower::Settings BandSettings::GetFollowerSettings(double frequency) const {
  ZDynamicsProcessorFollower::Settings s;
  s.SampleRate = sampleRate;
  // Automatic times follow the band's waves.
  const double wave = GetSide(kind) == Side::Low ? frequency / 2 : frequency;
  s.Attack = attack > 0 ? attack : 1 / std::clamp(wave, 40.0, 1000.0);
  s.Release = release;
  if (release <= 0) {
    s.Release = std::max(s.Attack, 0.001) * 5;
    s.Threshold = 0;
    s.ReleaseTimeMode = ZReleaseTimeMode::Opto;
  }
  return s;
}
