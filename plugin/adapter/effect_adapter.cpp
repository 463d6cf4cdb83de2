/*
 * Wraps an effect as an audio plug-in and surrounds it with modulators, multiparameters, MIDI
 * controllers and preset steps that can all move its parameters. Initialize creates the effect,
 * then the parameters, then the hook and the worker's requests; Finish takes the connections down
 * again. The audio thread leaves slow work such as loading a preset to the worker. Where several
 * locks are needed, they are taken in the order stateLock, processingLock, channelCountLock, as
 * RebuildParameters shows.
 */
#include "plugin/adapter/effect_adapter.h"

#include "core/base/exception.h"
#include "core/values/relative_edit.h"
#include "core/values/unit_text.h"
#include "core/xml/xml_item.h"
#include "plugin/base/configuration.h"
#include "plugin/effect/effect.h"
#include "plugin/effect/parameter_adapters.h"

ZAudioEffectPluginToAudioPluginAdapter::ZAudioEffectPluginToAudioPluginAdapter()
    : Modulators{{{*this, 0}, {*this, 1}, {*this, 2}, {*this, 3}}},
      MultiParameters{{{*this, 0}, {*this, 1}, {*this, 2}, {*this, 3}}},
      MIDIControllers(*this),
      SignalPresets{{ZPresetManagerBase(&Modulators[0].Signal.CurrentPresetIndex),
                     ZPresetManagerBase(&Modulators[1].Signal.CurrentPresetIndex),
                     ZPresetManagerBase(&Modulators[2].Signal.CurrentPresetIndex),
                     ZPresetManagerBase(&Modulators[3].Signal.CurrentPresetIndex)}},
      presetTriggerPrevious(MakeNumberParameter("Preset trigger - previous", "", "", 0, 1, 0, "", &PercentsUnit)),
      presetTriggerNext(MakeNumberParameter("Preset trigger - next", "", "", 0, 1, 0, "", &PercentsUnit)) {
  acceptsMIDIInput = true;
  CreatePinNames(1, false);  // until the effect tells how many it has
}

ZAudioEffectPluginToAudioPluginAdapter::~ZAudioEffectPluginToAudioPluginAdapter() {
  Finish();
}

void ZAudioEffectPluginToAudioPluginAdapter::Finish() {
  // The worker ends first, as its jobs use the modulators, the effect and the host connection that
  // are dealt with below.
  worker.Finish();
  // There is no effect host if Initialize was never called or failed early. Clearing the hook
  // keeps late calls of the effect from reaching this object.
  if (effectHost) effectHost->hook = nullptr;
  for (ZLFO& modulator : Modulators) modulator.DetachEvents();
  for (ZMultiParameter& multiParameter : MultiParameters) multiParameter.DetachEvents();
  DetachEvents();
}

bool ZAudioEffectPluginToAudioPluginAdapter::Initialize(const ZString& productName, const ZString& maker,
                                                        ZEffectInterface effectInterface) {
  // A ZException from any step becomes false. What was set up until then stays, and Finish copes
  // with it in the destructor.
  try {
    effectHost = std::make_unique<ZAudioEffectPluginHost>(productName, effectInterface);
    effect = &effectHost->GetPlugin();
    name = productName;
    makerName = maker;
    CreatePinNames(effect->GetInformation().inputBuses, ZConfiguration(GetModule()).GetSurround());
    CreateParameters();
    // Set after CreateParameters, so that calls the effect makes while its parameters are being
    // created don't lead to a rebuild.
    effectHost->hook = [this](ZEffectHostOpcode opcode) { OnEffectCall(opcode); };
    RememberNewSettings();
    effect->SetWorker(worker);
    effect->runUnmodulated = [this](const std::function<void()>& access) { RunUnmodulated(access); };
    SetupPresets();
    LoadDefaultSettings();
    ReadActivePresets();
    presetStepRequest = worker.AddRequest([this] {
      int step, loads;
      {
        ZSynchronizerGuard hold(stateLock);  // a load that is under way ends the step
        // Taking the step also clears it, so it is carried out once. The load count is read under
        // the same lock, so it belongs to the moment when the step was taken.
        step = pendingPresetStep.exchange(0);
        loads = loadCount;
      }
      if (step != 0 && LoadAdjacentPreset(step, loads)) TellHostOfChanges(true);
    });
    renderRequest = worker.AddRequest([this] {
      for (ZLFO& modulator : Modulators) modulator.DoWork();
    });
    hostUpdateRequest = worker.AddRequest([this] {
      SendChangedParametersToHost();
      // The flag is cleared even when there is no host to tell, because the exchange is evaluated
      // first.
      if (hasNewState.exchange(false) && GetHost()) GetHost()->SendStateChange();
    });
    return true;
  } catch (const ZException&) {
    return false;
  }
}

