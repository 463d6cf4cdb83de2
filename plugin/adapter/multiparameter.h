#pragma once

#include "plugin/adapter/parameter_container.h"

/// One value that moves a set of the plug-in's parameters, as if the host had moved each of them. A plug-in has four;
/// hosts know them as "MultiParameter 1" to "MultiParameter 4".
///
/// Locks: texts, list and switch state under plugin.channelCountLock; the rest is read and written on any thread.
class ZMultiParameter final : public ZParameterToEditContainer {
 public:
  ZMultiParameter(ZAudioPlugin& plugin, int index);

  ZString Name, Group, Info;    // shown in the editor; a named one also stands in the list of presets
  ZParameterRecord Enabled;     // kept for the editor
  ZParameterRecord Value;       // its default is the default value that users choose
  ZParameterRecord SwitchTime;  // s
  ZRelaxed<ZMultiParameterMode> Mode{ZMultiParameterMode::Normal};
  ZRelaxed<ZMultiParameterValueMode> ValueMode{ZMultiParameterValueMode::Percents};
  ZRelaxed<int> BankCount{4};  // 2 to 32

  bool IsSwitch() const { return Mode == ZMultiParameterMode::Switch || Mode == ZMultiParameterMode::Trigger; }
  /// Of the button: what a Switch shows. A Trigger is never on.
  bool IsSwitchedOn() const;

  /// Back to a new one's state.
  void Reset();
  /// Moves all parameters to where the value puts them; `notify` tells the host of the value. Nothing while learning,
  /// or when a parameter that it moves leads back to it.
  void ApplyValue(bool notify);

  /// A press of the button: starts the way to the other end, or turns round on it.
  void StartSwitch();
  /// Once a block, with the lock held: starts the way when the host has set the value to the other side. True while it
  /// moves.
  bool CheckSwitch();
  /// Moves on by `frames`. Audio thread, with the lock held.
  void AdvanceSwitch(int frames, double sampleRate);

  // Texts of the value. Any thread.

  ZString GetValueText() const;
  /// Changes the value to what was typed, and applies it. Texts that it cannot reach change nothing.
  void SetValueFromText(const ZString& text);
  ZString FormatValue(const ZParameterRecord& record, double value) const override;
  double ReadValue(const ZParameterRecord& record, const ZString& text) const override;

  /// One item with all settings. Loading throws when banks can't be read; the old settings then stay.
  void StoreSettings(const ZStoreRecord& record);

  // Banks. Not on the audio thread.

  void SetBank(int bank, std::span<const double> values);  // one for each entry
  void SortBanks(int entry, bool descending);
  void ReverseBanks();
  void MoveBank(int from, int to);

  /// Adds the parameters that hosts see, once. `onChange` is posted when an editor should show them anew.
  void CreateHostParameters(std::function<void()> onChange);

 private:
  /// What the first entry gets when the value is `value`.
  double MapFirstTargetValue(double value) const;
  std::optional<double> InvertFirstTargetMapping(double target) const;
  double GetBankValue(const ZValueRangeParameters& entry, double value) const;

  ParameterBaseCustom* valueAdapter = nullptr;  // owned by the plug-in
  bool applying = false;                        // under the lock, as all below
  bool switching = false;
  double position = 0;   // 0 to 1
  double direction = 1;  // or -1
};
