#include "core/base/exception.h"
#include "core/threads/assert_held.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/effect/effect.h"
#include "plugin/parameters/store_fields.h"

namespace {

/// How an object is saved.
template <class T>
ZXMLItem SavedItem(T& object) {
  ZXMLItem item("object");
  object.SaveTo(item);
  return item;
}

/// All modulators, or all multiparameters. Those that are as new are left out, and start anew when they are not found.
template <class T, class LoadOne, class ResetOne>
void StoreEach(const ZStoreRecord& record, std::array<T, T::Count>& objects, const char* name, const ZString& asNew,
               LoadOne load, ResetOne reset) {
  for (T& object : objects) {
    const ZString itemName = ZString(name) + ZString::FromInteger(object.index);
    if (record.saving) {
      ZXMLItem item = SavedItem(object);
      record.item.RemoveSubItems(itemName);
      if (item.ToHexText(false) == asNew) continue;
      item.name = itemName;
      record.item.AddSubItem(item);
      continue;
    }
    // One that can't be read must not keep the others from being read.
    try {
      if (ZXMLItem* item = record.item.FindSubItem(itemName)) {
        load(object, *item);
        continue;
      }
    } catch (...) {
    }
    reset(object);
  }
}

}  // namespace

void ZAudioEffectPluginToAudioPluginAdapter::Store(ZStoreRecord& record) {
  {
    ZSynchronizerGuard hold(stateLock);
    if (!record.saving) EndWork();
    TransferSettings(record, true);
  }
  if (!record.saving) LoadingFinished();
}

void ZAudioEffectPluginToAudioPluginAdapter::EndWork() {
  AssertHeld(stateLock);
  for (ZLFO& modulator : Modulators)
    if (modulator.IsLearning()) modulator.StopLearning();
  for (ZMultiParameter& multiParameter : MultiParameters)
    if (multiParameter.IsLearning()) multiParameter.StopLearning();
  effect->EndWork();
}

void ZAudioEffectPluginToAudioPluginAdapter::SaveTo(ZXMLItem& item) {
  ZSynchronizerGuard hold(stateLock);
  TransferSettings({true, item});
}

bool ZAudioEffectPluginToAudioPluginAdapter::LoadFrom(ZXMLItem& item, std::optional<int> onlyAfter) {
  {
    ZSynchronizerGuard hold(stateLock);
    if (onlyAfter && onlyAfter != loadCount) return false;
    EndWork();
    TransferSettings({false, item});
  }
  LoadingFinished();
  return true;
}

void ZAudioEffectPluginToAudioPluginAdapter::StoreState(const ZStoreRecord& record) {
  ZXMLItem& item = record.item;
  if (record.saving) {
    item.SetAttribute("Version", stateVersion.Get());
  } else {
    constexpr int BeforeVersions = 0x00050300;
    stateVersion = static_cast<int>(item.GetInteger("Version", BeforeVersions, INT32_MIN, INT32_MAX));
  }
  StoreField(record, "ControllersEnabled", MIDIControllers.ControllersEnabled, false);
  StoreField(record, "NoteControllersEnabled", MIDIControllers.NoteControllersEnabled, false);
  const ZStoreRecord presetSwitch = record.Below("PreviousNextPresetController");
  StoreField(presetSwitch, "Enabled", MIDIControllers.PresetSwitchEnabled, false);
  StoreField(presetSwitch, "Controller", MIDIControllers.PresetSwitchController, 0, 0, ZController::VelocityOn);
  StoreField(presetSwitch, "Channel", MIDIControllers.PresetSwitchChannel, 0, 0, 16);
  bool bypass = IsBypassed();
  StoreField(record, "Bypass", bypass, false);
  if (!record.saving) SetBypass(bypass);
  StoreField(record, "MaxLFOBlockSize", MaxLFOBlockSize, 256, INT32_MIN, INT32_MAX);
  if (!record.saving) {
    // Hosts also bring back a trigger that was left up in their project, just before the state or just after it. It
    // must not step away from these settings.
    pendingPresetStep = 0;
    wasPreviousUp = wasNextUp = true;
  }
}

