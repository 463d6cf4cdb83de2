/*
 * Connects preset storage to the plug-in's live state. SetupPresets installs callbacks that get a
 * record whose saving flag gives the direction. Loads of modulators and multiparameters first read
 * and draw what they need, then change the objects inside RunUnmodulated; whole settings go
 * through LoadFrom or Store. ReadActivePresets belongs after LoadDefaultSettings, whose choice it
 * overrides.
 */
#include "core/base/exception.h"
#include "core/io/path_text.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/base/configuration.h"

void ZAudioEffectPluginToAudioPluginAdapter::SetupPresets() {
  const ZString folder = GetModule().GetMakerDataPath();
  Presets.Setup(folder, name, [this](const ZStoreRecord& record) {
    if (record.saving) return SaveTo(record.item);
    LoadFrom(record.item);
    TellHostOfChanges();
  });
  HostPresets.LoadBuiltInPresets(GetModule().GetResources());
  HostPresets.LoadPresetList(Presets.GetPresetRootDirectory());
  const auto tellEditor = [this](const ZStoreRecord& record) {
    if (!record.saving) view.Post([](ZAdapterView& editor) { editor.ModulatorsChanged(); });
  };
  ModulatorsPresets.Setup(folder, "ZModulators", [this, tellEditor](const ZStoreRecord& record) {
    StoreModulators(record);
    tellEditor(record);
  });
  for (ZLFO& modulator : Modulators) {
    // Their presets leave alone what is moved, and whether it is.
    modulator.Presets.Setup(folder, "ZModulator", [this, &modulator, tellEditor](const ZStoreRecord& record) {
      if (record.saving) return SaveModulator(modulator, record.item, false);
      // Drawn before RunUnmodulated, so that damaged data throws while the modulator is still
      // untouched.
      const std::unique_ptr<ZSignalGenerator> shape = modulator.DrawShape(record.item);
      RunUnmodulated([&] { modulator.LoadFrom(record.item, false, shape.get()); });
      tellEditor(record);
    });
    SignalPresets[modulator.index].Setup(folder, "ZSignalGenerator", [this, &modulator](const ZStoreRecord& record) {
      std::unique_ptr<ZSignalGenerator> shape;
      if (record.saving) {
        RunUnmodulated([&] { shape = modulator.CopyShape(); });
        return shape->WriteXml(record.item);
      }
      // The preset is read into a copy: if ReadXml throws, TakeShape is not reached and the
      // modulator keeps its shape.
      shape = modulator.CopyShape();
      shape->ReadXml(record.item);
      RunUnmodulated([&] { modulator.TakeShape(*shape); });
    });
  }
}

void ZAudioEffectPluginToAudioPluginAdapter::LoadDefaultSettings() {
  std::optional<ZXMLItem> settings = ZConfiguration(GetModule()).GetDefaultSettings();
  if (!settings) return;
  ZStoreRecord record{false, *settings};
  try {
    Store(record);
  } catch (const ZException&) {
    // Without them the plug-in still starts.
  }
}

void ZAudioEffectPluginToAudioPluginAdapter::ReadActivePresets() {
  // LoadFile appends, so a second call would list each preset twice.
  ActivePresets.LoadFile(GetPathIn(GetModule().GetMakerDataPath(), name + "presets.active"));
  // Default settings carry a choice of their own.
  ActivePresets.Edit = true;
  ActivePresets.CurrentActivePreset = 0;
}

void ZAudioEffectPluginToAudioPluginAdapter::SetDefaultSettingsToCurrent() {
  ZXMLItem settings("Settings");
  ZStoreRecord record{true, settings};
  Store(record);
  settings.RemoveAttribute("Bypass");  // with it, each new instance would do nothing
  ZConfiguration(GetModule()).SetDefaultSettings(settings);
}

