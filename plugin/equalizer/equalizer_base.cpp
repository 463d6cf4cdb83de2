/*
 * Owns the bands of an equalizer and the ways to replace, edit, copy and randomize them. An edit
 * writes under the lock, then tells the host of parameters that changed, then has the filters
 * updated. Copies come with or without what modulators have added. BandParameters points into the
 * bands, so their number and addresses stay fixed from construction on, and new settings are
 * swapped in band by band.
 */
#include "plugin/equalizer/equalizer_base.h"

#include <algorithm>
#include <cmath>

#include "core/base/random.h"
#include "plugin/equalizer/band_parameters.h"
#include "plugin/parameters/parameter_record.h"

namespace {

constexpr int FirstEnabledBand = 3;
constexpr double LowestHighPass = 21, HighestLowPass = 19999;  // Hz; beyond, the filter is off

}  // namespace

// The constructor of BandParameters asks for the kind and walks the bands, so both must be ready
// before it runs.
ZEqualizerBase::ZEqualizerBase(Kind kind)
    : kind(kind),
      types(kind == Kind::SevenDynamicBands ? DynamicBandTypes : GenericBandTypes),
      bands(kind == Kind::SevenDynamicBands ? 7 : 6),
      parameters(std::make_unique<BandParameters>(*this)) {
  InitDefaultBandPoints();
}

ZEqualizerBase::~ZEqualizerBase() = default;

// Spaces the bands evenly in log10 of Hz and keeps them off both ends: of seven bands, band 3 lies
// at 4/8, the middle of the range.
double ZEqualizerBase::GetDefaultFrequency(int band) const {
  const int count = static_cast<int>(bands.size());
  return BandPoint::LowestFrequency +
         (BandPoint::HighestFrequency - BandPoint::LowestFrequency) * (band + 1) / (count + 1);
}

std::vector<BandPoint> ZEqualizerBase::MakeDefaultBands() const {
  int count = static_cast<int>(bands.size());
  std::vector<BandPoint> fresh(count);
  for (int i = 0; i < count; i++) {
    // Reset keeps frequency and switch, so these are set by hand after it.
    fresh[i].Reset(IsDynamic());
    fresh[i].Frequency = GetDefaultFrequency(i);
    fresh[i].Enabled = i == FirstEnabledBand;
  }
  // Looked up by name, since the two tables number their types differently.
  fresh.front().Type = types.names.Find(IsDynamic() ? "LowShelfHO" : "LowShelf");
  fresh.back().Type = types.names.Find(IsDynamic() ? "HighShelfHO" : "HighShelf");
  return fresh;
}

std::vector<BandPoint> ZEqualizerBase::CopyBands() const {
  ZSynchronizerGuard hold(lock);
  return bands;
}

void ZEqualizerBase::SetBands(std::vector<BandPoint> next) {
  // A short list is filled up with new bands and a long one cut, so that the swap below finds a
  // partner for each band.
  next.resize(bands.size());
  ZSynchronizerGuard hold(lock);
  // The old ones die with the argument, after the lock.
  std::swap_ranges(bands.begin(), bands.end(), next.begin());
  UpdateCurves();
}

std::vector<BandPoint> ZEqualizerBase::CopyUnmodulatedBands() const {
  std::vector<BandPoint> copy = CopyBands();
  parameters->UndoModulation(copy);
  return copy;
}

double ZEqualizerBase::GetUnmodulatedField(int band, BandField field) const {
  // Unused by name: what counts is that it lives while the parameter is read below.
  const ZRelativeEdit edit;
  const ZEditedField* const parameter = parameters->GetEditedField(band, field);
  return parameter ? *parameter : GetField(band, field);
}

void ZEqualizerBase::Edit(int band, std::initializer_list<std::pair<BandField, double>> values) {
  BandParameters::Values edited;  // read before a modulator moves them again
  {
    ZSynchronizerGuard hold(lock);
    for (const auto& [field, value] : values) GetFieldInfo(field).Set(bands[band], value);
    edited = parameters->GetValues(bands[band]);
  }
  // The lock is free by now, so it isn't held for however long the host takes. A field listed
  // twice is sent with its final value.
  for (const auto& [field, value] : values) parameters->SendIfChanged(band, field, edited);
  UpdateFilters();
}

void ZEqualizerBase::Edit(int band, BandPoint next) {
  // After the swap `next` holds the old band, so the host is told from this copy.
  const BandPoint edited = next;
  {
    ZSynchronizerGuard hold(lock);
    std::swap(bands[band], next);
    UpdateCurves();
  }
  parameters->SendIfChanged({&edited, 1}, band);
  UpdateFilters();
}

void ZEqualizerBase::Edit(std::vector<BandPoint> next) {
  // SetBands takes a copy, which leaves `next` with the new settings for the host.
  SetBands(next);
  parameters->SendIfChanged(next);
  UpdateFilters();
}

void ZEqualizerBase::InitDefaultBandPoints() {
  SetBands(MakeDefaultBands());
}

// Moves each number by up to range * amount either way. For gain at amount 0.25 that is 6 dB: a
// random 0.75 gives 0.75 * 2 * 24 * 0.25 - 6 = 3 dB up.
void ZEqualizerBase::RandomizeBands(double amount) {
  auto move = [&](ZRelaxed<double>& value, double range, double minimum, double maximum) {
    double step = NextRandom01();
    value = std::clamp(value + step * 2 * range * amount - range * amount, minimum, maximum);
  };
  for (BandPoint& band : bands) {
    move(band.Frequency, 3, BandPoint::LowestFrequency, BandPoint::HighestFrequency);
    move(band.Gain, BandPoint::GainRange, -BandPoint::GainRange, BandPoint::GainRange);
    move(band.Q, 1, 0, 1);
    // Small amounts keep types and switches, so the curve stays recognizable.
    if (amount < 0.5) continue;
    band.Type = static_cast<int>(NextRandomWord() % types.Count());
    band.Enabled = (NextRandomWord() & 1) != 0;
  }
}

// Empty while a band is soloed or listened to, or if there is no such control. The control holds
// log10 of Hz: 1.3 is about 20 Hz and off, 1.4 about 25 Hz and on.
std::optional<double> ZEqualizerBase::GetHighPass() const {
  if (!highPassFrequency || GetSoloBand() >= 0 || listening) return {};
  const double frequency = std::pow(10, highPassFrequency->Current());
  return frequency >= LowestHighPass ? std::optional(frequency) : std::nullopt;
}

// The mirror image at the top: 4.3 is about 19953 Hz and on, 4.31 about 20417 Hz and off.
std::optional<double> ZEqualizerBase::GetLowPass() const {
  if (!lowPassFrequency || GetSoloBand() >= 0 || listening) return {};
  const double frequency = std::pow(10, lowPassFrequency->Current());
  return frequency <= HighestLowPass ? std::optional(frequency) : std::nullopt;
}
