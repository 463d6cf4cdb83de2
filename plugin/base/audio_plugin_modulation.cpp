// A parameter that a modulator moves has two values: the present one, which is heard, and the one that the user has
// set, to which it returns. The second is kept beside its adapter. Edits during the modulation change it.

#include "core/threads/assert_held.h"
#include "plugin/base/audio_plugin.h"

std::optional<double> ZAudioPlugin::FindUnmodulatedValue(int identifier) const {
  const Parameter* parameter = FindParameter(identifier);
  const double value = parameter ? parameter->userValue.Get() : Parameter::NotModulated;
  return value >= 0 ? std::optional(value) : std::nullopt;
}

std::vector<double> ZAudioPlugin::GetUnmodulatedValues() const {
  std::vector<double> values(GetParameterCount());
  for (int identifier = 0; identifier < GetParameterCount(); identifier++)
    values[identifier] = GetParameterForHost(identifier);
  return values;
}

double ZAudioPlugin::GetValueBackup(int identifier) const {
  const Parameter* parameter = FindParameter(identifier);
  if (parameter && parameter->userValue != Parameter::NotModulated) return parameter->userValue;
  return ModulatorsEnabled ? GetParameter(identifier) : -1;
}

void ZAudioPlugin::SetUnmodulatedValue(int identifier, double value) {
  ZSynchronizerGuard hold(channelCountLock);
  if (FindUnmodulatedValue(identifier)) FindParameter(identifier)->userValue = value;
}

void ZAudioPlugin::FollowModulation() {
  AssertHeld(channelCountLock);
  // Backwards: what moves other parameters comes last, and has to return before them.
  for (int identifier = GetIdentifierCount() - 1; identifier >= 0; identifier--) {
    ZRelaxed<double>& userValue = FindParameter(identifier)->userValue;
    const bool isModulated = ModulatorsEnabled && IsModulated(identifier);
    if (isModulated == (userValue != Parameter::NotModulated)) continue;
    const double before = userValue;
    userValue = isModulated ? GetParameter(identifier) : Parameter::NotModulated;
    if (before >= 0) DriveParameter(identifier, before);
  }
}

void ZAudioPlugin::LeaveParameter(int identifier) {
  const Parameter* parameter = FindParameter(identifier);
  if (parameter && !IsModulated(identifier)) parameter->userValue = Parameter::NotModulated;
}

void ZAudioPlugin::RestoreModulatedParameters() {
  ZSynchronizerGuard hold(channelCountLock);
  for (int identifier = GetIdentifierCount() - 1; identifier >= 0; identifier--)
    if (const auto value = FindUnmodulatedValue(identifier)) DriveParameter(identifier, *value);
}

void ZAudioPlugin::KeepPresentValues() {
  ZSynchronizerGuard hold(channelCountLock);
  for (int identifier = 0; identifier < GetIdentifierCount(); identifier++)
    FindParameter(identifier)->userValue = Parameter::NotModulated;
  FollowModulation();
}

void ZAudioPlugin::RunUnmodulated(const std::function<void()>& access) {
  ZSynchronizerGuard hold(channelCountLock);
  // If modulators get other targets, the old ones keep the user's values, and the new ones will return to theirs.
  RestoreModulatedParameters();
  access();
  KeepPresentValues();
}
