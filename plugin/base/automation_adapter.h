#pragma once

#include <atomic>
#include <optional>

#include "core/base/relaxed.h"
#include "core/base/string.h"
#include "core/threads/event.h"

class ZAudioPlugin;

enum class ZParameterType { Continuous = 1, Integer = 2, Enumeration = 3, Switch = 4 };

/// Exposes a model's values as plug-in parameters: a parameter record, the bands, a modulator. It covers `count`
/// consecutive identifiers; `index` below is the parameter within the adapter. Values are normalized, 0 to 1. SetValue
/// and GetValue run on any thread, including the audio thread, and must not allocate.
class AutomationAdapter : public ZEventTarget {
 public:
  static constexpr double SmallestChange = 1e-7;

  /// With `quiet`, as in randomization, the value is only stored. Otherwise its owner and the editor are notified.
  virtual void SetValue(int index, double value, bool quiet) = 0;
  virtual double GetValue(int index) const = 0;
  /// SetValue for modulators, which call thousands of times a second: an unchanged value may skip the notifications.
  virtual void Drive(int index, double value);

  virtual ZString GetName(int index) const { return {}; }
  virtual ZString GetTitle(int index) const { return GetName(index); }
  /// What identifies the parameter besides the group and its name, in files and in lists.
  virtual ZString GetID(int index) const { return identifierText; }
  virtual ZString GetValueName(int index) const { return GetValueNameFrom01(index, GetValue(index)); }
  virtual ZString GetValueNameFrom01(int index, double value) const { return {}; }
  /// Reads back whatever GetValueName shows. Changes nothing.
  virtual double ParseValueName(int index, const ZString& text) const;
  virtual ZString GetUnitsName(int index) const { return {}; }
  virtual ZParameterType GetType(int index) const { return ZParameterType::Continuous; }
  virtual double GetDefaultValue(int index) const { return 0.5; }

  /// Smoothing against zipper noise: SetRamp gives the value for the next sub-block, ClearRamp returns to the set
  /// value.
  virtual bool IsInterpolated(int index) const { return false; }
  virtual void SetRamp(int index, double value) {}
  virtual void ClearRamp(int index) {}
  /// The number that alone determines GetValue, or null. Blocks skip a ramped parameter while this number is unchanged.
  virtual const ZRelaxed<double>* GetStorage(int index) const { return nullptr; }

  virtual void ConnectEvents() {}
  /// Refreshes the controls that show the value. On the event thread.
  virtual void UpdateEditor() {}

  virtual bool IsRandomizable() const { return true; }
  virtual void Randomize(double amount);

  // Report edits by the user to the host. They do nothing without an owner. Not on the audio thread.

  void SendAutomation(int index);
  void SendAutomationValue(int index, double value);
  /// Sends a slightly different value first, so that the host records a change even if it already has the value.
  void SendAutomationValueWithChange(int index, double value);
  void SendAllAutomation();

  /// See ZAudioPlugin.
  std::optional<double> FindUnmodulatedValue(int index) const;

  int count = 1;
  int firstIdentifier = 0;  // given by the plug-in's numbering
  int sortKey = 0;
  bool temporary = false;       // hidden from hosts; removed by DestroyTemporaryAutomationAdapters
  bool hasUserDefault = false;  // users set what GetDefaultValue answers
  ZAudioPlugin* owner = nullptr;
  ZString groupText;
  ZString identifierText;

 private:
  friend class ZAudioPlugin;
  std::atomic<bool> needsEditorUpdate{false};
};
