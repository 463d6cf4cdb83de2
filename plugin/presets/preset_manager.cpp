/*
 * Carries settings between an object and its presets file, and remembers which preset was loaded
 * last. OpenDocument refreshes a cached document under a lock and gives each caller a copy. The
 * methods that load by position share LoadPreset, which lets a function choose the position,
 * applies the preset and then records its position and path. The position is quick but goes wrong
 * when others change the file; the path finds the preset again, and counts only while CurrentIndex
 * is the one it was set with. Setup must come first, as it provides the folder, the type name and
 * the store function.
 */
#include "plugin/presets/preset_manager.h"

#include "core/base/exception.h"
#include "core/base/random.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "core/text/formatter.h"
#include "plugin/presets/preset_file.h"
#include "plugin/presets/preset_mix.h"

namespace {

constexpr const char* CurrentPath = "CurrentPresetPath";

}  // namespace

void ZPresetManagerBase::Setup(const ZString& nextFolder, const ZString& typeName, StoreFunction nextStore) {
  folder = NormalizePath(nextFolder);
  TypeName = typeName;
  store = std::move(nextStore);
}

// The flag is read first, which spares the look at the disk once the old file has been dealt with.
// Its exchange lets a single thread do the work; others get the path without waiting for it. This
// manager tries only once, even if that fails.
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
    // With 10 old presets of which 2 names are taken, 8 come over. That is not 10, so the old file
    // is renamed instead of deleted. Under its old name, the next instance would merge it again
    // and bring back presets that were deleted since.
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
  // Asked for before the cache is filled, so that presets from an old file are already in when it
  // is read.
  const ZString path = GetPresetRootDirectory();
  const std::lock_guard hold(cacheLock);
  if (cache)
    cache->Refresh();
  else
    cache.emplace().Open(path, GetRootName());
  // Copied while the lock is still held. Changes made through the copy reach the file but not the
  // cache, which picks them up at its next Refresh.
  return *cache;  // the copy shares the texts
}

bool ZPresetManagerBase::Apply(ZXMLItem& settings, const LoadFunction& load) {
  if (!load)
    store({false, settings});
  else if (!load(settings))
    return false;
  // Reached only when the object has taken the settings; a `load` that answers false causes no
  // event.
  OnChange.Post(GlobalEventProcessor, {{nullptr, this}});
  return true;
}

bool ZPresetManagerBase::LoadPresetData(const ZXMLItem& preset, const LoadFunction& load) {
  ZXMLItem settings = ExpandPresetItem(preset);
  return Apply(settings, load);
}

ZXMLItem ZPresetManagerBase::MakePreset(const ZString& name) const {
  ZXMLItem preset("preset");
  store({true, preset});
  RemoveAttributeBelow(preset, CurrentPath);  // presets are sent to other users
  // Set last, so that it wins over a name among the object's own settings.
  if (!name.IsEmpty()) preset.SetAttribute("name", name);
  return preset;
}

ZString ZPresetManagerBase::GetCurrentPath() const {
  const std::lock_guard hold(pathLock);
  // If the path was set at position 3 and the object has since moved to 5 by itself, the path
  // belongs to another preset and is withheld.
  return indexOfPath == CurrentIndex ? currentPath : ZString();
}

void ZPresetManagerBase::SetCurrentPreset(int index, const ZString& path) {
  const std::lock_guard hold(pathLock);
  CurrentIndex = indexOfPath = index;
  currentPath = path;
}

// Compares addresses, so the preset must come from this very `root`. Null, or an item of another
// copy, gives -1 without a path.
void ZPresetManagerBase::SetCurrentPreset(const ZXMLItem& root, const ZXMLItem* preset) {
  const std::vector<ZXMLItem*> presets = CollectPresetItems(root);
  const auto found = std::ranges::find(presets, preset);
  if (found == presets.end()) return SetCurrentPreset(-1, {});
  SetCurrentPreset(static_cast<int>(found - presets.begin()), GetPresetPath(*preset));
}

// The position is tried first, which also picks the right one among presets with equal paths. If
// "Drums/Warm" was at 4 and a preset before it was deleted, position 4 no longer matches, and the
// search finds it at 3. Without a path, a valid position has to do.
int ZPresetManagerBase::FindCurrentPreset(const ZXMLItem& root) const {
  const std::vector<ZXMLItem*> presets = CollectPresetItems(root);
  const int index = CurrentIndex;
  const bool isInside = index >= 0 && index < std::ssize(presets);
  const ZString path = GetCurrentPath();
  if (isInside && (path.IsEmpty() || GetPresetPath(*presets[index]) == path)) return index;
  if (path.IsEmpty()) return -1;
  const auto found = std::ranges::find_if(presets, [&](const ZXMLItem* each) { return GetPresetPath(*each) == path; });
  return found == presets.end() ? -1 : static_cast<int>(found - presets.begin());
}

