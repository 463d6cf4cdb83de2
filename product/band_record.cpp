/*
 * Turns the equalizer's parameters for a band into the record that the audio side runs, and moves
 * running bands from one record to the next. BandSettings::Follow takes over changed parameters
 * and reports how far the change reaches; TryMove then adapts an existing record where it can,
 * while Build fills one from scratch. Both raise the record's revision numbers, which BandMotion
 * compares with those it saw last to start a glide from the old tunings to the new. BandState
 * holds what a channel remembers between blocks and runs the detector's filters over its input.
 */
#include "product/band_record.h"

#include <algorithm>
#include <cmath>

#include "dsp/filters/biquad_design.h"
#include "dsp/filters/pass_filters.h"
#include "dsp/math/vector_ops.h"
#include "plugin/equalizer/band_parameters.h"
#include "plugin/equalizer/equalizer_base.h"

using ZDynamicEqProcessorFilters::ChainSettings, ZDynamicEqProcessorFilters::FilterChain;

namespace {

/// A drawn curve may turn the gain round; no further than this (dB).
constexpr float FarthestGain = 48;
// Base-10 logarithms of hertz, the same scale as the logFrequency, highPass and lowPass settings.
constexpr double LowestFrequency = BandPoint::LowestFrequency, HighestFrequency = BandPoint::HighestFrequency;

enum class Side { Middle, Low, High };

/// Where in the spectrum the filter works.
Side GetSide(FilterKind kind) {
  // The side picks the compensation of the detector's level and the wavelength behind automatic
  // attack times.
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

bool IsSlope(FilterKind kind) {
  return kind == FilterKind::LowSlope || kind == FilterKind::HighSlope;
}

// Filtered signals are quieter. How much a pass filter takes is measured from the ends of the spectrum, in decades.
double CompensateHighPass(double logFrequency) {
  // Gives 1 at the lowest frequency and 1.45 one decade above it.
  return 1 + 0.45 * (logFrequency - LowestFrequency);
}
double CompensateLowPass(double logFrequency) {
  // Gives 1 three decades above the lowest frequency, and 1 + 0.3 * 3 = 1.9 at the lowest one.
  return 1 + 0.3 * (3 - (logFrequency - LowestFrequency));
}

}  // namespace

// Jumps to the filter's own tunings and shares and ends any glide under way.
void BandMotion::Begin(const FilterChain& filter) {
  left = 0;
  isRetuning = false;
  count = filter.Count();
  std::ranges::transform(filter.Sections(), tunings.begin(), ZAudioFilters::GetTuning);
  std::ranges::copy(filter.Shares(), shares.begin());
}

void BandMotion::Rearrange(const FilterChain& next, const ZDynamicEqProcessorFilters::ChainOrigin& origin) {
  if (!origin.isReordered) return;
  // The old order is copied first because sections can trade places: with indexes {1, 0}, writing
  // section 0 would destroy what section 1 still has to read.
  const auto oldTunings = tunings;
  const auto oldShares = shares;
  count = next.Count();
  for (int i = 0; i < count; i++) {
    const int old = origin.indexes[i];
    // A negative index marks a section without a predecessor. It starts at its final tuning but
    // with a share of 0, so that it fades in rather than sweeps.
    tunings[i] = old >= 0 ? oldTunings[old] : GetTuning(next.Sections()[i]);
    shares[i] = old >= 0 ? oldShares[old] : 0;
  }
}

void BandMotion::Follow(const BandRecord& record, int frames) {
  // Build and a successful TryMove both raise strengthRevision, whatever else they change, so this
  // one comparison finds any new record.
  if (std::exchange(strengthRevision, record.strengthRevision) != record.strengthRevision) {
    // The flag is added to, not replaced: a mere change of strength in the middle of a glide must
    // not strand the tunings halfway.
    isRetuning |= std::exchange(tuningRevision, record.tuningRevision) != record.tuningRevision;
    // Sections are mixed pairwise by index, so a glide needs equal counts. With another count, or
    // a glide of 0, the new filter takes over at once.
    left = count == record.filter.Count() ? record.glide : 0;
    if (left == 0) Begin(record.filter);
  }
  if (left > 0) left = std::max(left, frames);  // the way never ends within a block
}

// Expects Follow to have run for the same block. A glide without retuning just counts down its
// frames and leaves tunings and shares alone.
void BandMotion::Advance(const BandRecord& record, int frames) {
  if (left == 0) return;
  if (isRetuning && frames >= left) return Begin(record.filter);
  // A part of the way that remains, not of the whole, which still gives a straight line: with 96
  // frames left and blocks of 32, the parts are 1/3, then 1/2, and the last block lands exactly
  // through Begin.
  const double part = double(frames) / left;
  for (int i = 0; isRetuning && i < count; i++) {
    tunings[i] = tunings[i].Mixed(GetTuning(record.filter.Sections()[i]), part);
    shares[i] = std::lerp(shares[i], record.filter.Shares()[i], part);
  }
  left = std::max(left - frames, 0);
}

// How far the gain in use lies above the one that the follower's present level calls for, static
// gain included; negative when it lies below. LevelsToGains converts the level in place.
float BandRecord::GetGainDistance(const BandState& state) const {
  auto wanted = static_cast<float>(state.follower.Level);
  dynamics.LevelsToGains(&wanted, 1);
  return state.gain - (wanted + static_cast<float>(gain));
}

// Clears the filters and follower of the detector, but leaves the state of the audible filter and
// its gain as they are. Detector states beyond the present section count aren't touched.
void BandState::ResetDetector(const BandDynamics& dynamics) {
  highPass = lowPass = {};
  std::fill_n(detector.begin(), dynamics.filter.Count(), ZAudioFilters::FilterState());
  ZDynamicsProcessorFollower::ResetState(follower);
  dynamics.follower.AttachStateToSettings(follower);  // a manual release was reset with it
}

// Runs the channels in pairs through the optional high-pass, the optional low-pass and the
// detector's own filter. A null source is heard as silence, so frames must not exceed the length
// of that array.
void BandState::Detect(const BandDynamics& dynamics, std::span<BandState* const> states, const float* const* sources,
                       float* const* destinations, int frames) {
  static constexpr float silence[std::extent_v<DetectorPowers, 1>]{};
  for (int c = 0, count; c < std::ssize(states); c += count) {
    count = std::min<int>(std::ssize(states) - c, 2);
    // With an odd number of channels the last one runs alone, and left and right are the same
    // state: for three, c = 2 gives count = 1 and both names mean states[2].
    BandState &left = *states[c], &right = *states[c + count - 1];
    const float* heard[2];
    for (int i = 0; i < count; i++) heard[i] = sources[c + i] ? sources[c + i] : silence;
    const auto run = [&](std::span<const ZAudioFilters::Filter> sections, ZAudioFilters::FilterState* leftStates,
                         ZAudioFilters::FilterState* rightStates) {
      RunBiquadCascade(sections, {leftStates, rightStates}, heard, destinations + c, count, frames);
      // From here on the next filter reads what this one wrote, so the sources stay unchanged and
      // later filters work in place.
      std::copy_n(destinations + c, count, heard);
    };
    if (dynamics.highPass) run({&*dynamics.highPass, 1}, &left.highPass, &right.highPass);
    if (dynamics.lowPass) run({&*dynamics.lowPass, 1}, &left.lowPass, &right.lowPass);
    run(dynamics.filter.Sections(), left.detector.data(), right.detector.data());
  }
}

void BandState::StartMoving(const FilterChain& chain) {
  for (int i = 0; i < chain.Count(); i++) BeginMovingGain(chain.Sections()[i], filter[i]);
}

void BandState::StopMoving(FilterChain& chain) {
  // The gain comes first, so that EndMovingGain sees sections designed for the gain that the band
  // has reached.
  chain.SetGain(gain);
  for (int i = 0; i < chain.Count(); i++) EndMovingGain(chain.Sections()[i], filter[i]);
}

// Returns the farthest reach among the settings that changed, or None. With ramped, fields that
// can be automated come from the parameters' ramps rather than from the set values; amount scales
// both the gain and the dynamic depth.
BandChange BandSettings::Follow(ZEqualizerBase& equalizer, int index, double amount, bool ramped) {
  using enum BandChange;
  const BandPoint& band = equalizer.GetBands()[index];
  const BandParameters& parameters = equalizer.GetParameters();
  const auto field = [&](BandField which, double set) { return ramped ? parameters.GetField(index, which) : set; };
  BandChange change = None;
  // The value is converted to the setting's type before the comparison, as type_identity_t keeps
  // it out of the deduction of T.
  const auto take = [&]<class T>(BandChange reach, T& setting, const std::type_identity_t<T>& value) {
    if (setting == value) return;
    setting = value;
    change = std::max(change, reach);
  };

  take(Form, enabled, band.Enabled && amount > 1e-20);
  // The settings of a disabled band go stale here. That does no harm, since enabling it again
  // reports Form and then takes up the rest.
  if (!enabled) return change;
  take(Form, alone, equalizer.GetSoloBand() == index);
  take(Form, kind,
       GetFilterKind(static_cast<DynamicBandType>(std::clamp(band.Type.Get(), 0, DynamicBandTypes.Count() - 1))));
  take(Form, sampleRate, equalizer.sampleRate);
  take(Tuning, logFrequency, field(BandField::Frequency, band.Frequency));
  take(Strength, gain, amount * field(BandField::Gain, band.Gain));
  take(Tuning, width, field(BandField::Q, band.Q));
  take(Form, order, std::clamp(band.Order.Get(), 0, 9));
  take(Form, left, band.Left);
  take(Form, right, band.Right);
  take(Form, link, band.DynamicsLinkChannels);
  if (const double harmonicsDepth = field(BandField::HarmonicsDepth, band.HarmonicsDepth); harmonicsDepth != 0) {
    HarmonicSettings next(band);
    next.depth = harmonicsDepth;
    next.semitones = field(BandField::HarmonicsSemitones, band.HarmonicsSemitones);
    take(Form, harmonics, next);
  } else {
    // The other harmonic settings are left alone, so turning them while no copies exist causes no
    // rebuild.
    take(Form, harmonics.depth, 0);
  }

  take(Strength, depth, band.DynamicsEnabled ? amount * field(BandField::DynamicsDepth, band.DynamicsDepth) : 0);
  take(Form, monitored, equalizer.monitoredBand == index);
  // Nobody listens to the detector, so its settings may go stale as well. When depth leaves 0 they
  // are read below, and TryMove turns down a record that isn't dynamic yet.
  if (depth == 0 && !monitored && !hasDetector) return change;
  take(Timing, attack, band.DynamicsAttack);
  const double nextRelease = band.DynamicsRelease;
  take(release > 0 && nextRelease > 0 ? Timing : Form, release, nextRelease);  // an automatic one works differently
  take(Strength, threshold, band.DynamicsThreshold);
  take(Form, levelGain, band.DynamicsLevelGain);
  take(Form, sideChain, band.DynamicsSideChain);
  take(Form, mode, static_cast<ZDynamicBandEqMode>(band.DynamicsMode.Get()));
  take(Form, shape, static_cast<ZDynamicBandEqShape>(band.DynamicsShape.Get()));
  take(Form, hasBandPass, band.DynamicsBandPassEnabled);
  if (hasBandPass) {
    take(Form, highPass, band.DynamicsHighPass);
    take(Form, highPassWidth, band.DynamicsHighPassQ);
    take(Form, lowPass, band.DynamicsLowPass);
    take(Form, lowPassWidth, band.DynamicsLowPassQ);
  }
  take(Form, hasCurve, band.DynamicsGainShapeEnabled);
  if (hasCurve) {
    take(Form, curveShift, band.DynamicsGainShapeShift);
    take(Form, curveScale, band.DynamicsGainShapeScale);
  }
  return change;
}

// Tells whether the filter may move smoothly to the next settings instead of being replaced.
// Frequencies may move by up to an octave; the 1e-9 lets an exact octave pass despite rounding.
bool BandSettings::CanGlideTo(const BandSettings& next) const {
  constexpr double Octave = 0.30103, Farthest = Octave + 1e-9;
  if (kind != next.kind || sampleRate != next.sampleRate || alone != next.alone) return false;
  // A band heard alone plays on both channels, so its sides don't matter.
  if (!alone && (left != next.left || right != next.right)) return false;
  if (order != next.order && GetFilterKindInfo(kind).hasOrder) return false;
  if (std::abs(logFrequency - next.logFrequency) > Farthest) return false;
  if (!ZDynamicEqProcessorFilters::CanGlide(kind, width, next.width, alone)) return false;
  if (depth != 0 && next.depth != 0 && (mode != next.mode || shape != next.shape || hasCurve != next.hasCurve))
    return false;

  const HarmonicSettings &from = harmonics, &to = next.harmonics;
  // Copies of filters without gain come and go at once. One by one, they would bare the clicks of those before them.
  if (!alone && !HasGain() && (from.depth * to.depth < 0 || CountCopies() != next.CountCopies())) return false;
  if (from.depth == 0 || to.depth == 0) return true;
  if (from.linear != to.linear || from.maximumCount != to.maximumCount || from.on != to.on) return false;
  // The last copy moves farthest.
  const double steps = from.linear ? std::log2(from.maximumCount + 1) : from.maximumCount;
  // Steps times semitones may reach 12. Seven linear copies make log2(8) = 3 steps, so the
  // interval may change by 4 semitones; seven others make 7 steps and allow about 1.7.
  return steps * std::abs(from.semitones - to.semitones) * Octave / 12 <= Farthest;
}

int BandSettings::CountCopies() const {
  if (harmonics.depth == 0) return 0;
  HarmonicSeries series = GetSeries();
  // Copies that are switched off still advance the series, but don't count.
  int count = 0;
  while (series.Next(sampleRate / 2)) count += series.IsOn();
  return count;
}

HarmonicSeries BandSettings::GetSeries() const {
  // Filters without gain have copies as long as these would be heard with a gain next to nothing.
  return HarmonicSeries(harmonics, GetFrequency(), width, HasGain() ? gain : 0.01, depth);
}

ChainSettings BandSettings::GetChainSettings(const HarmonicSeries& series) const {
  return {kind, HasGain() ? series.gain : 0, series.frequency, sampleRate, series.Q, series.width, order};
}

void BandSettings::BuildFilter(FilterChain& filter, const HarmonicSeries& series) const {
  ChainSettings chain = GetChainSettings(series);
  if (alone) return DesignDetector(filter, chain);
  // Slopes at the ends of the spectrum reach their gain where it is largest.
  if (const double moved = chain.gain + series.dynamics; IsDynamic(series) && std::abs(moved) > std::abs(chain.gain))
    chain.gain = moved;
  // For a dynamic band the gain here is whichever end of its range is larger in size: 3 dB with
  // dynamics of -12 is designed at -9, while 6 with -4 stays at 6.
  Design(filter, chain);
}

// Fills the whole record for one member of the series. The dynamics stay untouched when nothing
// needs a detector.
void BandSettings::Build(BandRecord& record, const HarmonicSeries& series, ZEnvelopeComputer& gainCurve) const {
  record.tuningRevision++;
  record.timingRevision++;
  record.strengthRevision++;
  ChainSettings chain = GetChainSettings(series);
  record.frequency = chain.frequency;
  record.gain = chain.gain;
  record.isDynamic = IsDynamic(series);
  record.left = alone || left;
  record.right = alone || right;
  BuildFilter(record.filter, series);
  BandDynamics& d = record.dynamics;
  if (alone) {
    if (!monitored) return;
    d.filter = record.filter;  // its detector hears just that
    d.highPass = d.lowPass = std::nullopt;
    return;
  }
  if (!record.isDynamic && !monitored && !hasDetector) return;

  // The detector's filter is designed without the band's gain. For EntireSpectrum it stays empty.
  chain.gain = 0;
  d.filter.Clear();
  if (mode != ZDynamicBandEqMode::EntireSpectrum) DesignDetector(d.filter, chain, &record.filter);
  // The order matters: BuildTuning looks at the pass filters that BuildForm makes, and
  // BuildStrength multiplies by the compensation that BuildTuning finds.
  BuildForm(d, gainCurve);
  BuildTuning(d, series.frequency, series.Q);
  BuildTiming(d, series.first);
  BuildStrength(d, series.dynamics);
}

// Adapts the record without a full design. When it returns false, the record needs Build.
bool BandSettings::TryMove(BandRecord& record, BandChange change) const {
  // The filter of a dynamic band gets its gain sample by sample, so another gain needs no other design. Slopes are the
  // exception: the shares of their sections depend on it.
  if (change == BandChange::Form || !record.isDynamic || depth == 0 || harmonics.depth != 0 || IsSlope(kind))
    return false;
  if (change == BandChange::Tuning) {
    const double frequency = GetFrequency(), Q = QFromWidth(width);
    if (!TryRetune(record.filter, record.dynamics.filter, {kind, 0, frequency, sampleRate, Q, width, order}))
      return false;
    record.frequency = frequency;
    BuildTuning(record.dynamics, frequency, Q);
    record.tuningRevision++;
  }
  // An automatic attack depends on the frequency, so retuning can change the timing too. The
  // revision rises just when the follower's settings really differ.
  if (change >= BandChange::Timing && BuildTiming(record.dynamics, record.frequency)) record.timingRevision++;
  record.strengthRevision++;
  record.gain = gain;
  BuildStrength(record.dynamics, depth);
  return true;
}

void BandSettings::BuildForm(BandDynamics& d, ZEnvelopeComputer& gainCurve) const {
  d.link = link;
  d.shape = shape;
  d.levelGain = static_cast<float>(std::pow(10, levelGain / 20));
  // The record keeps a pointer, so the curve must outlive it.
  d.gainCurve = hasCurve ? &gainCurve : nullptr;
  d.curveShift = static_cast<float>(curveShift);
  d.curveScale = static_cast<float>(curveScale);

  d.highPass.reset();
  d.lowPass.reset();
  if (!hasBandPass) return;
  const auto design = [&](ZAudioFilters::FilterType type, double logFrequency, double passWidth) {
    return ZAudioFilters::DesignBandFilter(type, 0, std::pow(10, logFrequency), sampleRate, QFromWidth(passWidth));
  };
  // A pass filter at its end of the spectrum is left out altogether, and then doesn't count in the
  // compensation either.
  if (highPass > LowestFrequency) d.highPass = design(ZAudioFilters::FilterType::HighPass, highPass, highPassWidth);
  if (lowPass < HighestFrequency) d.lowPass = design(ZAudioFilters::FilterType::LowPass, lowPass, lowPassWidth);
}

void BandSettings::BuildTuning(BandDynamics& d, double frequency, double Q) const {
  // Assigned afresh before the factors below, so repeated retuning doesn't pile them up.
  d.compensation = mode == ZDynamicBandEqMode::FilteredCompensated ? GetCompensation(frequency, Q) : 1;
  if (d.highPass) d.compensation *= CompensateHighPass(highPass);
  if (d.lowPass) d.compensation *= CompensateLowPass(lowPass);
}

bool BandSettings::BuildTiming(BandDynamics& d, double frequency) const {
  const ZDynamicsProcessorFollower::Settings follower = GetFollowerSettings(frequency);
  // Setup is skipped for equal settings, which also tells TryMove that the timing is as before.
  if (follower == d.followerSettings) return false;
  d.follower.Setup(d.followerSettings = follower);
  return true;
}

void BandSettings::BuildStrength(BandDynamics& d, double range) const {
  const double power = threshold * threshold;
  if (shape == ZDynamicBandEqShape::Logarithmic) {
    constexpr float Lowest = -23.0258509f;  // ln(1e-10)
    // The logarithm of the squared threshold: 0.1 gives ln(0.01), about -4.6. A threshold of 0
    // gives minus infinity and is raised to Lowest; 1 gives 0 and is pulled just below it.
    d.threshold = std::clamp(static_cast<float>(std::log(power)), Lowest, -1e-5f);
  } else {
    constexpr float Lowest = 1e-5f;  // less is none
    // The linear shape compares powers, the remaining ones amplitudes. A threshold of 0.003 thus
    // becomes 0 when linear, as 0.000009 is below Lowest, but is kept otherwise.
    const auto level = static_cast<float>(shape == ZDynamicBandEqShape::Linear ? power : threshold);
    d.threshold = level > Lowest ? level : 0;
  }
  d.depth = static_cast<float>(range * d.compensation);
  // The range bounds the gain on its own side, without compensation, and FarthestGain bounds the
  // other: -12 allows -12 to 48, and 6 allows -48 to 6.
  d.lowest = range < 0 ? static_cast<float>(range) : -FarthestGain;
  d.highest = range < 0 ? FarthestGain : static_cast<float>(range);
}

double BandSettings::GetCompensation(double f, double Q) const {
  switch (GetSide(kind)) {
    case Side::Low:
      return CompensateLowPass(std::log10(f));
    case Side::High:
      return CompensateHighPass(std::log10(f));
    default:
      // Narrow peaks let less through, so the factor grows with Q: 2 at Q = 1, 4 at Q = 4, and 1
      // for 0.25 or less.
      return kind == FilterKind::Peak ? 2 * std::sqrt(std::max(Q, 0.25)) : 1;
  }
}

ZDynamicsProcessorFollower::Settings BandSettings::GetFollowerSettings(double frequency) const {
  ZDynamicsProcessorFollower::Settings s;
  s.SampleRate = sampleRate;
  // Automatic times follow the band's waves.
  const double wave = GetSide(kind) == Side::Low ? frequency / 2 : frequency;
  // One period of the wave, between 1 and 25 ms. A low shelf at 100 Hz counts as 50 Hz and gets 20
  // ms.
  s.Attack = attack > 0 ? attack : 1 / std::clamp(wave, 40.0, 1000.0);
  s.Release = release;
  if (release <= 0) {
    // Five times the attack, but at least 5 ms; the 20 ms above give 100 ms.
    s.Release = std::max(s.Attack, 0.001) * 5;
    s.Threshold = 0;
    s.ReleaseTimeMode = ZReleaseTimeMode::Opto;
  }
  return s;
}