/// Hosts number the parameters in this order, as far as their sort keys are equal.
void ZAudioEffectPluginToAudioPluginAdapter::CreateParameters() {
  for (ZLFO& modulator : Modulators) notes.Attach(modulator);
  Attach(notes);
  if (ZMIDIProcessorBase* processor = effect->GetInformation().midiProcessor) Attach(*processor);
  Attach(MIDIControllers);
  // Called on the audio thread, where SwitchPreset merely leaves a request.
  MIDIControllers.onPresetStep = [this](int step) { SwitchPreset(step); };

  CreateParameterAutomationAdapters(*this, *effect);
  // Wraps a change so that it reaches the editor if one is open at that time, and is dropped
  // otherwise.
  const auto notify = [this](auto change) {
    return [this, change] {
      if (ZAdapterView* editor = view.Get()) change(*editor);
    };
  };
  for (ZLFO& modulator : Modulators)
    modulator.CreateModulatorParameters(notify([](ZAdapterView& editor) { editor.ModulatorsChanged(); }));
  // The index is copied into the handler, which is called long after this loop has ended.
  for (ZMultiParameter& multiParameter : MultiParameters)
    multiParameter.CreateHostParameters(
        notify([index = multiParameter.index](ZAdapterView& editor) { editor.MultiParameterChanged(index); }));
  MIDIControllers.CreateControllerParameters(*this, notify([](ZAdapterView& editor) { editor.ControllersChanged(); }));
  for (ZParameterRecord* trigger : {&presetTriggerPrevious, &presetTriggerNext}) {
    trigger->randomizable = false;  // chance must not replace the user's settings by a preset
    CreateCustomParameter(*this, *trigger, ZString(), 73);
  }
  UpdateAutomationAdapters();
}

void ZAudioEffectPluginToAudioPluginAdapter::OnEffectCall(ZEffectHostOpcode opcode) {
  // The block limit concerns every effect; what follows matters just to those whose parameters can
  // change while they run.
  if (opcode == ZEffectHostOpcode::MaximumBlockChanged) UpdateMaxBufferSize();
  if (!effect->GetInformation().hasExtraParameters) return;
  // The adapters go before the extra parameters they belong to, and under stateLock, so that no
  // state is saved or loaded halfway.
  if (opcode == ZEffectHostOpcode::ExtraParametersEnding) {
    ZSynchronizerGuard hold(stateLock);
    DestroyTemporaryAutomationAdapters();
  }
  if (opcode == ZEffectHostOpcode::ExtraParametersChanged) RebuildParameters();
  if (opcode == ZEffectHostOpcode::ExtraEditorsChanged) ConnectEvents();
}

void ZAudioEffectPluginToAudioPluginAdapter::RebuildParameters() {
  {
    // No block drives a parameter by its old number.
    ZSynchronizerGuard hold(stateLock);
    ZSynchronizerGuard holdProcessing(processingLock);
    DestroyTemporaryAutomationAdapters();
    CreateTemporaryAutomationAdapters(*this, *effect);
    ZSynchronizerGuard holdChannels(channelCountLock);
    UpdateTemporaryAutomationAdapters();
    // Targets are looked up by name after the adapters have their new numbers; any earlier, they
    // would get the old ones.
    for (ZLFO& modulator : Modulators) modulator.ResolveTargets();
    for (ZMultiParameter& multiParameter : MultiParameters) multiParameter.ResolveTargets();
    MIDIControllers.ResolveTargets();
  }
  // Runs after the locks have been released at the end of the block, as does the message to the
  // editor.
  ConnectEvents();
  view.Post([](ZAdapterView& editor) { editor.SettingsLoaded(); });
}

void ZAudioEffectPluginToAudioPluginAdapter::UpdateMaxBufferSize() {
  // At least 1, even if the effect reports 0 or less.
  effectBlockLimit = std::max(effect->GetInformation().maximumBlock, 1);
}

void ZAudioEffectPluginToAudioPluginAdapter::SwitchPreset(int step) {
  // Stored before the request, so the worker finds it. A newer step replaces one still waiting:
  // two quick steps forward may move by a single preset.
  pendingPresetStep = step;
  worker.Request(presetStepRequest);
}

void ZAudioEffectPluginToAudioPluginAdapter::MoveMultiParameter(int from, int to) {
  const int last = static_cast<int>(MultiParameters.size()) - 1;
  from = std::clamp(from, 0, last);
  to = std::clamp(to, 0, last);
  ZSynchronizerGuard hold(stateLock);  // a state that is saved meanwhile has each of them once
  std::array<ZXMLItem, ZMultiParameter::Count> items;
  // All are saved before any is loaded, since loading overwrites slots that are still needed as
  // sources.
  for (size_t i = 0; i < items.size(); i++) RunUnmodulated([&] { MultiParameters[i].SaveTo(items[i]); });
  const int step = from < to ? 1 : -1;
  // Each slot between the two takes its neighbour's settings. Moving 0 to 2 turns A B C D into B C
  // A D; moving 3 to 1 gives A D B C. With equal positions the loop doesn't run, and the slot gets
  // its own settings back.
  for (int i = from; i != to; i += step) LoadMultiParameter(MultiParameters[i], items[i + step]);
  LoadMultiParameter(MultiParameters[to], items[from]);
}

