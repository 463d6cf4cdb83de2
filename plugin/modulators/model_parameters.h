#pragma once

#include <functional>
#include <vector>

#include "plugin/automation_adapter.h"
#include "plugin/parameter_record.h"

/// Settings of a model, such as a modulator's shape, as host parameters. They belong to whoever holds the plug-in's
/// channelCountLock.
class ModelParameters final : public AutomationAdapter {
 public:
  /// Range, name and texts: a record for each setting, or one for all of them, whose name then gets their numbers.
  using Forms = std::vector<ZParameterRecord>;

  /// `get` and `set` read and write setting `index` in its own unit. They run under the lock, also on the audio thread.
  ModelParameters(Forms forms, int settings, std::function<double(int index)> get,
                  std::function<void(int index, double value)> set);

  /// Under the lock as well. Without it the settings are not randomized.
  std::function<void(double amount)> randomize;
  /// Shows the model anew. On the event thread.
  std::function<void()> updateEditor;
  /// Listens to the model's editor, if there is one, with the calls below. On the event thread, any number of times.
  std::function<void(ModelParameters&)> connectEvents;

  // What the host is told when an editor raises the event: once, however often it was asked for.

  void SendAllOn(ZEvent<ZOnNotifyParams>& event);
  void SendOn(ZEvent<ZOnNotifyParams>& event, int index);
  /// The setting that the event names. `withChange`: also a host that knows the value sees a change.
  void SendItemOn(ZEvent<ZOnItemParams<int>>& event, bool withChange);

  void SetValue(int index, double value, bool quiet) override;
  double GetValue(int index) const override;
  ZString GetName(int index) const override;
  ZString GetValueName(int index) const override;
  ZString GetValueNameFrom01(int index, double value) const override;
  double ParseValueName(int index, const ZString& text) const override;
  void ConnectEvents() override;
  void UpdateEditor() override;
  void Randomize(double amount) override;

 private:
  double GetSetting(int index) const;
  const ZParameterRecord& GetForm(int index) const { return forms.size() > 1 ? forms[index] : forms[0]; }

  const Forms forms;
  const std::function<double(int)> get;
  const std::function<void(int, double)> set;
};
