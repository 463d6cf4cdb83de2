/*
 * Turns a list of automation adapters, each with several parameters, into one flat range of
 * parameter identifiers, and keeps host and plug-in agreed on the values. Adapters are sorted and
 * numbered first; after that, calls with an identifier go through FindParameter to the adapter
 * that holds the value. hostValues records what the host takes each visible parameter for, so that
 * changes are told only when they are news and repeated values from the host do no harm. The
 * tables are rebuilt under the plug-in's locks, since the audio thread reads them too.
 */
#include "plugin/base/audio_plugin.h"

#include "core/base/random.h"
#include "core/base/string_compare.h"
#include "core/threads/assert_held.h"
#include "core/values/store_fields.h"
#include "plugin/base/audio_plugin_processing.h"

ZAudioPlugin::ZAudioPlugin() {
  for (auto& channel : surroundChannels) channel = true;
}

ZAudioPlugin::~ZAudioPlugin() = default;

// Builds the names bus by bus, main bus first. Three stereo buses give "In L", "In R", "Sidechain
// L 1", "Sidechain R 1", "Sidechain L 2", "Sidechain R 2"; in surround, channel 0 of the first
// side-chain is "Sidechain 1 0".
void ZAudioPlugin::CreatePinNames(int inputBuses, bool surround) {
  // Taken before the clamp: with 0 buses the plug-in counts as a generator but still gets the pins
  // of one bus.
  hasInput = inputBuses > 0;
  inputBuses = std::clamp(inputBuses, 1, SlotCount / BusStride);
  inputBusCount = inputBuses;
  channelsPerBus = surround ? BusStride : 2;
  seam.SetChannels(channelsPerBus);
  inputPinNames.Clear();
  outputPinNames.Clear();
  for (int channel = 0; channel < channelsPerBus; channel++) {
    const ZString place = surround ? ZString::FromInteger(channel) : ZString(channel == 0 ? "L" : "R");
    inputPinNames.Add(ZString("In ") + place);
    outputPinNames.Add(ZString("Out ") + place);
  }
  for (int bus = 1; bus < inputBuses; bus++)
    for (int channel = 0; channel < channelsPerBus; channel++) {
      ZString pin = "Sidechain ";
      // A lone side-chain needs no number, so with two buses its pins are just "Sidechain L" and
      // "Sidechain R".
      const ZString number = inputBuses > 2 ? ZString::FromInteger(bus) : ZString();
      if (!surround) pin += channel == 0 ? "L" : "R";
      if (!number.IsEmpty()) pin += surround ? number + " " : ZString(" ") + number;
      if (surround) pin += ZString::FromInteger(channel);
      inputPinNames.Add(pin);
    }
}

// Adapters

AutomationAdapter& ZAudioPlugin::AddAutomationAdapter(std::unique_ptr<AutomationAdapter> adapter) {
  // The vector holds pointers, so the reference stays valid when later additions make it grow.
  AutomationAdapter& result = *ownedAdapters.emplace_back(std::move(adapter));
  AddAutomationAdapter(result);
  return result;
}

void ZAudioPlugin::AddAutomationAdapter(AutomationAdapter& adapter) {
  adapter.owner = this;
  // The adapter has no identifiers yet; its parameters can be found only after the next numbering.
  adapters.push_back(&adapter);
}

std::unique_ptr<AutomationAdapter> ZAudioPlugin::RemoveAutomationAdapter(int index) {
  if (index < 0 || index >= static_cast<int>(adapters.size())) ThrowIndexOutOfRange();
  AutomationAdapter* const removed = adapters[index];
  {
    // Held across both the erasure and the numbering, so that no holder of either lock meets a
    // parameter table that still points to the removed adapter. UpdateAutomationAdapters takes the
    // same locks again, which must therefore be re-entrant.
    ZSynchronizerGuard holdProcessing(processingLock);
    ZSynchronizerGuard holdChannels(channelCountLock);
    adapters.erase(adapters.begin() + index);
    UpdateAutomationAdapters();
  }
  removed->owner = nullptr;
  const auto owned = std::ranges::find(ownedAdapters, removed, &std::unique_ptr<AutomationAdapter>::get);
  // Not among the owned ones: it belongs to someone else, and there is nothing to hand over.
  if (owned == ownedAdapters.end()) return nullptr;
  std::unique_ptr<AutomationAdapter> result = std::move(*owned);
  ownedAdapters.erase(owned);
  return result;
}

