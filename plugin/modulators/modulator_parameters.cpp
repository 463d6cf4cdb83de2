#include "plugin/automation/model_families.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/effect/parameter_adapters.h"
#include "plugin/modulators/modulator.h"

/// Hosts number the parameters by these keys, equal ones in this order.
void ZLFO::CreateModulatorParameters(const std::function<void()>& onChange) {
  const ZString group = ZString("LFO ") + ZString::FromInteger(index + 1);
  // For all that editors show, which is all but the host's copies of ranges and the output.
  const auto add = [&](ZParameterRecord& record, int sortKey) -> ParameterBaseCustom& {
    ParameterBaseCustom& adapter = CreateCustomParameter(plugin, record, group, sortKey);
    adapter.onChange.AddHandler(this, [onChange](ZOnNotifyParams&) { onChange(); });
    return adapter;
  };

  add(Enabled, 0).changeCallbacks.push_back([this](ParameterBaseCustom&) { OnEnabledChanged(); });
  add(GetFirst().Value, 0);
  add(GetFirst().MaxValue, 3);
  add(GetFirst().Range, 0);
  for (RangeRecords& copies : hostCopies)
    for (ZParameterRecord& record : copies) CreateCustomParameter(plugin, record, group, 71);
  add(Frequency, 0);
  for (ZParameterRecord* record : {&SyncLength, &SyncType, &SyncPhase}) add(*record, 75);
  AddModelParameters(plugin, {group, "Shape", 5}, ZSignalModel{&Signal, &signalEditor, ZSignalModel::Extent::Shape});
  add(SideChain, 61);
  automatedValueAdapter = &CreateCustomParameter(plugin, AutomatedValue, group, 76);

  add(Follower.LFOModulation, 10);
  add(Follower.Attack, 5);
  add(Follower.Release, 5);
  add(Follower.Hold, 62);
  add(Follower.RMSLength, 62);
  add(Follower.Phase, 5);
  add(Follower.IntervalSize, 5);
  add(Follower.Threshold, 5);
  add(Follower.LevelMin, 9);
  add(Follower.LevelMax, 9);
  add(Follower.BandPassMin, 6);
  add(Follower.BandPassMax, 6);
  add(Follower.BandPassQ, 6);

  add(Envelope.LFOModulation, 10);
  for (ZParameterRecord* record :
       {&Envelope.ThresholdOn, &Envelope.ThresholdOff, &Envelope.RMSLength, &Envelope.Phase, &Envelope.IntervalSize})
    add(*record, 5);
  AddModelParameters(plugin, {group, "Envelope", 5}, ZADSRModel{&MIDIEnvelope, &envelopeEditor});

  for (ZParameterRecord* record :
       {&Random.LFOModulation, &Random.Speed, &Random.Smoothness, &Random.Phase, &Random.IntervalSize})
    add(*record, 10);

  for (ZParameterRecord* record : {&Pitch.LFOModulation, &Pitch.ShiftOctaves, &Pitch.ShiftSemitones, &Pitch.ShiftCents,
                                   &Pitch.MinFrequency, &Pitch.MaxFrequency})
    add(*record, 50);
  for (ZParameterRecord* record : {&Pitch.MinRecognized, &Pitch.MaxRecognized}) add(*record, 54);
  add(Pitch.Stabilization, 55);
  add(Pitch.Speed, 74);
  for (ZParameterRecord* record : {&Pitch.Threshold, &Pitch.Accuracy}) add(*record, 51);
  for (ZParameterRecord* record : {&Pitch.AutoTuneSpeed, &Pitch.AutoTuneDepth}) add(*record, 50);
}
