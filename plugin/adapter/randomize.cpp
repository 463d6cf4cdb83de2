#include <cmath>

#include "core/base/exception.h"
#include "core/base/random.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/effect/effect.h"

namespace {

/// Points the modulator at one to three parameters of the sound. The first entry keeps its ranges.
void ChooseRandomTargets(ZLFO& modulator) {
  // Whatever belongs to a modulator, a multiparameter or a controller: it would move what moves it.
  ZStringList excluded;
  for (const char* word : {"LFO", "MultiParameter", "Shape", "Synchronization", ZMIDIControllers::ControllerGroup,
                           ZMIDIControllers::NoteControllerGroup})
    excluded.Add(word);
  while (modulator.RemoveParameter(1)) {
  }
  const auto choose = [&] { return modulator.plugin.PickRandomParameterID(excluded); };
  if (const int first = choose(); first >= 0) modulator.ChooseParameter(0, first);
  modulator.GetFirst().ParameterEnabled = true;

  std::vector<int> chosen{modulator.GetFirst().ParameterID};  // the list itself is read only under the lock
  const int most = static_cast<int>(std::pow(NextRandomWord() & 255, 0.25));
  for (int i = 1; i < most; i++) {
    const int identifier = choose();
    if (identifier < 0 || std::ranges::count(chosen, identifier) > 0) continue;
    modulator.AddParameter(static_cast<int>(chosen.size()) - 1, identifier);
    chosen.push_back(identifier);
  }
}

}  // namespace

void ZAudioEffectPluginToAudioPluginAdapter::GenerateRandomSettings(double amount) {
  {
    ZSynchronizerGuard hold(stateLock);
    EndWork();
    const BlockGap gap(*this);
    ZSynchronizerGuard holdEditor(editorLock);
    RestoreModulatedParameters();
    for (AutomationAdapter* adapter : GetAutomationAdapters()) adapter->Randomize(amount);
    KeepPresentValues();  // when they go off, modulators leave the new values
    ResetInterpolation();
  }
  try {
    if (amount >= 1) GenerateRandomModulatorSettings();
  } catch (const ZException&) {
    // A damaged preset of a modulator: all else is there, and has to count.
  }
  PrepareProcessing();
  LoadingFinished();
}

void ZAudioEffectPluginToAudioPluginAdapter::GenerateRandomSettingsForMultiParameters(double amount) {
  for (ZMultiParameter& multiParameter : MultiParameters) {
    {
      ZSynchronizerGuard hold(channelCountLock);
      if (multiParameter.Name.IsEmpty()) continue;
      multiParameter.Value.Randomize(amount, true);
    }
    multiParameter.ApplyValue(true);
  }
  ResetInterpolation();
  PrepareProcessing();
  LoadingFinished();
}

int ZAudioEffectPluginToAudioPluginAdapter::GenerateRandomSettingsSmart() {
  try {
    const int weight = Presets.ApplyRandomPresetMix();
    if (weight == 0) return 0;
    effect->MixGeneratorPresets();
    effect->MixGroupPresets();
    GenerateRandomModulatorSettings();
    ResetInterpolation();
    PrepareProcessing();
    LoadingFinished();
    return weight;
  } catch (const ZException&) {
    return 0;  // a damaged preset
  }
}

void ZAudioEffectPluginToAudioPluginAdapter::GenerateRandomModulatorSettings() {
  if (NextRandomWord() & 1)
    RandomizeModulators();
  else
    for (ZLFO& modulator : Modulators) modulator.SwitchOff();
}

void ZAudioEffectPluginToAudioPluginAdapter::RandomizeModulators() {
  const int count = static_cast<int>(NextRandomWord() & 3);
  RandomizeModulators([count](const ZLFO& modulator) { return modulator.index < count; });
}

void ZAudioEffectPluginToAudioPluginAdapter::RandomizeEnabledModulators() {
  RandomizeModulators([](const ZLFO& modulator) { return modulator.Enabled.IsOn(); });
}

void ZAudioEffectPluginToAudioPluginAdapter::RandomizeModulators(const std::function<bool(const ZLFO&)>& isWanted) {
  std::vector<ZLFO*> wanted;
  for (ZLFO& modulator : Modulators)
    if (isWanted(modulator)) wanted.push_back(&modulator);
  for (ZLFO& modulator : Modulators) modulator.SwitchOff();
  std::exception_ptr failure;  // a damaged preset must not leave them all off
  try {
    for (ZLFO* modulator : wanted) {
      ChooseRandomTargets(*modulator);
      modulator->Presets.ApplyRandomPresetMix();
    }
  } catch (...) {
    failure = std::current_exception();
  }
  {
    ZSynchronizerGuard hold(channelCountLock);  // and no block moves them in between
    for (ZLFO* modulator : wanted) modulator->SwitchOn();
  }
  ResetInterpolation();
  view.Post([](ZAdapterView& editor) { editor.ModulatorsChanged(); });
  if (failure) std::rethrow_exception(failure);
}

void ZAudioEffectPluginToAudioPluginAdapter::RandomizeBank(int multiParameter, int bank) {
  ZMultiParameter& target = MultiParameters.at(static_cast<size_t>(multiParameter));
  worker.Complete(hostUpdateRequest);  // it would tell of trial settings
  std::vector<double> before;
  for (int i = 0; i < GetParameterCount(); i++) before.push_back(GetParameter(i));
  {
    // One short silence: no block hears the trial settings, and the host is called only afterwards.
    ZSynchronizerGuard hold(stateLock);
    const BlockGap gap(*this);
    isInTrial = true;
    const struct Trial {
      ~Trial() { isInTrial = false; }
      ZRelaxed<bool>& isInTrial;
    } trial{isInTrial};
    FillBankAtRandom(target, bank);
  }
  LoadingFinished();
  target.LoadBank(bank);
  for (int i = 0; i < GetParameterCount(); i++)
    if (std::abs(GetParameter(i) - before[i]) > AutomationAdapter::SmallestChange) SendParameterToHost(i);
}

void ZAudioEffectPluginToAudioPluginAdapter::FillBankAtRandom(ZMultiParameter& target, int bank) {
  ZXMLItem everything("settings"), before("before"), after("after");
  SaveTo(everything);
  MIDIControllers.StoreControllers({true, everything}, true);  // chance moves the unused ones as well
  std::vector<double> values;                                  // and parameters that no settings hold
  for (int i = 0; i < GetIdentifierCount(); i++) values.push_back(GetParameter(i));
  target.SaveTo(before);
  const auto restore = [&](ZXMLItem& own) {
    for (int i = 0; i < GetIdentifierCount(); i++) SetParameterIfChanged(i, values[i], true);
    LoadFrom(everything);
    target.LoadFrom(own);
  };
  try {
    // The fewer presets there are, the more often their mix is not enough.
    const int weight = GenerateRandomSettingsSmart();
    if (weight == 0 || NextRandomWord() % static_cast<uint32_t>(weight) == 0) GenerateRandomSettings(1);
    target.LoadFrom(before);  // it moves the same parameters as before
    target.SaveBank(bank);
    target.SaveTo(after);
  } catch (...) {
    restore(before);
    throw;
  }
  restore(after);
}
