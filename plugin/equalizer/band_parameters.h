#pragma once

#include <vector>

#include "core/base/relaxed.h"
#include "plugin/base/automation_adapter.h"
#include "plugin/equalizer/band_fields.h"
#include "plugin/parameters/edited_field.h"

class ZEqualizerBase;

/// The bands' settings as host parameters, band by band.
class BandParameters final : public AutomationAdapter {
 public:
  /// The parameters of one band are its first fields, in the order of BandField.
  static constexpr int ItemCount = static_cast<int>(BandField::DynamicsThreshold) + 1;

  explicit BandParameters(ZEqualizerBase& equalizer);

  void SetValue(int index, double value, bool quiet) override;
  double GetValue(int index) const override;
  void Drive(int index, double value) override;
  ZString GetName(int index) const override;
  ZString GetValueName(int index) const override;
  ZString GetValueNameFrom01(int index, double value) const override;
  double ParseValueName(int index, const ZString& text) const override;
  bool IsInterpolated(int index) const override;
  void SetRamp(int index, double value) override;
  void ClearRamp(int index) override;
  const ZRelaxed<double>* GetStorage(int index) const override { return slots[index].field; }

  /// The values of one band's parameters, as hosts have them.
  using Values = std::array<double, ItemCount>;
  Values GetValues(const BandPoint& band) const;
  /// What a control of the field is bound to: the host and the modulators hear of an edit as it is written. Null for a
  /// field that is no parameter.
  ZEditedField* GetEditedField(int band, BandField field);
  /// Tells the host of a field that the user has edited, if it is a parameter and the host knows another value.
  void SendIfChanged(int band, BandField field, const Values& edited);
  /// All fields of these bands; `first` is the number of the first one.
  void SendIfChanged(std::span<const BandPoint> edited, int first = 0);
  /// Gives parameters that a modulator moves the values to which they return. `bands` are copies of all bands.
  void UndoModulation(std::span<BandPoint> bands) const;

  /// True while a long block moves parameters in ramps.
  bool IsRamping() const { return rampCount > 0; }
  /// The value as of now, while such a ramp runs.
  double GetField(int band, BandField field) const {
    const Slot& slot = slots[band * itemsPerBand + static_cast<int>(field)];
    return slot.isRamping ? slot.ramp : *slot.field;
  }

 private:
  /// One parameter. Modulators come here thousands of times a second: nothing is left to be looked up.
  struct Slot {
    BandPoint* band;
    const BandFieldInfo* info;
    ZRelaxed<double>* field;  // in the band; null for switch and type
    ZRelaxed<double> ramp;    // in the field's unit
    ZRelaxed<bool> isRamping;
  };

  int BandOf(int index) const { return index / itemsPerBand; }

  ZEqualizerBase& equalizer;
  const int itemsPerBand;
  ZRelaxed<int> rampCount;
  std::vector<Slot> slots;                 // by index
  std::vector<ZEditedField> editedFields;  // the same
};