// The result points into the effect's own records, and is null before Initialize or when no record
// is marked as output gain.
ZParameterRecord* ZAudioEffectPluginToAudioPluginAdapter::FindOutputGain() const {
  if (!effect) return nullptr;
  const std::span<ZParameterRecord> records = effect->GetParameters();
  const auto gain = std::ranges::find_if(records, &ZParameterRecord::isOutputGain);
  return gain == records.end() ? nullptr : &*gain;
}

bool ZAudioEffectPluginToAudioPluginAdapter::ApplyGainCompensation(double factor) {
  ZParameterRecord* const gain = FindOutputGain();
  if (!gain) return false;
  // Written this way round to catch NaN along with zero and negative factors, whose logarithm
  // would be of no use. The result is still true, because false means that there is no output
  // gain.
  if (!(factor > 0)) return true;
  const auto index = static_cast<int>(gain - effect->GetParameters().data());
  {
    const ZRelativeEdit edit;
    auto level = GetEditedStorage<double>(*this, *gain);
    // The factor becomes decibels: 2 adds about 6.02, 0.5 takes off as much. The sum is held to
    // the record's range, so the gain may move by less than asked.
    level.Set(gain->HoldToRange(level.Get() + 20 * std::log10(factor)));
  }
  effect->SetParameter(index);
  effect->RequestUpdate();
  if (AutomationAdapter* parameter = FindParameterAdapter(*this, *gain)) NeedUpdateEditor(*parameter);
  return true;
}

void ZAudioEffectPluginToAudioPluginAdapter::SendAutomation(int identifier, double value) {
  if (isInTrial) return;
  ZAudioPlugin::SendAutomation(identifier, value);
  SetUnmodulatedValue(identifier, value);
  // Stays null for an identifier whose adapter is not a ParameterMainBase; isOf then is false
  // throughout, and everyone may learn the change.
  const auto* const parameter = dynamic_cast<const ParameterMainBase*>(FindAutomationAdapter(identifier));
  const auto isOf = [&](const ZParameterRecord& record) { return parameter && &parameter->GetRecord() == &record; };
  // A modulator doesn't learn its own switch, nor a multiparameter its own value, or it could end
  // up as its own target. The others may still learn them.
  for (ZLFO& modulator : Modulators)
    if (!isOf(modulator.Enabled)) modulator.LearnParameterChange(identifier, value);
  for (ZMultiParameter& multiParameter : MultiParameters)
    if (!isOf(multiParameter.Value)) multiParameter.LearnParameterChange(identifier, value);
}

void ZAudioEffectPluginToAudioPluginAdapter::SwitchModulators(bool on) {
  ZSynchronizerGuard hold(channelCountLock);
  // Leaves early when nothing changes, so that repeated calls don't make the modulators begin
  // anew.
  if (ModulatorsEnabled == on) return;
  ModulatorsEnabled = on;
  FollowModulation();
  for (ZLFO& modulator : Modulators) modulator.BeginSound();
}

bool ZAudioEffectPluginToAudioPluginAdapter::IsModulated(int identifier) const {
  return std::ranges::any_of(
      Modulators, [=](const ZLFO& modulator) { return modulator.IsSwitchedOn() && modulator.HasTarget(identifier); });
}

bool ZAudioEffectPluginToAudioPluginAdapter::IsTrigger(int identifier) const {
  return std::ranges::any_of(MultiParameters, [=](const ZMultiParameter& multiParameter) {
    return multiParameter.Mode == ZMultiParameterMode::Trigger && multiParameter.GetIdentifier() == identifier;
  });
}

// In a line, a switch would cross its middle too early.
bool ZAudioEffectPluginToAudioPluginAdapter::LeadsOthers(int identifier) const {
  // Compares with the identifier of the multiparameter itself, not with those of its targets, as
  // IsTrigger does.
  return std::ranges::any_of(MultiParameters, [=](const ZMultiParameter& multiParameter) {
    return !multiParameter.IsSwitch() && multiParameter.GetIdentifier() == identifier;
  });
}

void ZAudioEffectPluginToAudioPluginAdapter::SwitchBypass(bool on) {
  SetBypass(on);
  if (GetHost()) GetHost()->SendBypassAutomation(on);
}

void ZAudioEffectPluginToAudioPluginAdapter::Panic() {
  // Taken before PrepareProcessing, which may change it; the comparison below needs the old value.
  const int knownLatency = GetLatencySamples();
  ResetInterpolation();
  {
    // Held while the sound is dropped and processing set up again, so that no block runs between
    // the two. The host is told after its release.
    ZSynchronizerGuard holdProcessing(processingLock);
    ForgetSound();
    PrepareProcessing();
  }
  if (GetLatencySamples() != knownLatency)
    TellHostOfLatency();
  else if (GetHost())
    GetHost()->ReportLatency(knownLatency);
}

void ZAudioEffectPluginToAudioPluginAdapter::ProcessUpdate() {
  // There is no effect until Initialize has created it, yet the plug-in's own update has to run in
  // any case.
  if (effect) effect->ProcessUpdate();
  ZAudioPlugin::ProcessUpdate();
}
