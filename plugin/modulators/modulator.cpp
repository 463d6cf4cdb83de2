#include "plugin/modulators/modulator.h"

#include "plugin/audio_plugin.h"
#include "plugin/parameter_adapters.h"

struct ZLFO::Sources {};

ZLFO::ZLFO(ZAudioPlugin& plugin, int index)
    : ZParameterToEditContainer(plugin, index), sources(std::make_unique<Sources>()) {
  InitRecords();
  Signal.Lock = MIDIEnvelope.Lock = &plugin.channelCountLock;

  // Hosts change the envelope on the audio thread. The largest one makes room for all others.
  static_cast<ZADSRSettings&>(MIDIEnvelope) = {
      .Delay = 1, .Hold = 1, .Smoothing = 1, .AttackShape = 0.5, .DecayShape = 0.5, .ReleaseShape = 0.5};
  MIDIEnvelope.UpdateEnvelope();
  static_cast<ZADSRSettings&>(MIDIEnvelope) = {};
  MIDIEnvelope.UpdateEnvelope();
}

ZLFO::~ZLFO() = default;

void ZLFO::CreateValues() {
  ResetParameters();
  Signal.CopyFrom(ZSignalGenerator());
  ZADSR envelope;
  ZSynchronizerGuard hold(plugin.channelCountLock);
  static_cast<ZADSRSettings&>(MIDIEnvelope) = ZADSRSettings();
  MIDIEnvelope.CustomShape = false;
  std::swap(MIDIEnvelope.EnvelopeAttack, envelope.EnvelopeAttack);
  std::swap(MIDIEnvelope.EnvelopeRelease, envelope.EnvelopeRelease);
  MIDIEnvelope.UpdateEnvelope();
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
