#include "plugin/modulators/modulator.h"

#include "plugin/audio_plugin.h"
#include "plugin/parameter_adapters.h"

struct ZLFO::Sources {};

ZLFO::ZLFO(ZAudioPlugin& plugin, int index)
    : ZParameterToEditContainer(plugin, index), sources(std::make_unique<Sources>()) {
  InitRecords();
}

ZLFO::~ZLFO() = default;

void ZLFO::CreateValues() {
  ResetParameters();
  ZSynchronizerGuard hold(plugin.channelCountLock);
  for (ZParameterRecord* record : GetRecords()) record->Set(record->defaultValue);
  HiSpeed = RestoreWhenDisabled = AutomationR = AutomationW = false;
  Mode = ZLFOMode::Normal;
  PhaseSyncGroup = 0;
  Follower.Project = Follower.Maximize = Envelope.Project = Random.Project = Pitch.AutoTuneEnable = false;
  Follower.Mode = ZLFOFollowerMode::Logarithmic;
  Envelope.Trigger = ZLFOEnvelopeMode::Audio;
  CancelLearning();
  phase = 0;
}

void ZLFO::SwitchOn() {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  for (const auto& entry : GetParameters()) entry->ValueBackup = plugin.GetParameter(entry->ParameterID);
  Enabled.value = 1;
}

void ZLFO::RestoreParameters() {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  for (const auto& entry : GetParameters())
    if (entry->ParameterEnabled && entry->ValueBackup >= 0)
      plugin.DriveParameter(entry->ParameterID, entry->ValueBackup);
}

void ZLFO::SwitchOff() {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  if (Enabled.IsOn()) RestoreParameters();
  Enabled.value = 0;
}

void ZLFO::PrepareForProcessingOnce() {
  const bool isEnabled = Enabled.IsOn();
  if (wasEnabled && !isEnabled && RestoreWhenDisabled) RestoreParameters();
  wasEnabled = isEnabled;
}

void ZLFO::TriggerReset() {
  if (Enabled.IsOn()) phase = ZMIDIResetProcessor::Phase;
}

void ZLFO::ProcessNote(const ZNoteRecord& note) {
  ZMIDIResetProcessor::ProcessNote(note);
}
