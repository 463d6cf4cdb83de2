/*
 * Sets a modulator up, resets it to its defaults and switches it on and off. The record Enabled
 * holds what was asked for, while isSwitchedOn holds what has been carried out; Switch brings the
 * two together under the plug-in's channelCountLock. StoreBackups moves the user's values between
 * the plug-in and the targets, and acts only while isSwitchedOn is true.
 */
#include "plugin/modulators/modulator.h"

#include "core/threads/assert_held.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/modulators/modulator_settings.h"
#include "plugin/modulators/modulator_sources.h"

ZLFO::ZLFO(ZAudioPlugin& plugin, int index)
    : ZParameterToEditContainer(plugin, index, "LFO"), sources(std::make_unique<Sources>(plugin.channelCountLock)) {
  InitRecords();
  Signal.Lock = MIDIEnvelope.Lock = &plugin.channelCountLock;

  // Needs InitRecords to have run, since the follower takes its settings from those records.
  sources->follower.Update(Follower);
}

// Defined here because the header only declares Sources, and unique_ptr can delete it only where
// the type is complete.
ZLFO::~ZLFO() = default;

void ZLFO::CreateValues(const ZSignalGenerator& shape) {
  ResetParameters();
  TakeShape(shape);
  ZEqualizerProcessor& sideChainEq = sources->follower.SideChainEq;
  sideChainEq.areas.Reset();
  sideChainEq.autoListenEnabled = false;
  // Declared before the guard and so destroyed after it: the old curves swapped into it below go
  // away once this guard has let go of the lock.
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
  // Follows the resets of the records and of Follower.Mode, so that the follower takes over the
  // defaults and not the previous settings.
  sources->follower.Update(Follower);
  sideChainEq.InitDefaultBandPoints();
  ZXMLItem nothing;
  StoreReset({false, nothing});
  nothing.SetAttribute("CurrentPresetIndex", 0);
  Presets.StoreCurrentPreset({false, nothing});
  CancelLearning();
  // Set directly and not through Switch, so no backups are taken and no parameter is left or
  // restored.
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

void ZLFO::Switch(bool on, bool restores) {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  Enabled.value = on;
  if (isSwitchedOn == on) return;  // hosts repeat themselves
  // Must precede the change of isSwitchedOn, which StoreBackups tests: switching off refreshes the
  // backups of the enabled targets, and switching on passes over them all. StoreBackups takes the
  // same lock again on this thread.
  StoreBackups(true);
  isSwitchedOn = on;
  if (on) BeginSound();
  if (!restores)
    for (const auto& entry : GetParameters()) plugin.LeaveParameter(entry->ParameterID);
  plugin.FollowModulation();
}

void ZLFO::BeginSound() {
  sources->trigger.BeginSound();
  sources->follower.BeginSound();
}

void ZLFO::StoreBackups(bool saving) {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  for (const auto& entry : GetParameters()) {
    if (!isSwitchedOn || !entry->ParameterEnabled) continue;
    if (saving)
      entry->TakeValueBackup(plugin);
    else
      plugin.SetUnmodulatedValue(entry->ParameterID, entry->ValueBackup);
  }
}

// Files call the follower "Envelope", and the envelope "MIDI Envelope".
const ZEnumNames& NamesOf(ZLFOMode) {
  // In the order of the enumerators: ZLFOMode::Follower is 1 and gets "Envelope". A new mode needs
  // its name at the same place.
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
