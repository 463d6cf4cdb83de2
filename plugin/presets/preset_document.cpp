/*
 * Finds presets and folders again in a file that others write too, and changes that file. A place
 * is a chain of steps read off an item's ancestors, and can be resolved in whichever copy of the
 * document is at hand. Changes run through Change, which gives its callback a root of its own and
 * keeps the result as the new document; the editing methods therefore look their places up inside
 * the callback. Refresh parses the file only when its hash differs from the remembered one. Open
 * comes first, since the other methods need the path and the root name that it sets.
 */
#include "plugin/presets/preset_document.h"

#include <map>

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/io/file_stream.h"
#include "core/io/path_text.h"
#include "core/xml/shared_document.h"
#include "core/xml/xml_syntax.h"
#include "platform/directory.h"
#include "plugin/presets/preset_file.h"

namespace {

// Two presets without a name but with equal content share an identity, so only their order tells
// them apart. Other items do not fall back to their content: a change to anything inside a folder
// would make it a different one.
ZString IdentityOf(const ZXMLItem& item) {
  return item.HasAttribute("name") || !EqualNoCase(item.name, "preset") ? item.GetAttribute("name")
                                                                        : item.ToHexText(false);
}

std::vector<ZXMLItem*> FindNamesakes(const ZXMLItem& folder, const ZString& kind, const ZString& identity) {
  std::vector<ZXMLItem*> found;
  for (ZXMLItem& item : ZXMLItemsNamed(folder, kind))
    if (IdentityOf(item) == identity) found.push_back(&item);
  return found;
}

// The item needs a parent, and is sought there by address. The second of three presets named
// "Warm" gives {"Warm", 1, 3}.
ZPresetPlace::Step StepTo(const ZXMLItem& item) {
  const ZString identity = IdentityOf(item);
  const std::vector<ZXMLItem*> namesakes = FindNamesakes(*item.GetParent(), item.name, identity);
  return {identity, static_cast<int>(std::ranges::find(namesakes, &item) - namesakes.begin()),
          static_cast<int>(namesakes.size())};
}

// Equal counts also keep the index in range, as a step's index is below its count. If one of three
// namesakes has gone, two are found where three are expected, and the answer is null.
ZXMLItem* Follow(const ZXMLItem& folder, const ZString& kind, const ZPresetPlace::Step& step) {
  const std::vector<ZXMLItem*> namesakes = FindNamesakes(folder, kind, step.name);
  return std::ssize(namesakes) == step.count ? namesakes[step.index] : nullptr;
}

/// Takes a small part of the time that parsing does, and unlike a time stamp misses no change. 0 for an unreadable
/// file.
size_t HashFile(const ZString& path) {
  try {
    ZStdFileStream file(path, ZStdFileStream::Mode::Read);
    const int64_t size = file.GetSize();
    if (size > MaxMarkupSize) return static_cast<size_t>(size);  // no document, and it could take minutes
    std::string block(1 << 16, '\0');
    // Starting at 1 keeps an empty file apart from an unreadable one, which gives 0.
    size_t hash = 1;
    while (const int64_t count = file.Read(block.data(), std::ssize(block)))
      hash = hash * 31 + std::hash<std::string_view>()({block.data(), static_cast<size_t>(count)});
    return hash;
  } catch (const ZException&) {
    return 0;
  }
}

}  // namespace

// The top item gets no step, so its place is empty, and Find answers an empty place with the root.
// For a preset in folder B, which lies in folder A, `folders` holds the steps to A and B, and
// `preset` the last one.
ZPresetPlace ZPresetPlace::Of(const ZXMLItem& item) {
  ZPresetPlace place;
  const ZXMLItem* folder = &item;
  if (item.GetParent() && EqualNoCase(item.name, "preset")) {
    place.preset = StepTo(item);
    folder = item.GetParent();
  }
  // The walk goes upwards, so each step is put before those already there.
  for (; folder->GetParent(); folder = folder->GetParent())
    place.folders.insert(place.folders.begin(), StepTo(*folder));
  return place;
}

// Calling StepTo for each folder would search the whole parent again every time. Here the running
// count gives the index, and the totals are filled in once they are known: identities X, Y, X get
// the indexes 0, 0, 1 and the counts 2, 1, 2.
std::vector<ZPresetPlace::Step> ZPresetPlace::StepsIntoFolders(const ZXMLItem& folder) {
  std::vector<Step> steps;
  std::map<std::string, int> counts;
  for (const ZXMLItem& item : ZXMLItemsNamed(folder, "Directory")) {
    const ZString name = IdentityOf(item);
    steps.push_back({name, counts[name.ToUTF8()]++, 0});
  }
  for (Step& step : steps) step.count = counts[step.name.ToUTF8()];
  return steps;
}

ZXMLItem* ZPresetPlace::Find(ZXMLItem& root) const {
  ZXMLItem* item = &root;
  for (const Step& step : folders)
    if (!(item = Follow(*item, "Directory", step))) return nullptr;
  return preset ? Follow(*item, "preset", *preset) : item;
}

ZXMLItem& ZPresetPlace::Get(ZXMLItem& root) const {
  if (ZXMLItem* item = Find(root)) return *item;
  throw ZException(Translate("The preset doesn't exist any more."));
}

void ZPresetDocument::Open(const ZString& nextPath, const ZString& root) {
  path = nextPath;
  rootName = root;
  fileHash.reset();
  // Refresh may return without loading anything. Even then there is a document with the right top
  // element.
  document.CopyFrom(ZXMLItem(rootName));
  Refresh();
}