void ZAudioEffectPluginToAudioPluginAdapter::StoreChannels(const ZStoreRecord& record, bool isState) {
  ZXMLItem& item = record.item;
  if (isState || channelMode != ZChannelMode::Surround) StoreKept(record, "ChannelMode", channelMode);
  if (!isState) return;
  if (record.saving && channelMode == ZChannelMode::Surround) {
    ZString switches;
    for (const auto& channel : surroundChannels) switches += channel ? "1" : "0";
    item.SetAttribute("SurroundChannelsEnable", switches);
  }
  // Without switches all channels are on: those of the project before it must not stay.
  if (!record.saving && item.HasAttribute("ChannelMode")) {
    const ZString switches = item.GetAttribute("SurroundChannelsEnable");
    for (int i = 0; i < BusStride; i++) surroundChannels[i] = switches[i] != u'0';
  }
  if (record.saving) return;
  if (item.HasAttribute("EnableSurroundProcessing"))  // older versions knew only this
    channelMode = item.GetBool("EnableSurroundProcessing", false) ? ZChannelMode::Surround : ZChannelMode::LeftRight;
  if (channelMode == ZChannelMode::Surround && GetChannelsPerBus() <= 2) channelMode = ZChannelMode::LeftRight;
}

void ZAudioEffectPluginToAudioPluginAdapter::TransferSettings(const ZStoreRecord& record, bool isState) {
  AssertHeld(stateLock);
  if (record.saving) {
    TakeTimedParameters();
    if (isState) StoreState(record);
    StoreChannels(record, isState);
    effect->WriteParameters(record.item);
    StoreStandardSettings(record, {});
    return;
  }
  // What takes long comes first, while sound goes on.
  ModulatorShapes shapes = DrawShapes(record.item);
  ZXMLItem old;
  effect->WriteParameters(old);

  // Blocks are silent from here on: none hears half of the old settings and half of the new ones.
  const BlockGap gap(*this, !isState);
  ZSynchronizerGuard holdEditor(editorLock);
  TakeTimedParameters();
  RestoreModulatedParameters();  // what the new settings don't hold stays as the user has it
  try {
    effect->ReadParameters(record.item);
  } catch (...) {
    effect->ReadParameters(old);
    throw;
  }
  loadedStates = loadedStates + isState;  // first: whoever sees the load knows its kind
  loadCount = loadCount + 1;
  StoreStandardSettings(record, std::move(shapes));
  if (isState) StoreState(record);
  StoreChannels(record, isState);
  ResetInterpolation();
  PrepareProcessing();
}

/// A new shape where the settings have no modulator, none where they are damaged.
ZAudioEffectPluginToAudioPluginAdapter::ModulatorShapes ZAudioEffectPluginToAudioPluginAdapter::DrawShapes(
    const ZXMLItem& settings) const {
  ModulatorShapes shapes;
  const ZXMLItem* const items = settings.FindSubItem("LFOs");
  for (const ZLFO& modulator : Modulators) {
    ZXMLItem* const item = items ? items->FindSubItem(ZString("LFO") + ZString::FromInteger(modulator.index)) : nullptr;
    try {
      shapes[modulator.index] = item ? modulator.DrawShape(*item) : std::make_unique<ZSignalGenerator>();
    } catch (const ZException&) {
    }
  }
  return shapes;
}

void ZAudioEffectPluginToAudioPluginAdapter::LoadingFinished() {
  if (isInTrial) return;
  TellHostOfLatency();
  view.Post([](ZAdapterView& editor) { editor.SettingsLoaded(); });
}

void ZAudioEffectPluginToAudioPluginAdapter::RememberNewSettings() {
  newModulator = SavedItem(Modulators[0]).ToHexText(false);
  newMultiParameter = SavedItem(MultiParameters[0]).ToHexText(false);
}

void ZAudioEffectPluginToAudioPluginAdapter::StoreStandardSettings(const ZStoreRecord& record, ModulatorShapes shapes) {
  const ZStoreRecord modulators = record.Below("LFOs");
  const auto loadModulator = [&](ZLFO& object, ZXMLItem& item) {
    const std::unique_ptr<ZSignalGenerator> shape = std::move(shapes[object.index]);
    object.LoadFrom(item, true, shape.get());
  };
  const auto resetModulator = [&](ZLFO& object) {
    if (shapes[object.index])
      object.CreateValues(*shapes[object.index]);
    else
      object.CreateValues();
  };
  StoreEach(modulators, Modulators, "LFO", newModulator, loadModulator, resetModulator);
  StoreField(modulators, "Enabled", ModulatorsEnabled, true);
  if (!record.saving) {
    KeepPresentValues();
    for (ZLFO& modulator : Modulators) modulator.StoreBackups(false);
  }

  MIDIControllers.StoreControllers(record);

  const ZStoreRecord multiParameters = record.Below("MultiParameters");
  StoreEach(
      multiParameters, MultiParameters, "MultiParameter", newMultiParameter,
      [](ZMultiParameter& object, ZXMLItem& item) { object.LoadFrom(item); },
      [](ZMultiParameter& object) { object.Reset(); });

  ActivePresets.Store(record);
  Presets.StoreCurrentPreset(record);
}
