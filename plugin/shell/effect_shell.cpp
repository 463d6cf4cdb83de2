/*
 * Keeps eight sets of settings for one plug-in and switches between them. A wish is stored in
 * `requestedSlot` and starts a job on the worker, OnChangePreset, which puts the present settings
 * into the slot that is left and loads those of the next. Until then the entry of the active slot
 * is stale, so StoreState leaves it out. Initialize has to run first, as it registers that job.
 */
#include "plugin/shell/effect_shell.h"

#include "core/base/exception.h"
#include "core/io/clipboard.h"
#include "core/values/store_fields.h"
#include "plugin/base/configuration.h"
#include "plugin/shell/server_address.h"

namespace {

constexpr const char* ClipboardType = "ZAudioPluginSettings";

// Counts from 0: slot "A" is kept as "Preset0", slot "H" as "Preset7".
ZString SlotName(int slot) {
  return ZString("Preset") + ZString::FromInteger(slot);
}

}  // namespace

ZTarnwellAudioEffectPlugin::ZTarnwellAudioEffectPlugin() {
  automationCompatibilityMode = ZConfiguration(GetModule()).global.GetBool("AutomationCompatibilityMode", true);
}

ZTarnwellAudioEffectPlugin::~ZTarnwellAudioEffectPlugin() {
  // Called here and not left to the base class: by the time its destructor runs, the slots are
  // gone.
  Finish();
}

bool ZTarnwellAudioEffectPlugin::Initialize(const ZString& productName, const ZString& maker,
                                            ZEffectInterface effectInterface) {
  if (!ZAudioEffectPluginToAudioPluginAdapter::Initialize(productName, maker, effectInterface)) return false;
  requestedSlot = activeSlot = 0;
  ZXMLItem settings("Preset");
  SaveTo(settings);
  settings.RemoveAttribute("ChannelMode");  // a slot that was never used changes none
  // Unused slots hold the settings of the start, so switching to one loads these.
  for (ZXMLItem& slot : slots) slot.CopyFrom(settings);
  // One setting for all instances: whichever of them changes it, the others follow.
  Presets.OnlineExchangeUrl = [this] {
    const ZConfiguration configuration(GetModule());
    const bool isOn = configuration.plugins.GetBool("OnlinePresetExchange", false);
    return isOn ? GetExchangePage(configuration) : ZString();
  };
  slotRequest = GetWorker().AddRequest([this] { OnChangePreset(); });
  return true;
}

// State

void ZTarnwellAudioEffectPlugin::StoreState(const ZStoreRecord& record) {
  ZXMLItem& item = record.item;
  // A copy, because a loaded factor is not set directly but handed to WishUpsamplingFactor.
  ZRelaxed<int> factor = GetUpsamplingFactor();
  StoreKept(record, "upsampling", factor, 1, 4);
  if (!record.saving) {
    WishUpsamplingFactor(factor);
    highQualityUpsampling = true;  // unless the state says otherwise
  }
  StoreKept(record, "hqupsampling", highQualityUpsampling);
  StoreKept(record, "AGC", gainCompensation);
  // Must come before the loop, which skips the active slot: when loading, that is the one read
  // here.
  StoreKept(record, "PresetIndex", activeSlot, 0, ComparisonSlotCount - 1);
  // Otherwise the next run of OnChangePreset would see a difference and leave the slot that was
  // just loaded.
  if (!record.saving) requestedSlot = activeSlot.Get();

  for (int slot = 0; slot < ComparisonSlotCount; slot++) {
    if (slot == activeSlot) continue;
    const ZString slotName = SlotName(slot);
    if (record.saving)
      item.GetOrAddSubItem(slotName).CopyFrom(slots[slot]).name = slotName;
    else if (const ZXMLItem* stored = item.FindSubItem(slotName))
      slots[slot].CopyFrom(*stored);
  }
  ZAudioEffectPluginToAudioPluginAdapter::StoreState(record);
}

// Slots

void ZTarnwellAudioEffectPlugin::SelectSlot(int slot) {
  // Stored before the request, since the job reads it. Numbers out of range are clamped: 9 selects
  // slot 7.
  requestedSlot = std::clamp(slot, 0, ComparisonSlotCount - 1);
  GetWorker().Request(slotRequest);
}

void ZTarnwellAudioEffectPlugin::SwitchToPreviousPreset() {
  // After a switch from 2 to 5 this asks for 2, and the next call for 5 again, because
  // OnChangePreset notes the slot it leaves.
  int next = previousSlot;
  // A loaded project may have chosen that very slot.
  if (next < 0 || next == activeSlot) next = activeSlot == 1 ? 0 : 1;
  SelectSlot(next);
}

void ZTarnwellAudioEffectPlugin::CompleteRequests() {
  CompleteSlotSwitch();
  ZAudioEffectPluginToAudioPluginAdapter::CompleteRequests();
}

void ZTarnwellAudioEffectPlugin::OnChangePreset() {
  // Cleared even when there is nothing to switch, or the mark would stick to a later switch by the
  // user.
  const bool isByMIDI = isRequestedByMIDI.exchange(false);
  {
    ZSynchronizerGuard hold(stateLock);
    const int next = requestedSlot;
    if (next == activeSlot) return;
    EndWork();
    // The old settings wait in `left` until the new ones are loaded. If that throws, the slots and
    // `activeSlot` are unchanged.
    ZXMLItem left("Preset");
    TransferSettings({true, left});
    TransferSettings({false, slots[next]});
    slots[activeSlot].CopyFrom(left);
    previousSlot = activeSlot;
    activeSlot = next;
  }
  // After the block, so that this guard on stateLock is gone when the host hears of the change.
  LoadingFinished();
  TellHostOfChanges(isByMIDI);
}

void ZTarnwellAudioEffectPlugin::ProcessProgramChange(int frame, double time, int channel, int program) {
  ZAudioEffectPluginToAudioPluginAdapter::ProcessProgramChange(frame, time, channel, program);
  // Programs choose slots only while the user sees them change.
  if (!view) return;
  // Set before the request, since the worker may start at once. Program 10 selects slot 2, which
  // is "C".
  isRequestedByMIDI = true;
  SelectSlot(program % ComparisonSlotCount);
}

// Clipboard and configuration

void ZTarnwellAudioEffectPlugin::CopySettingsToClipboard() {
  ZXMLItem settings(ClipboardType);
  SaveTo(settings);
  settings.CopyToClipboard(RegisterClipboardType(ClipboardType));
}

void ZTarnwellAudioEffectPlugin::PasteSettingsFromClipboard() {
  ZXMLItem settings;
  settings.PasteFromClipboard(RegisterClipboardType(ClipboardType));
  // Without any settings it would reset the plug-in.
  if (settings.GetAttributes().empty() && settings.GetSubItems().IsEmpty())
    throw ZException(Translate("No data present in clipboard. "));
  LoadFrom(settings);
  TellHostOfChanges();
}

void ZTarnwellAudioEffectPlugin::SetAutomationCompatibilityMode(bool on) {
  // Written first: if this throws, the member keeps its value.
  ZConfiguration(GetModule()).global.SetAttribute("AutomationCompatibilityMode", on);
  automationCompatibilityMode = on;
}

void ZTarnwellAudioEffectPlugin::SetOnlinePresetExchange(bool on) {
  // No member needs an update: the function set in Initialize reads the configuration at each
  // call.
  ZConfiguration(GetModule()).plugins.SetAttribute("OnlinePresetExchange", on);
}
