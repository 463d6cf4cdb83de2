/*
 * Lays the settings of the equalizer's bands out as one flat run of host parameters and carries
 * values between the two sides. The constructor makes a slot for each parameter of each band, so
 * that index = band * itemsPerBand + item, and later calls reach the field through that slot.
 * Hosts speak in positions from 0 to 1, bands in the field's own unit, with FromPosition and
 * ToPosition between them. Host writes, unless quiet, and modulator moves request an update; ramps
 * are kept beside the band and leave its fields as they are.
 */
#include "plugin/equalizer/band_parameters.h"

#include <algorithm>

#include "core/base/rounding.h"
#include "core/values/unit_text.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/equalizer/equalizer_base.h"

namespace {

/// What hosts call the parameters of a band, and whether their changes ramp over a block.
constexpr struct {
  const char* name;
  bool interpolated;
} Items[BandParameters::ItemCount] = {
    {"Enable ", false},   {"Frequency ", true},           {"Gain ", true},     {"Q ", true},       {"Type ", false},
    {"Harmonics ", true}, {"Harmonics semitones ", true}, {"Dynamics ", true}, {"Attack ", false}, {"Release ", false},
    {"Threshold ", false}};
// Bands without dynamics end at this item, which shifts the indices: 16 is band 2, item 2 with
// seven items a band, but band 1, item 5 with eleven.
constexpr int PlainItemCount = static_cast<int>(BandField::HarmonicsSemitones) + 1;

}  // namespace

BandParameters::BandParameters(ZEqualizerBase& equalizer)
    : equalizer(equalizer), itemsPerBand(equalizer.IsDynamic() ? ItemCount : PlainItemCount) {
  // Slots and edited fields keep pointers into these bands, so the bands must exist by now and
  // stay where they are in memory.
  for (BandPoint& band : equalizer.GetBands())
    for (const BandFieldInfo& info : GetBandFields(equalizer.IsDynamic()).first(itemsPerBand)) {
      // Only double fields get a direct pointer. get_if yields a pointer to the member pointer,
      // hence the two stars below; the other types stay null and go through info.
      const auto* member = std::get_if<BandFieldInfo::Member<double>>(&info.member);
      // Both lambdas take the size before push_back, which is the index of the slot about to be
      // added. Made after it, they would speak for the next parameter.
      const auto send = [this, &info, index = static_cast<int>(slots.size())](double edited) {
        SendAutomationValue(index, info.ToPosition(edited));
      };
      const auto findUnmodulated = [this, &info, index = static_cast<int>(slots.size())] {
        const auto position = FindUnmodulatedValue(index);
        return position ? std::optional(info.FromPosition(*position)) : std::nullopt;
      };
      slots.push_back({&band, &info, member ? &(band.**member) : nullptr});
      std::visit([&](auto field) { editedFields.emplace_back(band.*field, send, findUnmodulated); }, info.member);
    }
  count = static_cast<int>(slots.size());
}

void BandParameters::SetValue(int index, double value, bool quiet) {
  Slot& slot = slots[index];
  slot.info->Set(*slot.band, slot.info->FromPosition(std::clamp(value, 0.0, 1.0)));
  if (!quiet) equalizer.RequestUpdate();
}

void BandParameters::Drive(int index, double value) {
  const Slot& slot = slots[index];
  if (!slot.field) return AutomationAdapter::Drive(index, value);
  const double next = slot.info->FromPosition(value);
  // A modulator that holds still costs no new filters.
  if (next == *slot.field) return;
  *slot.field = next;
  equalizer.RequestUpdate();
}

double BandParameters::GetValue(int index) const {
  const Slot& slot = slots[index];
  return slot.info->ToPosition(slot.field ? slot.field->Get() : slot.info->Get(*slot.band));
}

bool BandParameters::IsInterpolated(int index) const {
  return Items[index % itemsPerBand].interpolated;
}

// The value goes beside the band, in the field's unit, where GetField prefers it. A parameter
// counts once however often its ramp moves, so that a single ClearRamp takes it off again.
void BandParameters::SetRamp(int index, double value) {
  slots[index].ramp = slots[index].info->FromPosition(value);
  if (!slots[index].isRamping) rampCount = rampCount + 1;
  slots[index].isRamping = true;
}

void BandParameters::ClearRamp(int index) {
  if (slots[index].isRamping) rampCount = rampCount - 1;
  slots[index].isRamping = false;
}

// Bands count from 1 here, and the item names end in a space for the number: "Equalizer band 3 -
// Gain 3".
ZString BandParameters::GetName(int index) const {
  ZString number = ZString::FromInteger(BandOf(index) + 1);
  return "Equalizer band " + number + " - " + Items[index % itemsPerBand].name + number;
}

ZString BandParameters::GetValueName(int index) const {
  const Slot& slot = slots[index];
  if (slot.info->field == BandField::Q) return GetValueNameFrom01(index, GetValue(index));
  return slot.info->unit->format(slot.info->Get(*slot.band));
}

ZString BandParameters::GetValueNameFrom01(int index, double position) const {
  const BandFieldInfo& info = *slots[index].info;
  const double value = info.FromPosition(std::clamp(position, 0.0, 1.0));
  // Hosts get the Q of every type, with six decimals.
  return info.field == BandField::Q ? ZString::FromDouble(QFromWidth(value), 6) : info.unit->format(value);
}

// Text that the unit can't read gives the field's minimum. Whole-number fields are rounded first,
// so that the position is that of a real step.
double BandParameters::ParseValueName(int index, const ZString& text) const {
  const BandFieldInfo& info = *slots[index].info;
  const double value = info.unit->read(text).value_or(info.minimum);
  return info.ToPosition(info.IsContinuous() ? value : RoundHalfUp(value));
}

// The first band's slots serve for any band, copies included, since the infos repeat from band to
// band. Items past itemsPerBand stay 0.
BandParameters::Values BandParameters::GetValues(const BandPoint& band) const {
  Values values{};
  for (int item = 0; item < itemsPerBand; item++) {
    const BandFieldInfo& info = *slots[item].info;
    values[item] = info.ToPosition(info.Get(band));
  }
  return values;
}

ZEditedField* BandParameters::GetEditedField(int band, BandField field) {
  const int item = static_cast<int>(field);
  return item < itemsPerBand ? &editedFields[band * itemsPerBand + item] : nullptr;
}

// Without an owner nothing is sent. The identifier is the index moved up by firstIdentifier.
void BandParameters::SendIfChanged(int band, BandField field, const Values& edited) {
  const int item = static_cast<int>(field);
  if (owner && item < itemsPerBand)
    owner->SendAutomationIfChanged(firstIdentifier + band * itemsPerBand + item, edited[item]);
}

void BandParameters::SendIfChanged(std::span<const BandPoint> edited, int first) {
  for (const BandPoint& band : edited) {
    const Values values = GetValues(band);
    for (int item = 0; item < itemsPerBand; item++) SendIfChanged(first, static_cast<BandField>(item), values);
    first++;
  }
}

// `bands` must hold every band, as the loop runs over all parameters; without an owner they stay
// as they are.
void BandParameters::UndoModulation(std::span<BandPoint> bands) const {
  if (!owner) return;
  const std::vector<double> values = owner->GetUnmodulatedValues();
  for (int index = 0; index < count; index++) {
    const BandFieldInfo& info = *slots[index].info;
    BandPoint& band = bands[BandOf(index)];
    const double value = values[firstIdentifier + index];
    // The way to a position and back would change the last digits of all others.
    if (value != info.ToPosition(info.Get(band))) info.Set(band, info.FromPosition(value));
  }
}