void ZAudioEffectPluginToAudioPluginAdapter::StoreModulators(const ZStoreRecord& record) {
  // Index 2, for instance, is stored under "LFO2", the name that the whole settings use too.
  const auto nameOf = [](const ZLFO& modulator) { return "LFO" + ZString::FromInteger(modulator.index); };
  if (record.saving) {
    for (ZLFO& modulator : Modulators) SaveModulator(modulator, record.item.GetOrAddSubItem(nameOf(modulator)));
    return;
  }
  // Whatever may refuse the preset comes first, for all four.
  struct {
    ZXMLItem* item;
    ZLFO::ParameterList targets;
    std::unique_ptr<ZSignalGenerator> shape;
  } read[ZLFO::Count];
  // An exception in this loop leaves all modulators as they were, because none is changed before
  // RunUnmodulated below. A modulator that the preset lacks gets a null item and a new shape, and
  // is set up by CreateValues.
  for (const ZLFO& modulator : Modulators) {
    auto& [item, targets, shape] = read[modulator.index];
    item = record.item.FindSubItem(nameOf(modulator));
    if (item) targets = modulator.ReadTargets(*item);
    shape = item ? modulator.DrawShape(*item) : std::make_unique<ZSignalGenerator>();
  }
  RunUnmodulated([&] {
    for (ZLFO& modulator : Modulators) {
      auto& [item, targets, shape] = read[modulator.index];
      if (item)
        modulator.LoadSettings(*item, targets, *shape);
      else
        modulator.CreateValues(*shape);
    }
  });
}

void ZAudioEffectPluginToAudioPluginAdapter::SaveModulator(ZLFO& modulator, ZXMLItem& item, bool withTargets) {
  std::unique_ptr<ZSignalGenerator> shape;
  // Only what needs the unmodulated values happens in here; writing the shape into the item
  // follows outside, which keeps this span short.
  RunUnmodulated([&] { shape = modulator.SaveSettings(item, withTargets); });
  ZLFO::SaveShape(item, *shape);
}

void ZAudioEffectPluginToAudioPluginAdapter::LoadModulator(ZLFO& modulator, ZXMLItem& item) {
  ZLFO::ParameterList targets = modulator.ReadTargets(item);
  const std::unique_ptr<ZSignalGenerator> shape = modulator.DrawShape(item);
  RunUnmodulated([&] { modulator.LoadSettings(item, targets, *shape); });
}

void ZAudioEffectPluginToAudioPluginAdapter::LoadMultiParameter(ZMultiParameter& multiParameter, ZXMLItem& item) {
  ZMultiParameter::ParameterList targets = multiParameter.ReadTargets(item);
  RunUnmodulated([&] { multiParameter.LoadSettings(item, targets); });
}

void ZAudioEffectPluginToAudioPluginAdapter::LoadActivePreset(int index) {
  const std::vector<ActivePresetRecord>& records = ActivePresets.GetRecords();
  // An index without a record is ignored: with three records, 0 to 2 are accepted, while -1 and 3
  // change nothing.
  if (index < 0 || index >= static_cast<int>(records.size())) return;
  ZXMLItem settings;
  settings.LoadFromHexText(records[index].Data, true);
  LoadFrom(settings);
  std::array<bool, ZMultiParameter::Count> hasName;
  {
    // Read after LoadFrom, so these are the names as the preset left them. The guard ends before
    // AssignDefaultControllers is called.
    ZSynchronizerGuard hold(channelCountLock);
    for (size_t i = 0; i < hasName.size(); i++) hasName[i] = !MultiParameters[i].Name.IsEmpty();
  }
  // Has to follow LoadFrom, which loads controllers from the settings and would replace these.
  MIDIControllers.AssignDefaultControllers(hasName);
  // The settings carry a choice of their own.
  ActivePresets.CurrentActivePreset = index;
  ActivePresets.Edit = false;
  // LoadFrom may have posted this already, but before the controllers and the choice were set;
  // this call lets the editor read them.
  view.Post([](ZAdapterView& editor) { editor.SettingsLoaded(); });
  TellHostOfChanges();
}
