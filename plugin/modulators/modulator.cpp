#include "plugin/modulators/modulator.h"

#include "core/threads/assert_held.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/modulators/modulator_settings.h"
#include "plugin/modulators/modulator_sources.h"

ZLFO::ZLFO(ZAudioPlugin& plugin, int index, const Group& group, const ZRelaxed<bool>& masterSwitch)
    : ZParameterToEditContainer(plugin, index, "LFO"),
      sources(std::make_unique<Sources>(plugin.channelCountLock)),
      group(group),
      masterSwitch(masterSwitch) {
  InitRecords();
  Signal.Lock = MIDIEnvelope.Lock = &plugin.channelCountLock;

  sources->follower.Update(Follower);
}

ZLFO::~ZLFO() = default;

void ZLFO::CreateValues(const ZSignalGenerator& shape) {
  ResetParameters();
  TakeShape(shape);
  ZEqualizerProcessor& sideChainEq = sources->follower.SideChainEq;
  sideChainEq.areas.Reset();
  sideChainEq.autoListenEnabled = false;
  ZADSR envelope;
  ZSynchronizerGuard hold(plugin.channelCountLock);
  static_cast<ZADSRSettings&>(MIDIEnvelope) = ZADSRSettings();
  MIDIEnvelope.CustomShape = false;
  std::swap(MIDIEnvelope.EnvelopeAttack, envelope.EnvelopeAttack);
  std::swap(MIDIEnvelope.EnvelopeRelease, envelope.EnvelopeRelease);
  MIDIEnvelope.UpdateEnvelope();
  for (const ZModulatorSetting& setting : GetSettings()) setting.record.Set(setting.record.defaultValue);
  for (ZParameterRecord* record : {&Enabled, &AutomatedValue, &SyncSwitch, &SyncLength, &SyncType, &SyncPhase})
    record->Set(record->defaultValue);
  for (const ZModulatorSwitch& setting : GetSwitches()) setting.value = false;
  Mode = ZLFOMode::Normal;
  PhaseSyncGroup = 0;
  Follower.Mode = ZLFOFollowerMode::Logarithmic;
  Envelope.Trigger = ZLFOEnvelopeMode::Audio;
  sources->follower.ResetSettings();
  sources->follower.BeginSound();
  sources->follower.Update(Follower);
  sideChainEq.InitDefaultBandPoints();
  ZXMLItem nothing;
  StoreReset({false, nothing});
  nothing.SetAttribute("CurrentPresetIndex", 0);
  Presets.StoreCurrentPreset({false, nothing});
  CancelLearning();
  isSwitchedOn = false;
  phase = 0;
}

ZModulatorFollower& ZLFO::GetFollower() {
  return sources->follower;
}

void ZLFO::UpdateFollowerSettings() {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  sources->follower.Update(Follower);
}

void ZLFO::OnEnabledChanged() {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  if (isSwitchedOn == Enabled.IsOn()) return;  // hosts repeat themselves
  isSwitchedOn = !isSwitchedOn;
  if (isSwitchedOn) {
    BackUpParameters();
    BeginSound();
  } else if (RestoreWhenDisabled) {
    RestoreParameters();
  }
}

void ZLFO::BeginSound() {
  sources->trigger.BeginSound();
  sources->follower.BeginSound();
}

void ZLFO::BackUpParameters() {
  AssertHeld(plugin.channelCountLock);
  ForgetBackups();
  for (const auto& entry : GetParameters()) BackUpValue(*entry);
}

void ZLFO::ForgetBackups() {
  AssertHeld(plugin.channelCountLock);
  for (const auto& entry : GetParameters()) entry->ValueBackup = -1;
}

void ZLFO::BackUpValue(ZValueRangeParameters& entry) {
  AssertHeld(plugin.channelCountLock);
  entry.ValueBackup = -1;
  if (!masterSwitch || !entry.ParameterEnabled) return;
  double value = plugin.GetParameter(entry.ParameterID);
  // Where another target moves the parameter already, that one knows its unmodulated value.
  for (const ZLFO& modulator : group) value = modulator.FindBackup(entry.ParameterID).value_or(value);
  entry.ValueBackup = value;
}

void ZLFO::KeepEdit(int identifier, double value) {
  AssertHeld(plugin.channelCountLock);
  if (!isSwitchedOn) return;
  for (const auto& entry : GetParameters())
    if (entry->ParameterEnabled && entry->ParameterID == identifier && entry->ValueBackup >= 0)
      entry->ValueBackup = value;
}

void ZLFO::ReadBackups(std::span<double> values) const {
  AssertHeld(plugin.channelCountLock);
  if (!isSwitchedOn) return;
  for (const auto& entry : GetParameters())
    if (entry->ParameterEnabled && entry->ValueBackup >= 0 && entry->ParameterID < std::ssize(values))
      values[entry->ParameterID] = entry->ValueBackup;
}

std::optional<double> ZLFO::FindBackup(int identifier) const {
  AssertHeld(plugin.channelCountLock);
  if (!isSwitchedOn) return std::nullopt;
  for (const auto& entry : GetParameters())
    if (entry->ParameterEnabled && entry->ParameterID == identifier && entry->ValueBackup >= 0)
      return entry->ValueBackup;
  return std::nullopt;
}

void ZLFO::Restore(const ZValueRangeParameters& entry) {
  AssertHeld(plugin.channelCountLock);
  if (entry.ParameterEnabled && entry.ValueBackup >= 0) plugin.DriveParameter(entry.ParameterID, entry.ValueBackup);
}

void ZLFO::RestoreParameters() {
  AssertHeld(plugin.channelCountLock);
  for (const auto& entry : GetParameters()) Restore(*entry);
}

void ZLFO::OnParameterLeft(const ZValueRangeParameters& entry) {
  AssertHeld(plugin.channelCountLock);
  if (isSwitchedOn) Restore(entry);  // while it is off, the values are the user's
}

void ZLFO::SwitchOn() {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  Enabled.value = 1;
  OnEnabledChanged();
}

void ZLFO::SwitchOff() {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  if (Enabled.IsOn()) RestoreParameters();
  Enabled.value = isSwitchedOn = false;
}

// Files call the follower "Envelope", and the envelope "MIDI Envelope".
const ZEnumNames& NamesOf(ZLFOMode) {
  static constexpr const char* names[] = {"Normal", "Envelope", "MIDI Envelope", "Random", "Pitch"};
  return EnumTable<names>;
}

const ZEnumNames& NamesOf(ZLFOFollowerMode) {
  static constexpr const char* names[] = {"Linear", "Squared", "Logarithmic", "Direct"};
  return EnumTable<names>;
}

const ZEnumNames& NamesOf(ZLFOEnvelopeMode) {
  static constexpr const char* names[] = {"MIDI", "Audio"};
  return EnumTable<names>;
}
