#pragma once

#include <functional>
#include <optional>

#include "core/values/enum_catalogue.h"
#include "plugin/modulators/parameter_container.h"

enum class ZMultiParameterMode { Normal, Switch, Trigger, Banks };
const ZEnumNames& NamesOf(ZMultiParameterMode);

enum class ZMultiParameterValueMode { Percents, ByFirstParameter };
const ZEnumNames& NamesOf(ZMultiParameterValueMode);

/// A macro control: one value that drives a set of the plug-in's parameters, as if the host had set each of them. A
/// plug-in has four; hosts know them as "MultiParameter 1" to "MultiParameter 4".
///
/// Locks: texts, list and switch state under plugin.channelCountLock; the rest is read and written on any thread.
class ZMultiParameter final : public ZParameterToEditContainer {
 public:
  ZMultiParameter(ZAudioPlugin& plugin, int index);

  ZString Name, Group, Info;    // shown in the editor; a named one also stands beside the active presets
  ZParameterRecord Enabled;     // kept for the editor
  ZParameterRecord Value;       // moves the parameters, except in the modes with a switch; users may set its default
  ZParameterRecord SwitchTime;  // s, from one end to the other
  ZRelaxed<ZMultiParameterMode> Mode{ZMultiParameterMode::Normal};
  ZRelaxed<ZMultiParameterValueMode> ValueMode{ZMultiParameterValueMode::Percents};
  static constexpr int FewestBanks = 2, InitialBanks = 4;
  ZRelaxed<int> BankCount{InitialBanks};  // up to ZValueRangeParameters::MaximumBanks

  struct Texts {
    ZString name, group, info;
  };
  /// A copy, made under the lock.
  Texts GetTexts() const;

  /// Resets all settings to their defaults.
  void Reset();
  /// Applies the value to all targets; `notify` reports the value to the host. Moves nothing while learning, or when a
  /// target feeds back into this multiparameter.
  void ApplyValue(bool notify);

  // Switch and Trigger modes: a press starts a glide to the other end, or reverses it. A Trigger returns by itself.

  /// Takes a mode. The modes with a switch begin switched off, and leave the parameters where they are.
  void SetMode(ZMultiParameterMode mode);
  bool IsSwitch() const { return Mode == ZMultiParameterMode::Switch || Mode == ZMultiParameterMode::Trigger; }
  /// What the button shows. A Trigger is never on.
  bool IsSwitchedOn() const;
  /// Answers the new value.
  double StartSwitch();
  /// Before each block, under the lock: starts a glide when the value has changed sides. True while it glides.
  bool CheckSwitch() { return IsSwitch() && FollowSwitch(); }
  /// Audio thread, under the lock.
  void AdvanceSwitch(int frames, double sampleRate);

  /// The value as users read it. Any thread.
  ZString GetValueText() const;
  /// Takes what was typed, and applies it. A text that names no value it can have leaves the value as it is; banks are
  /// applied even then.
  void SetValueFromText(const ZString& text);
  ZString FormatValue(const ZParameterRecord& record, double value) const override;
  double ReadValue(const ZParameterRecord& record, const ZString& text) const override;

  // Banks, 0 to BankCount - 1: each holds a value for every parameter of the list. Not on the audio thread.

  /// Moves the value to the bank, and so the parameters. Answers the new value.
  double LoadBank(int bank);
  /// Keeps the parameters' present values in it.
  void SaveBank(int bank);
  /// The value goes with the bank, and is answered.
  double MoveBank(int from, int to);
  void ReverseBanks();
  /// By the values of one entry.
  void SortBanks(int entry, bool descending);

  /// All settings, into an empty item.
  void SaveTo(ZXMLItem& item);
  /// Loading that throws changes nothing.
  void LoadFrom(ZXMLItem& item);
  /// Loading in two steps. Only the first throws, and it needs no lock; the second swaps the targets in, and leaves the
  /// old ones in `targets` to be freed outside of the lock.
  ParameterList ReadTargets(ZXMLItem& item) const;
  void LoadSettings(ZXMLItem& item, ParameterList& targets);

  /// Takes a value and moves nothing; a switch stands at once where it says. Under the lock.
  void PlaceValue(double value);
  /// Of the parameter that is its value.
  int GetIdentifier() const;

  /// Adds the parameters that hosts see, once. `onChange` is called on the event thread when editors should show them
  /// anew.
  void CreateHostParameters(const std::function<void()>& onChange);

 private:
  bool FollowSwitch();
  void StoreValues(const ZStoreRecord& record);
  void StoreSwitch(const ZStoreRecord& record);
  double GetBankValue(const ZValueRangeParameters& entry, double value) const;
  /// What the first entry gets for a value.
  double MapFirstTargetValue(double value) const;
  std::optional<double> InvertFirstTargetMapping(double target) const;
  std::optional<double> ParseValue(const ZString& text) const;
  /// Calls `change` with the banks in use of each entry, then applies the value.
  void ChangeBanks(const std::function<void(std::span<float>)>& change);

  ParameterBaseCustom* valueAdapter = nullptr;  // owned by the plug-in

  // Under the lock.
  bool applying = false;
  bool switching = false;
  double position = 0;   // 0 to 1
  double direction = 1;  // or -1
};
