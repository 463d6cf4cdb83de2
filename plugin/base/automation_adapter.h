#pragma once

#include <atomic>

#include "core/base/relaxed.h"
#include "core/base/string.h"
#include "core/threads/event.h"

class ZAudioPlugin;

enum class ZParameterType { Continuous = 1, Integer = 2, Enumeration = 3, Switch = 4 };

/// Exposes something with values as parameters of the plug-in: a parameter record, a band, a modulator. It covers
/// `count` neighbouring identifiers; `index` below is the parameter within the adapter.
/// Values are normalized, 0 to 1. SetValue and GetValue run on any thread, also the audio thread: no allocation there.
class AutomationAdapter : public ZEventTarget {
 public:
  static constexpr double SmallestChange = 1e-7;

  /// `quiet` only stores: randomization. Otherwise the owner of the value and the editor are told.
  virtual void SetValue(int index, double value, bool quiet) = 0;
  virtual double GetValue(int index) const = 0;
  /// SetValue for modulators, which come thousands of times a second: a value that has not changed may go untold.
  virtual void Drive(int index, double value);

  virtual ZString GetName(int index) const { return {}; }
  /// What identifies the parameter besides the group and its name, in files and in lists.
  virtual ZString GetID(int index) const { return identifierText; }
  virtual ZString GetValueName(int index) const { return GetValueNameFrom01(index, GetValue(index)); }
  virtual ZString GetValueNameFrom01(int index, double value) const { return {}; }
  /// Reads back whatever GetValueName shows. Changes nothing.
  virtual double ParseValueName(int index, const ZString& text) const;
  virtual ZString GetUnitsName(int index) const { return {}; }
  virtual ZParameterType GetType(int index) const { return ZParameterType::Continuous; }
  virtual double GetDefaultValue(int index) const { return 0.5; }

  /// Ramped across long blocks: SetRamp gives the value of the next frames, ClearRamp ends the ramp on the value.
  virtual bool IsInterpolated(int index) const { return false; }
  virtual void SetRamp(int index, double value) {}
  virtual void ClearRamp(int index) {}
  /// The number that alone determines GetValue, or null. Blocks skip a ramped parameter while this number is unchanged.
  virtual const ZRelaxed<double>* GetStorage(int index) const { return nullptr; }

  virtual void ConnectEvents() {}
  /// The editor should show the value anew. On the event thread.
  virtual void UpdateEditor() {}

  virtual bool IsRandomizable() const { return true; }
  virtual void Randomize(double amount);

  // Told to the host as the user's own changes. Nothing without an owner. Not on the audio thread.

  void SendAutomation(int index);
  void SendAutomationValue(int index, double value);
  /// Sends a value beside it first: the host sees a change even when it knows the value already.
  void SendAutomationValueWithChange(int index, double value);
  void SendAllAutomation();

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
