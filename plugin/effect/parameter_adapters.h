#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "core/values/value_storage.h"
#include "plugin/base/automation_adapter.h"
#include "plugin/parameters/edited_field.h"
#include "plugin/parameters/parameter_record.h"

class ZPlugin;

/// Exposes one parameter record, which belongs to somebody else and outlives the adapter.
class ParameterMainBase : public AutomationAdapter {
 public:
  ParameterMainBase(ZParameterRecord& record, ZString groupName = ZString());

  /// What a control of the record is bound to: the host and the modulators hear of an edit as it is written. Not for
  /// the switch of a group, which has its value elsewhere.
  ZEditedField EditedField;

  ZParameterRecord& GetRecord() const { return record; }
  /// What the record returns to after a modulation; nothing while no modulator moves it.
  std::optional<double> FindUnmodulatedRecordValue() const;

  void SetValue(int index, double value, bool quiet) override;
  double GetValue(int index) const override { return record.ToNormalized(record.Get()); }
  ZString GetName(int index) const override { return record.name; }
  /// Identifier text, title and group name, joined by dashes.
  ZString GetID(int index) const override;
  ZString GetValueName(int index) const override { return record.GetText(record.Get()); }
  ZString GetValueNameFrom01(int index, double value) const override;
  double ParseValueName(int index, const ZString& text) const override;
  ZParameterType GetType(int index) const override;
  double GetDefaultValue(int index) const override;
  bool IsInterpolated(int index) const override;
  void SetRamp(int index, double value) override;
  void ClearRamp(int index) override { record.ramping = false; }
  const ZRelaxed<double>* GetStorage(int index) const override { return record.groupSwitch ? nullptr : &record.value; }
  bool IsRandomizable() const override { return record.randomizable; }

 protected:
  /// After the record has its new value. On the thread that set it, also the audio thread.
  virtual void OnValueSet(bool quiet) = 0;

  ZParameterRecord& record;

 private:
  ZString groupName;
};

/// Exposes a record of the effect.
class ParameterBase final : public ParameterMainBase {
 public:
  ParameterBase(ZPlugin& effect, ZParameterRecord& record, int recordIndex, ZString groupName);

  void Randomize(double amount) override { record.Randomize(amount); }
  void UpdateEditor() override;

 private:
  void OnValueSet(bool quiet) override;

  ZPlugin& effect;
  const int recordIndex;
};

/// Exposes a record of the plug-in around the effect: of a modulator, a multiparameter or a controller.
class ParameterBaseCustom final : public ParameterMainBase {
 public:
  using ParameterMainBase::ParameterMainBase;

  /// Notifies even when the value is unchanged, so that a multiparameter applies it again.
  void Drive(int index, double value) override { SetValue(index, value, false); }
  void UpdateEditor() override;

  /// Called after each change at once, on the thread that made it, also the audio thread: no allocation there.
  /// Filled while the plug-in is built.
  std::vector<std::function<void(ParameterBaseCustom&)>> changeCallbacks;
  /// Posted when an editor should show the new value.
  ZEvent<ZOnNotifyParams> onChange;
  /// Anything that the record's owner wants to find here. An object that the owner keeps itself goes in with an empty
  /// deleter.
  std::shared_ptr<void> attachment;

 private:
  void OnValueSet(bool quiet) override;
};

/// The host parameter of a record, through which a control reports the user's edits. Null when hosts do not see the
/// record. Searches all adapters: look it up once, when the control is built.
ParameterMainBase* FindParameterAdapter(const ZAudioPlugin& plugin, const ZParameterRecord& record);

/// What a control of the record is bound to: the host and the modulators hear of its edits, if they see the record.
template <class T>
ZValueStorage<T> GetEditedStorage(const ZAudioPlugin& plugin, ZParameterRecord& record) {
  if (ParameterMainBase* const parameter = FindParameterAdapter(plugin, record)) return &parameter->EditedField;
  return &record.value;
}

/// Makes an adapter for each exposed record and special record of the effect, and adds them to the plug-in; hands the
/// plug-in's channel-count lock to the effect. Throws "Invalid plugin parameter type.".
void CreateParameterAutomationAdapters(ZAudioPlugin& plugin, ZPlugin& effect);
/// The same for the effect's extra records, as temporary adapters. Nothing for an effect without such.
void CreateTemporaryAutomationAdapters(ZAudioPlugin& plugin, ZPlugin& effect);

/// Adds an adapter for a record of the plug-in itself. Throws "Invalid plugin parameter type." for one without a value.
ParameterBaseCustom& CreateCustomParameter(ZAudioPlugin& plugin, ZParameterRecord& record, ZString groupText,
                                           int sortKey);
