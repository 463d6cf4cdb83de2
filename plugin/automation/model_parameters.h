#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "core/values/unit_text.h"
#include "plugin/automation/model_families.h"
#include "plugin/base/automation_adapter.h"
#include "plugin/parameters/parameter_record.h"

/// Settings of a model, such as a modulator's shape, as host parameters. They belong to whoever holds the plug-in's
/// channelCountLock.
class ModelParameters : public AutomationAdapter {
 public:
  /// Range, name and texts: a record for each setting, or one for all of them, whose name then gets their numbers.
  using Forms = std::vector<ZParameterRecord>;
  static ZParameterRecord Form(ZString name, double minimum, double maximum, const ZUnit* unit = &PercentsUnit);

  // Both take a setting's index, work in its own unit, and run under the lock, also on the audio thread.

  /// Nothing for a setting that the model lacks at the moment.
  using Getter = std::function<std::optional<double>(int index)>;
  /// False when it doesn't concern the model: then nobody is told.
  using Setter = std::function<bool(int index, double value)>;

  ModelParameters(const ZModelPlace& place, Forms forms, int settings, Getter get, Setter set);

  /// Under the lock as well. Without it the settings are not randomized.
  std::function<void(double amount)> randomize;
  /// Shows the model anew. On the event thread.
  std::function<void()> updateEditor;
  /// Listens to the model's editor, if there is one, with the calls below. On the event thread, any number of times.
  std::function<void(ModelParameters&)> connectEvents;

  // What the host is told when an editor raises the event: once, however often it was asked for. Of several settings,
  // those that the host knows already and those that only a modulator has changed are left out.

  void SendAllOn(ZEvent<ZOnNotifyParams>& event) { SendFirstOn(event, count); }
  void SendFirstOn(ZEvent<ZOnNotifyParams>& event, int settings);
  /// The setting `first + stride * item`, if there is one. `withChange`: also a host that knows the value sees a
  /// change.
  void SendItemOn(ZEvent<ZOnItemParams<int>>& event, int first = 0, int stride = 1, bool withChange = false);

  void SetValue(int index, double value, bool quiet) override;
  void Drive(int index, double value) override;
  double GetValue(int index) const override;
  ZString GetName(int index) const override;
  ZString GetValueName(int index) const override;
  ZString GetValueNameFrom01(int index, double value) const override;
  double ParseValueName(int index, const ZString& text) const override;
  void ConnectEvents() override;
  void UpdateEditor() override;
  void Randomize(double amount) override;

 protected:
  const ZParameterRecord& GetForm(int index) const { return forms.size() > 1 ? forms[index] : forms[0]; }

  const std::function<void()> onChange;

 private:
  std::optional<double> GetSetting(int index) const;
  bool IsAsModulated(int index) const;

  const Forms forms;
  const Getter get;
  const Setter set;
  std::vector<double> driven;  // the value that each setting was last driven to; under channelCountLock
};