void ZAudioPlugin::UpdateAutomationAdapters() {
  ZSynchronizerGuard holdProcessing(processingLock);
  parameters.clear();
  temporaryParameters.clear();
  ramps.clear();
  rampWatches.clear();
  // Permanent parameters come first, and their number fixes where the temporary identifiers begin.
  NumberParameters(false);
  hostValues.resize(parameters.size());
  UpdateTemporaryAutomationAdapters();
}

void ZAudioPlugin::UpdateTemporaryAutomationAdapters() {
  ZSynchronizerGuard holdProcessing(processingLock);
  ZSynchronizerGuard holdChannels(channelCountLock);
  temporaryParameters.clear();
  // Reads through the adapter pointers, so the temporary adapters must still exist here. Their
  // ramps lie behind the permanent ones, so the ramp numbers stored in permanent parameters stay
  // right.
  std::erase_if(ramps, [](const Ramp& ramp) { return ramp.adapter->temporary; });
  rampWatches.resize(ramps.size());  // temporary adapters come last
  NumberParameters(true);
  // Comes after the numbering, so that look-ups by text lead to the new identifiers.
  names = ZParameterNames::Get(*this);
}

void ZAudioPlugin::NumberParameters(bool temporary) {
  // False sorts before true, so permanent adapters precede temporary ones whatever their keys are.
  std::ranges::stable_sort(adapters, {}, [](auto* adapter) { return std::pair(adapter->temporary, adapter->sortKey); });
  for (AutomationAdapter* adapter : adapters) {
    if (adapter->temporary != temporary) continue;
    // The count grows with each parameter appended below. Permanent adapters with 3 and 2
    // parameters begin at 0 and 3, and the first temporary one at 5.
    adapter->firstIdentifier = GetIdentifierCount();
    for (int i = 0; i < adapter->count; i++) {
      // A ramped parameter notes the number of the ramp that is about to be appended. Ramps and
      // watches are pushed in pairs, so one number serves both.
      const bool ramped = adapter->IsInterpolated(i);
      (temporary ? temporaryParameters : parameters)
          .push_back({adapter, i, ramped ? static_cast<int>(ramps.size()) : -1});
      if (!ramped) continue;
      ramps.push_back({adapter, i, adapter->GetValue(i)});
      const ZRelaxed<double>* const storage = adapter->GetStorage(i);
      rampWatches.push_back({storage ? storage : &RampWatch::Nowhere});
    }
  }
}

void ZAudioPlugin::DestroyTemporaryAutomationAdapters() {
  const auto isTemporary = [](const auto& adapter) { return adapter->temporary; };
  {
    ZSynchronizerGuard holdProcessing(processingLock);
    ZSynchronizerGuard holdChannels(channelCountLock);
    RestoreModulatedParameters();  // the user's values of these go with them
    std::erase_if(adapters, isTemporary);
    UpdateTemporaryAutomationAdapters();
  }
  // Only now may the adapters be deleted: the update above has still read them through the ramps.
  // No lock is held, so their destruction keeps no block waiting.
  std::erase_if(ownedAdapters, isTemporary);
}

// Treats the two tables as one range. With 5 permanent and 2 temporary parameters, identifier 6 is
// temporaryParameters[1], and 7 gives null.
const ZAudioPlugin::Parameter* ZAudioPlugin::FindParameter(int identifier) const {
  if (identifier < 0) return nullptr;
  if (identifier < GetParameterCount()) return &parameters[identifier];
  return identifier < GetIdentifierCount() ? &temporaryParameters[identifier - GetParameterCount()] : nullptr;
}

