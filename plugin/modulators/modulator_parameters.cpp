#include "plugin/automation/model_families.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/effect/parameter_adapters.h"
#include "plugin/modulators/modulator_settings.h"

/// Hosts number the parameters by these keys, equal ones in this order.
void ZLFO::CreateModulatorParameters(const std::function<void()>& onChange) {
  // For all that editors show, which is all but the host's copies of ranges and the output.
  const auto add = [&](ZParameterRecord& record, int sortKey) -> ParameterBaseCustom& {
    ParameterBaseCustom& adapter = CreateCustomParameter(plugin, record, hostGroup, sortKey);
    adapter.onChange.AddHandler(this, [onChange](ZOnNotifyParams&) { onChange(); });
    return adapter;
  };

  add(Enabled, 0).changeCallbacks.push_back([this](ParameterBaseCustom& enabled) {
    ZSynchronizerGuard hold(plugin.channelCountLock);
    const bool leavesValues = isSwitchedOn && !Enabled.IsOn() && !RestoreWhenDisabled;
    Switch(Enabled.IsOn(), !leavesValues);
    // They are the user's from then on, unless another modulator has done it, perhaps many times a second.
    if (leavesValues && !enabled.FindUnmodulatedValue(0)) hasLeftValues = true;
  });
  add(GetFirst().Value, 0);
  add(GetFirst().MaxValue, 3);
  add(GetFirst().Range, 0);
  for (RangeRecords& copies : hostCopies)
    for (ZParameterRecord& record : copies) CreateCustomParameter(plugin, record, hostGroup, 71);
  for (ZParameterRecord* record : {&SyncLength, &SyncType, &SyncPhase}) add(*record, 75);
  automatedValueAdapter = &CreateCustomParameter(plugin, AutomatedValue, hostGroup, 76);

  AddModelParameters(plugin, {hostGroup, "Shape", 5},
                     ZSignalModel{&Signal, &signalEditor, ZSignalModel::Extent::Shape});
  for (const ZModulatorSetting& setting : GetSettings()) add(setting.record, setting.sortKey);
  AddModelParameters(plugin, {hostGroup, "Envelope", 5}, ZADSRModel{&MIDIEnvelope, &envelopeEditor});
}