bool ZPresetDocument::Refresh() {
  const size_t hash = HashFile(path);
  // The document of the last read stays, instead of giving way to an empty one.
  if (hash == 0 && MayRead(PathToSystem(path))) return false;  // the process is out of handles
  // The hash is stored before parsing, so a file that can't be parsed is not tried again until it
  // changes. An empty `fileHash` equals no hash, which forces a read after Open and Change.
  if (std::exchange(fileHash, hash) == hash) return false;
  try {
    document.LoadFromFile(path, &damaged);
  } catch (const ZException&) {
    // Counts as damaged, so that CompressFile keeps away from the file.
    damaged = true;
    document.CopyFrom(ZXMLItem(rootName));
  }
  return true;
}

// The packing in the condition works on the document in memory and tells whether there is anything
// to do. The callback can be empty because Change packs the presets of its own root.
void ZPresetDocument::CompressFile() {
  if (!damaged && CompressPresetItems(document) > 0) Change([](ZXMLItem&) {});
}

// `root` is not `document`: an item found in the document beforehand must be looked up again by
// its place. The document is assigned only once the write has returned, so an exception passes it
// by. Pointers into it are void afterwards.
void ZPresetDocument::Change(const std::function<void(ZXMLItem& root)>& change) {
  document = ChangeSharedDocument(path, rootName, [&](ZXMLItem& root) {
    change(root);
    CompressPresetItems(root);
  });
  // Another process may have written the file since the lock was released: the next Refresh reads it in any case.
  fileHash.reset();
  damaged = false;
}

// The place is taken inside the callback, while the item's tree exists, and after the change, so a
// new item counts among its namesakes. The packing that follows can't spoil it: a preset without a
// name, which is known by its content, is not packed.
ZPresetPlace ZPresetDocument::ChangeItem(const std::function<ZXMLItem&(ZXMLItem&)>& change) {
  ZPresetPlace place;
  Change([&](ZXMLItem& root) { place = ZPresetPlace::Of(change(root)); });
  return place;
}

ZPresetPlace ZPresetDocument::AddPreset(const ZPresetPlace& folder, const ZXMLItem& preset) {
  return ChangeItem([&](ZXMLItem& root) -> ZXMLItem& {
    ZXMLItem& added = folder.Get(root).AddSubItem(preset);
    // Settings may arrive under another element name, but only "preset" items are collected as
    // presets.
    added.name = "preset";
    return added;
  });
}

ZPresetPlace ZPresetDocument::ReplacePreset(const ZPresetPlace& place, const ZXMLItem& settings) {
  return ChangeItem([&](ZXMLItem& root) -> ZXMLItem& {
    ZXMLItem& preset = place.Get(root);
    // Read before CopyFrom overwrites the attributes. A preset without a name must stay without
    // the attribute: an empty name would change how it is identified and let it be packed.
    const bool hasName = preset.HasAttribute("name");
    const ZString name = preset.GetAttribute("name");
    preset.CopyFrom(settings);
    preset.name = "preset";
    preset.RemoveAttribute("name");
    if (hasName) preset.SetAttribute("name", name);
    return preset;
  });
}

void ZPresetDocument::Delete(const ZPresetPlace& place) {
  Change([&](ZXMLItem& root) {
    ZXMLItem& item = place.Get(root);
    // An empty place leads to the root, which is left as it is.
    if (&item != &root) item.Delete();
  });
}

ZPresetPlace ZPresetDocument::AddFolder(const ZPresetPlace& parent, const ZString& name) {
  return ChangeItem([&](ZXMLItem& root) -> ZXMLItem& {
    ZXMLItem& added = parent.Get(root).AddSubItem("Directory");
    added.SetAttribute("Name", name);
    return added;
  });
}

ZPresetPlace ZPresetDocument::RenameFolder(const ZPresetPlace& place, const ZString& name) {
  return ChangeItem([&](ZXMLItem& root) -> ZXMLItem& {
    ZXMLItem& folder = place.Get(root);
    folder.SetAttribute("Name", name);
    return folder;
  });
}

// Writes the document as it was read last, without a Refresh. The copy takes the top element's
// name, by which ReadExportedFolder recognizes the file.
void ZPresetDocument::ExportFolder(const ZPresetPlace& folder, const ZString& target) {
  ZXMLItem exported = folder.Get(document);
  exported.name = rootName;
  exported.SaveToFile(target);
}

ZXMLItem ZPresetDocument::ReadExportedFolder(const ZString& source) const {
  ZXMLItem imported;
  bool incomplete = false;
  imported.LoadFromFile(source, &incomplete);
  if (incomplete) throw ZException(Translate("The file is damaged."));
  // Older versions named all single folders "Directory".
  const bool isOfThisKind = EqualNoCase(imported.name, rootName) || EqualNoCase(imported.name, "Directory");
  // One preset or folder directly below the top is enough. A file with neither is refused, as
  // importing it would just empty the target.
  if (!isOfThisKind || (!imported.FindSubItem("preset") && !imported.FindSubItem("Directory")))
    throw ZException(Translate("The file does not contain any presets of this kind."));
  return imported;
}

void ZPresetDocument::ImportFolder(const ZPresetPlace& folder, const ZXMLItem& imported) {
  Change([&](ZXMLItem& root) {
    // Looked up before anything is removed, so a folder that is gone throws first. Only children
    // are exchanged: the target keeps its own name.
    ZXMLItem& target = folder.Get(root);
    target.RemoveAllSubItems();
    target.CopySubItems(imported);
  });
}
