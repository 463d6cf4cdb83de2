#include "plugin/equalizer/band_parameters.h"

#include <algorithm>
#include <cmath>

#include "core/base/string_compare.h"
#include "core/text/formatter.h"
#include "core/text/number_text.h"
#include "core/values/unit_text.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/equalizer/equalizer_base.h"

namespace {

constexpr const char* itemNames[] = {"Enable ",    "Frequency ",           "Gain ",     "Q ",      "Type ",
                                     "Harmonics ", "Harmonics semitones ", "Dynamics ", "Attack ", "Release ",
                                     "Threshold "};

/// Where an item lies in its band, and how 0..1 becomes its value.
struct Row {
  ZRelaxed<double> BandPoint::*field;  // null for switch and type
  double minimum, maximum;
  bool fourthPower;  // short times get more room
  bool interpolated;
};
constexpr Row rows[] = {
    {nullptr, 0, 1, false, false},
    {&BandPoint::Frequency, BandPoint::LowestFrequency, BandPoint::HighestFrequency, false, true},
    {&BandPoint::Gain, -BandPoint::GainRange, BandPoint::GainRange, false, true},
    {&BandPoint::Q, 0, 1, false, true},
    {nullptr, 0, 1, false, false},
    {&BandPoint::HarmonicsDepth, -1, 1, false, true},
    {&BandPoint::HarmonicsSemitones, 1, 48, false, true},
    {&BandPoint::DynamicsDepth, -BandPoint::GainRange, BandPoint::GainRange, false, true},
    {&BandPoint::DynamicsAttack, 0, 1, true, false},
    {&BandPoint::DynamicsRelease, 0, 10, true, false},
    {&BandPoint::DynamicsThreshold, 0, 1, false, false},
};
constexpr int genericItemCount = BandParameters::HarmonicsSemitones + 1;
constexpr const char automaticTime[] = "Auto";

double FromPosition(const Row& row, double position) {
  if (row.fourthPower) position *= position * position * position;
  return row.minimum + (row.maximum - row.minimum) * position;
}

double ToPosition(const Row& row, double value) {
  double position = std::clamp((value - row.minimum) / (row.maximum - row.minimum), 0.0, 1.0);
  return row.fourthPower ? std::sqrt(std::sqrt(position)) : position;
}

int TypeFromPosition(const BandTypeTable& types, double position) {
  return static_cast<int>((types.Count() - 1) * position + 0.5);
}

}  // namespace

BandParameters::BandParameters(ZEqualizerBase& equalizer)
    : equalizer(equalizer), itemsPerBand(equalizer.IsDynamic() ? ItemCount : genericItemCount) {
  for (BandPoint& band : equalizer.GetBands())
    for (int item = 0; item < itemsPerBand; item++)
      slots.push_back({&band, static_cast<Item>(item), rows[item].field ? &(band.*rows[item].field) : nullptr});
  count = static_cast<int>(slots.size());
}

void BandParameters::SetValue(int index, double value, bool quiet) {
  const Slot& slot = slots[index];
  value = std::clamp(value, 0.0, 1.0);
  if (slot.field)
    *slot.field = FromPosition(rows[slot.item], value);
  else if (slot.item == Enable)
    slot.band->Enabled = value >= 0.5;
  else
    slot.band->Type = TypeFromPosition(equalizer.types, value);
  if (!quiet) TellOfChange();
}

void BandParameters::Drive(int index, double value) {
  const Slot& slot = slots[index];
  if (!slot.field) return AutomationAdapter::Drive(index, value);
  const double next = FromPosition(rows[slot.item], value);
  if (next == *slot.field) return;
  *slot.field = next;
  TellOfChange();
}

void BandParameters::TellOfChange() {
  equalizer.RequestUpdate();
  if (owner) owner->NeedUpdateEditor(*this);
}

double BandParameters::GetValue(int index) const {
  const Slot& slot = slots[index];
  if (slot.field) return ToPosition(rows[slot.item], *slot.field);
  if (slot.item == Enable) return slot.band->Enabled ? 1 : 0;
  return static_cast<double>(slot.band->Type) / (equalizer.types.Count() - 1);
}

bool BandParameters::IsInterpolated(int index) const {
  return rows[ItemOf(index)].interpolated;
}

void BandParameters::SetRamp(int index, double value) {
  slots[index].ramp = FromPosition(rows[ItemOf(index)], value);
  slots[index].isRamping = true;
}

void BandParameters::ClearRamp(int index) {
  slots[index].isRamping = false;
}

ZString BandParameters::GetName(int index) const {
  ZString number = ZString::FromInteger(BandOf(index) + 1);
  return "Equalizer band " + number + " - " + itemNames[ItemOf(index)] + number;
}

ZString BandParameters::GetValueName(int index) const {
  Item item = ItemOf(index);
  double value = GetValue(index);
  return (item == Attack || item == Release) && value == 0 ? ZString(automaticTime) : GetValueNameFrom01(index, value);
}

ZString BandParameters::GetValueNameFrom01(int index, double value) const {
  Item item = ItemOf(index);
  value = std::clamp(value, 0.0, 1.0);
  double field = FromPosition(rows[item], value);
  switch (item) {
    case Enable:
      return value >= 0.5 ? "On" : "Off";
    case Frequency:
      return FormatLogFrequency(field);
    case Gain:
    case Dynamics:
      return Format("{+0.2} dB", field);
    case Q:
      return ZString::FromDouble(QFromWidth(field), 6);
    case Type:
      return equalizer.types.GetText(TypeFromPosition(equalizer.types, value));
    case Harmonics:
      return FormatPercents(field);
    case HarmonicsSemitones:
      return Format("{0.02}", field);
    case Attack:
    case Release:
      return FormatTimeMS(field);
    default:
      return FormatVolume(field * field);
  }
}

double BandParameters::ParseValueName(int index, const ZString& text) const {
  Item item = ItemOf(index);
  auto position = [&](std::optional<double> value) {
    return ToPosition(rows[item], value.value_or(rows[item].minimum));
  };
  switch (item) {
    case Enable:
      return EqualNoCase(text, "On") || StringToDouble(text) >= 0.5 ? 1 : 0;
    case Frequency:
      return position(ReadLogFrequency(text));
    case Q:
      return WidthFromQ(StringToDouble(text));
    case Type: {
      int type = equalizer.types.FindText(text);
      return type < 0 ? 0 : static_cast<double>(type) / (equalizer.types.Count() - 1);
    }
    case Harmonics:
      return position(ReadPercents(text));
    case Attack:
    case Release:
      return EqualNoCase(text, automaticTime) ? 0 : position(ReadTimeMS(text));
    case Threshold:
      return std::sqrt(std::clamp(ReadVolume(text).value_or(0), 0.0, 1.0));
    default:
      return position(StringToDouble(text));
  }
}

void BandParameters::UpdateEditor() {
  if (equalizer.view) equalizer.view->BandsChanged();
}

void BandParameters::RememberAsSent() {
  for (int i = 0; i < count; i++) slots[i].lastSent = GetValue(i);
}

void BandParameters::SendBandAutomation(int band, int first, int last) {
  if (!owner) return;
  for (int item = first; item <= std::min(last, itemsPerBand - 1); item++) {
    int index = band * itemsPerBand + item;
    double value = GetValue(index);
    if (value == slots[index].lastSent) continue;
    slots[index].lastSent = value;
    SendAutomationValue(index, value);
  }
}
