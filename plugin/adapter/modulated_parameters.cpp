// A parameter that a modulator moves has two values: the present one, which is heard, and the one that the user has
// set, to which it returns. The modulator keeps the second as a backup. Edits during the modulation change the backup.

#include "plugin/adapter/effect_adapter.h"

void ZAudioEffectPluginToAudioPluginAdapter::SwitchModulators(bool on) {
  ZSynchronizerGuard hold(channelCountLock);
  if (ModulatorsEnabled == on) return;
  if (!on) RestoreModulatedParameters();
  ModulatorsEnabled = on;
  BackUpModulatedParameters();
  for (ZLFO& modulator : Modulators) modulator.BeginSound();
}

void ZAudioEffectPluginToAudioPluginAdapter::RunUnmodulated(const std::function<void()>& access) {
  ZSynchronizerGuard hold(channelCountLock);
  // If modulators get other targets, the old ones keep the user's values, and the new ones will return to theirs.
  RestoreModulatedParameters();
  access();
  BackUpModulatedParameters();
}

void ZAudioEffectPluginToAudioPluginAdapter::RestoreModulatedParameters() {
  ZSynchronizerGuard hold(channelCountLock);
  for (ZLFO& modulator : Modulators)
    if (modulator.Enabled.IsOn()) modulator.RestoreParameters();
}

void ZAudioEffectPluginToAudioPluginAdapter::BackUpModulatedParameters() {
  ZSynchronizerGuard hold(channelCountLock);
  for (ZLFO& modulator : Modulators)
    if (modulator.Enabled.IsOn()) modulator.ForgetBackups();
  for (ZLFO& modulator : Modulators)
    if (modulator.Enabled.IsOn()) modulator.BackUpParameters();
}

std::vector<double> ZAudioEffectPluginToAudioPluginAdapter::GetUnmodulatedValues() {
  std::vector<double> values = ZAudioPlugin::GetUnmodulatedValues();
  ZSynchronizerGuard hold(channelCountLock);
  for (const ZLFO& modulator : Modulators) modulator.ReadBackups(values);
  return values;
}

std::optional<double> ZAudioEffectPluginToAudioPluginAdapter::FindUnmodulatedValue(int identifier) {
  // Some hosts read all parameters many times a second, and the audio thread would wait for the lock.
  if (std::ranges::none_of(Modulators, &ZLFO::IsSwitchedOn)) return std::nullopt;
  ZSynchronizerGuard hold(channelCountLock);
  for (const ZLFO& modulator : Modulators)
    if (const auto value = modulator.FindBackup(identifier)) return value;
  return std::nullopt;
}

void ZAudioEffectPluginToAudioPluginAdapter::OnParameterEdited(int identifier, double value) {
  ZSynchronizerGuard hold(channelCountLock);
  for (ZLFO& modulator : Modulators) modulator.KeepEdit(identifier, value);
}