AutomationAdapter* ZAudioPlugin::FindAutomationAdapter(int identifier, int* index) const {
  const Parameter* parameter = FindParameter(identifier);
  // Without a match, the caller's index stays untouched.
  if (parameter && index) *index = parameter->index;
  return parameter ? parameter->adapter : nullptr;
}

void ZAudioPlugin::NeedUpdateEditor(AutomationAdapter& adapter) {
  // The adapter's own flag goes first: whoever sees the common flag then also finds the adapter
  // that it stands for.
  adapter.needsEditorUpdate.store(true, std::memory_order_release);
  editorsNeedUpdate.store(true, std::memory_order_release);
}

void ZAudioPlugin::UpdateEditors() {
  // Cleared before the scan, not after it: a mark set meanwhile raises the flag again, and the
  // next call finds it.
  if (!editorsNeedUpdate.exchange(false, std::memory_order_acq_rel)) return;
  for (AutomationAdapter* adapter : adapters)
    if (adapter->needsEditorUpdate.exchange(false, std::memory_order_acq_rel)) adapter->UpdateEditor();
}

void ZAudioPlugin::ConnectEvents() {
  for (AutomationAdapter* adapter : adapters) adapter->ConnectEvents();
}

// Parameters

void ZAudioPlugin::SetParameter(int identifier, double value, bool quiet) {
  const Parameter* parameter = FindParameter(identifier);
  // NaN has to be refused here, because std::clamp would let it through.
  if (!parameter || !std::isfinite(value)) return;
  value = std::clamp(value, 0.0, 1.0);
  parameter->adapter->SetValue(parameter->index, value, quiet);
  // If a modulator moves the parameter, this is the value to which it will return.
  SetUnmodulatedValue(identifier, value);
}

void ZAudioPlugin::SetParameterIfChanged(int identifier, double value, bool quiet) {
  // Compares with the present value, which may be a modulator's and not the user's.
  if (std::abs(value - GetParameter(identifier)) > AutomationAdapter::SmallestChange)
    SetParameter(identifier, value, quiet);
}

void ZAudioPlugin::DriveParameter(int identifier, double value) {
  AssertHeld(channelCountLock);
  const Parameter* parameter = FindParameter(identifier);
  if (!parameter || !std::isfinite(value)) return;
  value = std::clamp(value, 0.0, 1.0);
  // Unlike SetParameter, this leaves the user's value alone, so the parameter can return to it
  // when the modulation ends.
  EndRamp(*parameter, value);
  parameter->adapter->Drive(parameter->index, value);
}

double ZAudioPlugin::GetParameter(int identifier) const {
  const Parameter* parameter = FindParameter(identifier);
  return parameter ? parameter->adapter->GetValue(parameter->index) : 0;
}

ZString ZAudioPlugin::GetParameterName(int identifier) const {
  const Parameter* parameter = FindParameter(identifier);
  return parameter ? parameter->adapter->GetName(parameter->index) : ZString();
}

ZString ZAudioPlugin::GetParameterID(int identifier) const {
  const Parameter* parameter = FindParameter(identifier);
  if (!parameter) return {};
  const AutomationAdapter& adapter = *parameter->adapter;
  return JoinWithDash(JoinWithDash(adapter.groupText, adapter.GetID(parameter->index)),
                      adapter.GetName(parameter->index));
}

ZString ZAudioPlugin::GetParameterValueName(int identifier) const {
  const Parameter* parameter = FindParameter(identifier);
  return parameter ? parameter->adapter->GetValueName(parameter->index) : ZString();
}

ZString ZAudioPlugin::GetParameterValueNameFrom01(int identifier, double value) const {
  const Parameter* parameter = FindParameter(identifier);
  if (!parameter || !std::isfinite(value)) return {};
  return parameter->adapter->GetValueNameFrom01(parameter->index, std::clamp(value, 0.0, 1.0));
}