// Settings without a position leave the current preset as it was. Those with a position but no
// path clear the path, and the position alone counts.
void ZPresetManagerBase::StoreCurrentPreset(const ZStoreRecord& record) {
  constexpr const char* CurrentPosition = "CurrentPresetIndex";
  if (record.saving) {
    const ZString path = GetCurrentPath();
    record.item.SetAttribute(CurrentPosition, CurrentIndex);
    if (path.IsEmpty())
      record.item.RemoveAttribute(CurrentPath);
    else
      record.item.SetAttribute(CurrentPath, path);
  } else if (record.item.HasAttribute(CurrentPosition)) {
    SetCurrentPreset(static_cast<int>(record.item.GetInteger(CurrentPosition, CurrentIndex, INT32_MIN, INT32_MAX)),
                     record.item.GetAttribute(CurrentPath));
  }
}

int ZPresetManagerBase::CountPresets() {
  return static_cast<int>(CollectPresetItems(OpenDocument().Root()).size());
}

bool ZPresetManagerBase::LoadPreset(const Choose& choose, const LoadFunction& load) {
  // Held until the end, since `presets` points into it.
  ZPresetDocument document = OpenDocument();
  const std::vector<ZXMLItem*> presets = CollectPresetItems(document.Root());
  if (presets.empty()) return false;
  const int64_t position = choose(document.Root(), presets);
  if (position < 0 || position >= std::ssize(presets)) return false;
  if (!LoadPresetData(*presets[position], load)) return false;
  // Must follow the loading: the preset's settings may carry a position from when it was saved,
  // and StoreCurrentPreset would take that over.
  SetCurrentPreset(static_cast<int>(position), GetPresetPath(*presets[position]));
  return true;
}

bool ZPresetManagerBase::LoadPresetAt(int position) {
  return LoadPreset([&](auto&, auto&) { return position; });
}

// Starts `step` away from the current preset, then goes on one by one in that direction until one
// fits. The current one comes up again only after a full round. `fits` gets presets as they stand
// in the file, so they may be packed.
bool ZPresetManagerBase::LoadNextPreset(int step, const Filter& fits, const LoadFunction& load) {
  const auto choose = [&](const ZXMLItem& root, const std::vector<ZXMLItem*>& presets) -> int64_t {
    const int64_t count = std::ssize(presets);
    const int current = FindCurrentPreset(root);
    // When the preset is gone, its old position serves as the start. The sum has 64 bits because a
    // stored position can be as large as an int allows.
    int64_t position = int64_t{current < 0 ? CurrentIndex.Get() : current} + step;
    // Adding multiples of the count keeps the remainder: with 8 presets, -1 becomes 799, and 799 %
    // 8 is 7, the last one. Positions too far below zero for that start at 0. Going back adds
    // count - 1, so 799 is followed by 806, which is 6, and the position stays positive.
    if (position < 0) position = std::max<int64_t>(position + 100 * count, 0);
    for (int64_t passed = 0; passed < count; passed++, position += step < 0 ? count - 1 : 1)
      if (fits(*presets[position % count])) return position % count;
    return -1;
  };
  return LoadPreset(choose, load);
}

bool ZPresetManagerBase::LoadRandomPreset(const Filter& fits) {
  return LoadPreset([&](const ZXMLItem&, const std::vector<ZXMLItem*>& presets) -> int64_t {
    std::vector<int64_t> fitting;
    for (size_t i = 0; i < presets.size(); i++)
      if (fits(*presets[i])) fitting.push_back(static_cast<int64_t>(i));
    // Without the check, the remainder would be a division by zero. The -1 makes LoadPreset return
    // false.
    return fitting.empty() ? -1 : fitting[NextRandomWord() % fitting.size()];
  });
}

bool ZPresetManagerBase::ReplaceCurrentPreset() {
  ZPresetDocument document = OpenDocument();
  const std::vector<ZXMLItem*> presets = CollectPresetItems(document.Root());
  const int position = FindCurrentPreset(document.Root());
  if (position < 0) return false;
  // Handed on as a place, since positions may have shifted in the file that ReplacePreset works
  // on.
  document.ReplacePreset(ZPresetPlace::Of(*presets[position]), MakePreset({}));
  return true;
}

void ZPresetManagerBase::AddPreset(const ZString& name) {
  // The empty place is the top folder. As its presets are listed before those in folders, the
  // latter move up by one: with 3 at the top, the new one gets position 3, and what was there
  // moves to 4. FindCurrentPreset makes up for that by the path.
  OpenDocument().AddPreset({}, MakePreset(name));
}

int ZPresetManagerBase::ApplyRandomPresetMix() {
  ZPresetMix mix(OpenDocument().Root());
  if (mix.weight == 0) return 0;
  // Read before Apply, which may overwrite both through StoreCurrentPreset.
  const int index = CurrentIndex;
  const ZString path = GetCurrentPath();
  Apply(mix.settings);
  SetCurrentPreset(index, path);  // some objects keep it among their settings, and the mix has that of another day
  return mix.weight;
}
