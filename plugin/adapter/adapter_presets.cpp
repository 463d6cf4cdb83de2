#include "core/path_text.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/configuration.h"

void ZAudioEffectPluginToAudioPluginAdapter::SetupPresets() {
  const ZString folder = GetModule().GetMakerDataPath();
  Presets.Setup(folder, name, [this](const ZStoreRecord& record) {
    StoreSettings(record);
    if (!record.saving) SendAllParametersToHost();
  });
  for (ZLFO& modulator : Modulators)
    modulator.Presets.Setup(folder, "ZModulator",
                            [&modulator](const ZStoreRecord& record) { modulator.StoreSettings(record, false); });
  ModulatorsPresets.Setup(folder, "ZModulators", [this](const ZStoreRecord& record) { StoreModulators(record); });

  // New instances start with what the user has stored.
  if (std::optional<ZXMLItem> settings = ZConfiguration(GetModule()).GetDefaultSettings()) {
    ZStoreRecord record{false, *settings};
    Store(record);
  }
  ActivePresets.LoadFile(CombinePaths(folder, name + "presets.active"));
  ActivePresets.Edit = true;
  ActivePresets.CurrentActivePreset = 0;
}

void ZAudioEffectPluginToAudioPluginAdapter::SetDefaultSettingsToCurrent() {
  ZXMLItem settings("Settings");
  ZStoreRecord record{true, settings};
  Store(record);
  ZConfiguration(GetModule()).SetDefaultSettings(settings);
}

void ZAudioEffectPluginToAudioPluginAdapter::StoreModulators(const ZStoreRecord& record) {
  for (ZLFO& modulator : Modulators) {
    const ZString itemName = ZString("LFO") + ZString::FromInteger(modulator.index);
    if (record.saving)
      modulator.StoreSettings({true, record.item.GetOrAddSubItem(itemName)}, true);
    else if (ZXMLItem* item = record.item.FindSubItem(itemName))
      modulator.StoreSettings({false, *item}, true);
    else
      modulator.CreateValues();
  }
  if (!record.saving) PostToView([](ZAdapterView& editor) { editor.ModulatorsChanged(); });
}

void ZAudioEffectPluginToAudioPluginAdapter::LoadActivePreset(int index) {
  const std::vector<ActivePresetRecord>& records = ActivePresets.GetRecords();
  if (index < 0 || index >= static_cast<int>(records.size())) return;
  ZXMLItem settings;
  settings.LoadFromHexText(records[index].Data, true);
  StoreSettings({false, settings});
  std::array<bool, 4> hasName;
  {
    ZSynchronizerGuard hold(channelCountLock);
    for (size_t i = 0; i < hasName.size(); i++) hasName[i] = !MultiParameters[i].Name.IsEmpty();
  }
  MIDIControllers.AssignDefaultControllers(hasName);
  // The settings carry a choice of their own.
  ActivePresets.CurrentActivePreset = index;
  ActivePresets.Edit = false;
  PostToView([](ZAdapterView& editor) { editor.SettingsLoaded(); });
}