double ZAudioPlugin::ParseParameterValueName(int identifier, const ZString& text) const {
  const Parameter* parameter = FindParameter(identifier);
  return parameter ? parameter->adapter->ParseValueName(parameter->index, text) : 0;
}

ZString ZAudioPlugin::GetParameterUnitsName(int identifier) const {
  const Parameter* parameter = FindParameter(identifier);
  return parameter ? parameter->adapter->GetUnitsName(parameter->index) : ZString();
}

ZParameterType ZAudioPlugin::GetParameterType(int identifier) const {
  const Parameter* parameter = FindParameter(identifier);
  return parameter ? parameter->adapter->GetType(parameter->index) : ZParameterType::Continuous;
}

double ZAudioPlugin::GetParameterDefaultValue(int identifier) const {
  const Parameter* parameter = FindParameter(identifier);
  return parameter ? parameter->adapter->GetDefaultValue(parameter->index) : 0.5;
}

bool ZAudioPlugin::IsParameterRandomizable(int identifier) const {
  const AutomationAdapter* adapter = FindAutomationAdapter(identifier);
  return adapter && adapter->IsRandomizable();
}

int ZAudioPlugin::PickRandomParameterID(const ZStringList& excludedWords) const {
  std::vector<int> candidates;
  for (int identifier = 0; identifier < GetIdentifierCount(); identifier++) {
    if (!IsParameterRandomizable(identifier)) continue;
    // The search covers group and identifier text as well as the name, and it respects case.
    const std::u16string text = GetParameterID(identifier).ToWide();
    const bool excluded = std::any_of(excludedWords.begin(), excludedWords.end(), [&](const ZString& word) {
      // An empty word is found in every text and would exclude all parameters.
      return !word.IsEmpty() && text.find(word.ToWide()) != text.npos;
    });
    if (!excluded && AcceptRandomParameter(identifier)) candidates.push_back(identifier);
  }
  if (candidates.empty()) return -1;
  // With 3 candidates, a random word of 7 picks number 1.
  return candidates[NextRandomWord() % candidates.size()];
}

// Towards the host

void ZAudioPlugin::SendAutomation(int identifier, double value) {
  if (identifier < 0 || identifier >= GetParameterCount()) return;
  // Noted before the call, so that a host which answers at once with the same value brings no
  // news.
  hostValues[identifier] = value;
  if (host) host->SendAutomation(identifier, value);
}

void ZAudioPlugin::SendAutomationIfChanged(int identifier, double value) {
  const bool isVisible = identifier < GetParameterCount();  // temporary parameters are not
  // Temporary parameters have no entry in hostValues. They go on to the virtual SendAutomation,
  // where an override can still hear of them.
  if (!isVisible || std::abs(value - GetHostValue(identifier)) > AutomationAdapter::SmallestChange)
    SendAutomation(identifier, value);
}

void ZAudioPlugin::SendParameterToHost(int identifier) {
  // The qualified name skips overrides, which would tell the modulators.
  ZAudioPlugin::SendAutomation(identifier, GetParameter(identifier));
}

// The identifier must be one that hosts see, since hostValues is read without a check.
void ZAudioPlugin::SendModulationToHost(int identifier) {
  const double value = GetParameter(identifier);
  if (std::abs(value - GetHostValue(identifier)) <= AutomationAdapter::SmallestChange) return;
  hostValues[identifier] = value;
  if (host) host->SendModulation(identifier, value);
}

