/*
 * Builds the value objects behind the editor's controls from the table of band fields.
 * MakeBandValue picks the class by field: a number for the harmonics count, a list for other
 * fields that are not continuous, and a number or Q value for the rest, wrapped in a scale if the
 * field is curved. StorageOf decides where edits go, through the host parameter if there is one
 * and straight into the band if not.
 */
#include "plugin/equalizer/band_value.h"

#include "core/base/rounding.h"
#include "core/values/unit_text.h"
#include "core/values/value_list.h"
#include "core/values/value_scale.h"
#include "plugin/equalizer/band_parameters.h"
#include "plugin/equalizer/equalizer_base.h"
#include "plugin/equalizer/value_q.h"

namespace {

/// A choice whose entries are the texts of a field's whole numbers: type, slope, mode, shape, switches.
class ZValueBandChoice final : public ZValueList {
 public:
  // The base gets an empty list of names, because the overrides below take count and texts from
  // the field. `info` is kept by reference and must outlive the value.
  ZValueBandChoice(const BandFieldInfo& info, ZValueStorage<int> storage) : ZValueList(0, ZEnumNames({})), info(info) {
    Bind(storage);
  }

  // Steps count from 0 to the maximum, so a maximum of 1 makes two.
  int GetStepCount() const override { return static_cast<int>(info.maximum) + 1; }
  ZString GetStepText(int step) const override {
    return step >= 0 && step < GetStepCount() ? info.unit->format(step) : ZString();
  }

 protected:
  // Numbers beyond the range give the nearest step, while unreadable text gives -1.
  int Find(const ZString& name) const override {
    const std::optional<double> value = info.unit->read(name);
    return value ? RoundHalfUp(std::clamp(*value, info.minimum, info.maximum)) : -1;
  }

 private:
  const BandFieldInfo& info;
};

// A parameter's edited field comes first, since writing to the band itself would bypass the host.
// The visit finds the member's type at run time, and the storage then presents it as T.
template <class T>
ZValueStorage<T> StorageOf(ZEqualizerBase& equalizer, int index, BandField field) {
  if (ZEditedField* const parameter = equalizer.GetParameters().GetEditedField(index, field)) return parameter;
  BandPoint& band = equalizer.GetBands()[index];
  return std::visit([&](auto member) { return ZValueStorage<T>(&(band.*member)); },
                    equalizer.GetFieldInfo(field).member);
}

// The default may be read from the band through Get, which works because the constructor has
// already bound the storage.
std::unique_ptr<ZValue> MakeChoice(const BandFieldInfo& info, ZValueStorage<int> storage) {
  auto value = std::make_unique<ZValueBandChoice>(info, storage);
  // A reset gives the gentlest slope, and the name that the band had when the control was made.
  value->defaultValue = info.field == BandField::Order ? 0
                        : info.names                   ? value->Get()
                                                       : static_cast<int>(info.defaultValue);
  return value;
}

std::unique_ptr<ZValue> MakeHarmonicsCount(const BandFieldInfo& info, ZValueStorage<int> storage) {
  // Files may hold 0; a control starts at 1.
  auto value = std::make_unique<ZValueNumber<int>>(info.defaultValue, 1, static_cast<int>(info.maximum), info.unit);
  value->Bind(storage);
  return value;
}

}  // namespace

std::unique_ptr<ZValue> MakeBandValue(ZEqualizerBase& equalizer, int index, BandField field) {
  const BandFieldInfo& info = equalizer.GetFieldInfo(field);
  // Asked before the choices, as this whole number gets a number control with a lowest value of
  // its own.
  if (field == BandField::HarmonicsMaxCount) return MakeHarmonicsCount(info, StorageOf<int>(equalizer, index, field));
  if (!info.IsContinuous()) return MakeChoice(info, StorageOf<int>(equalizer, index, field));

  // The table has one default for all bands, but each band rests at its own frequency.
  const double defaultValue = field == BandField::Frequency ? equalizer.GetDefaultFrequency(index) : info.defaultValue;
  std::unique_ptr<ZValueNumber<double>> value;
  if (field == BandField::Q)
    value = std::make_unique<ZValueQ>(defaultValue, equalizer.types, &equalizer.GetBands()[index]);
  else
    value = std::make_unique<ZValueNumber<double>>(defaultValue, info.minimum, info.maximum, info.unit);
  value->neutral = defaultValue;
  value->Bind(StorageOf<double>(equalizer, index, field));
  if (field == BandField::DynamicsThreshold) {
    // On a range of 0 to 1 this is one part in 2500.
    value->increment = 0.0004f;
    value->maximumIncrement = 0.1f;
  }
  if (info.curve == ZValueCurve::Linear) return value;
  // The increments have to be set before the scale takes the value over, as the pointer is empty
  // after the move.
  value->increment = 0.001f;  // seconds: only times are curved
  value->maximumIncrement = 0.01f;
  return std::make_unique<ZValueScale>(std::move(value), info.curve);
}

ZValueStorage<bool> GetBandSwitch(ZEqualizerBase& equalizer, int index, BandField field) {
  return StorageOf<bool>(equalizer, index, field);
}
