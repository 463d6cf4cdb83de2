#include "plugin/presets/preset_manager.h"

#include "core/base/exception.h"
#include "core/base/random.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "core/text/formatter.h"
#include "plugin/presets/preset_file.h"
#include "plugin/presets/preset_mix.h"

void ZPresetManagerBase::Setup(const ZString& nextFolder, const ZString& typeName, StoreFunction nextStore) {
  folder = NormalizePath(nextFolder);
  TypeName = typeName;
  store = std::move(nextStore);
}

ZString ZPresetManagerBase::GetPresetRootDirectory() {
  if (folder.IsEmpty()) return {};  // the system has no place for user data
  ZString path = CombinePaths(folder, TypeName + "presets.xml");
  // It can only join a file that exists.
  if (!lookedForOldFile && ZFile::PathExists(path) && !lookedForOldFile.exchange(true)) TakeOverOldFile(path);
  return path;
}

/// Older versions kept the files one folder higher.
void ZPresetManagerBase::TakeOverOldFile(const ZString& path) {
  try {
    const ZString old = CombinePaths(GetPathDirectory(folder), GetFileName(path));
    if (!ZFile::PathExists(old)) return;
    ZXMLItem presets;
    bool incomplete = false;
    presets.LoadFromFile(old, &incomplete);
    const auto count = static_cast<int>(CollectPresetItems(presets).size());
    // The old file is kept for presets whose names were taken, and for what could not be read of it.
    if (MergePresetsFile(path, old, 0) == count && !incomplete) return ZFile::Delete(old);
    ZString kept = old + ".merged";
    for (int number = 2; ZFile::PathExists(kept); number++) kept = Format("{0}.merged {1}", old, number);
    ZFile::Rename(old, kept);
  } catch (const ZException&) {
    // The old file stays, and the next instance tries again.
  }
}

ZPresetDocument ZPresetManagerBase::OpenDocument() {
  const ZString path = GetPresetRootDirectory();
  const std::lock_guard hold(cacheLock);
  if (cache)
    cache->Refresh();
  else
    cache.emplace().Open(path, GetRootName());
  return *cache;  // the copy shares the texts
}

void ZPresetManagerBase::Apply(ZXMLItem& settings) {
  store({false, settings});
  OnChange.Post(GlobalEventProcessor, {{nullptr, this}});
}

void ZPresetManagerBase::LoadPresetData(const ZXMLItem& preset) {
  ZXMLItem settings = ExpandPresetItem(preset);
  Apply(settings);
}

ZXMLItem ZPresetManagerBase::MakePreset(const ZString& name) const {
  ZXMLItem preset("preset");
  store({true, preset});
  if (!name.IsEmpty()) preset.SetAttribute("name", name);
  return preset;
}

int ZPresetManagerBase::CountPresets() {
  return static_cast<int>(CollectPresetItems(OpenDocument().Root()).size());
}

bool ZPresetManagerBase::LoadPreset(const std::function<int64_t(int64_t)>& choose) {
  ZPresetDocument document = OpenDocument();
  const std::vector<ZXMLItem*> presets = CollectPresetItems(document.Root());
  const auto count = static_cast<int64_t>(presets.size());
  if (count == 0) return false;
  const int64_t position = choose(count);
  if (position < 0 || position >= count) return false;
  LoadPresetData(*presets[position]);
  CurrentIndex = static_cast<int>(position);
  return true;
}

bool ZPresetManagerBase::LoadPresetAt(int position) {
  return LoadPreset([&](int64_t) { return position; });
}

bool ZPresetManagerBase::LoadNextPreset(int step) {
  return LoadPreset([&](int64_t count) {
    int64_t position = int64_t{CurrentIndex} + step;
    if (position < 0) position = std::max<int64_t>(position + 100 * count, 0);
    return position % count;
  });
}

bool ZPresetManagerBase::LoadRandomPreset() {
  return LoadPreset([](int64_t count) { return NextRandomWord() % count; });
}

bool ZPresetManagerBase::ReplaceCurrentPreset() {
  ZPresetDocument document = OpenDocument();
  const std::vector<ZXMLItem*> presets = CollectPresetItems(document.Root());
  const int position = CurrentIndex;
  if (position < 0 || position >= static_cast<int>(presets.size())) return false;
  document.ReplacePreset(ZPresetPlace::Of(*presets[position]), MakePreset({}));
  return true;
}

void ZPresetManagerBase::AddPreset(const ZString& name) {
  OpenDocument().AddPreset({}, MakePreset(name));
}

int ZPresetManagerBase::ApplyRandomPresetMix() {
  ZPresetMix mix(OpenDocument().Root());
  if (mix.weight == 0) return 0;
  const int index = CurrentIndex;
  Apply(mix.settings);
  CurrentIndex = index;  // some objects keep it among their settings, and the mix has that of another day
  return mix.weight;
}