void ZAudioPlugin::SetParameterFromHost(int identifier, double value) {
  if (identifier < 0 || identifier >= GetParameterCount() || !std::isfinite(value)) return;
  value = std::clamp(value, 0.0, 1.0);
  const auto differs = [=](double other) { return std::abs(value - other) > SmallestNews; };
  ZSynchronizerGuard hold(channelCountLock);  // no modulator moves it meanwhile
  if (!keptHostValues.empty()) {
    double& kept = keptHostValues[identifier];
    // If the host was last told 0.3 while the user's value is 0.7, its 0.3 after loading is only
    // noted, and the parameter stays at 0.7. An entry of -1 matches nothing in 0..1.
    if (!differs(kept)) {
      hostValues[identifier] = kept;
      return;
    }
    // Another value is a real change, and from now on the old one would be too.
    kept = -1;
  }
  // Hosts repeat what they know: all values after a state, that of a lane with each block.
  const bool isNew = differs(GetHostValue(identifier));
  // A trigger that has fallen back to 0 would otherwise fire again whenever the host repeats its
  // 1.
  if (!isNew && IsTrigger(identifier)) return;
  if (isNew) SetUnmodulatedValue(identifier, value);
  // Also for a repeated value: something else may have moved the parameter away from it.
  if (differs(GetParameter(identifier)))
    parameters[identifier].adapter->SetValue(parameters[identifier].index, value, false);
  EndRamp(parameters[identifier], value);
  hostValues[identifier] = GetParameter(identifier);  // a switch or a choice has taken the nearest value that it has
}

void ZAudioPlugin::RememberHostValues() {
  std::ranges::copy(GetUnmodulatedValues(), hostValues.begin());
}

void ZAudioPlugin::StoreHostValues(const ZStoreRecord& record) {
  std::vector<double> kept(GetParameterCount(), -1);
  if (record.saving) {
    const std::vector<double> values = GetUnmodulatedValues();
    ZSynchronizerGuard hold(channelCountLock);
    // Entries from an earlier load that still wait are saved again as they are; the loop fills
    // only the others.
    std::ranges::copy(keptHostValues, kept.begin());
    // With a host value of 0.3 and a user's value of 0.7, 0.3 is kept. Where both agree within
    // SmallestNews, the entry stays -1.
    for (int i = 0; i < GetParameterCount(); i++)
      if (kept[i] < 0 && IsNewToHost(i, values[i])) kept[i] = GetHostValue(i);
  }
  for (int i = 0; i < GetParameterCount(); i++)
    StoreField(record, ZString("HostValue") + ZString::FromInteger(i), kept[i], -1, 0, 1);
  if (record.saving) return;
  RememberHostValues();
  ZSynchronizerGuard hold(channelCountLock);
  // The audio thread may wait for this lock, so it covers only a swap. The old vector is freed
  // after the guard has let go, as `kept` was declared before it.
  keptHostValues.swap(kept);
}

void ZAudioPlugin::SendChangedParametersToHost(const std::function<bool(int)>& isWanted) {
  // Must be copied before the values. If the host sets a parameter between the two copies, its
  // entry no longer equals `known`, and the check below skips it; in the other order, the outdated
  // value would be sent over the host's.
  const std::vector<double> known(hostValues.begin(), hostValues.end());
  const std::vector<double> values = GetUnmodulatedValues();
  for (int identifier = 0; identifier < GetParameterCount(); identifier++) {
    if (std::abs(values[identifier] - known[identifier]) <= AutomationAdapter::SmallestChange) continue;
    // Asked only about parameters that have changed; an empty function accepts them all.
    if (isWanted && !isWanted(identifier)) continue;
    // What the host has set meanwhile is newer than the copies.
    if (GetHostValue(identifier) == known[identifier]) ZAudioPlugin::SendAutomation(identifier, values[identifier]);
  }
}

void ZAudioPlugin::GenerateMIDIEvent(int frame, const ZMIDIMessage& message) {
  if (host) host->GenerateMIDIEvent(frame, message);
}

// The argument only selects the overload. The names must stay in the order of the enumerators.
const ZEnumNames& NamesOf(ZChannelMode) {
  static constexpr const char* names[] = {"Left + Right",       "Left",    "Right", "Mono", "Stereo", "Mono + Stereo",
                                          "Left + Right (neg)", "Surround"};
  return EnumTable<names>;
}
