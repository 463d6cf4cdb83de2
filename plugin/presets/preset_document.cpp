#include "plugin/presets/preset_document.h"

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/io/file_stream.h"
#include "core/xml/shared_document.h"
#include "plugin/presets/preset_file.h"

namespace {

ZPresetPlace::Step StepTo(const ZXMLItem& item) {
  int index = 0;
  for (const ZXMLItem& other : ZXMLItemsNamed(*item.GetParent(), item.name)) {
    if (&other == &item) break;
    index++;
  }
  return {item.GetAttribute("Name"), index};
}

ZXMLItem* Follow(const ZXMLItem& folder, const char* kind, const ZPresetPlace::Step& step) {
  ZXMLItem* found = nullptr;
  int i = 0, count = 0;
  for (ZXMLItem& item : ZXMLItemsNamed(folder, kind)) {
    if (item.GetAttribute("Name") == step.name) {
      if (i == step.index) return &item;
      found = &item;
      count++;
    }
    i++;
  }
  return count == 1 ? found : nullptr;
}

}  // namespace

ZPresetPlace ZPresetPlace::Of(const ZXMLItem& item) {
  ZPresetPlace place;
  const ZXMLItem* folder = &item;
  if (item.GetParent() && EqualNoCase(item.name, "preset")) {
    place.preset = StepTo(item);
    folder = item.GetParent();
  }
  for (; folder->GetParent(); folder = folder->GetParent())
    place.folders.insert(place.folders.begin(), StepTo(*folder));
  return place;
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

std::string ZPresetDocument::ReadContent() const {
  try {
    return ZStdFileStream(path, ZStdFileStream::Mode::Read).ReadRest();
  } catch (const ZException&) {
    return {};
  }
}

void ZPresetDocument::Open(const ZString& nextPath, const ZString& root) {
  path = nextPath;
  rootName = root;
  content.clear();
  document.CopyFrom(ZXMLItem(rootName));
  Refresh();
}

bool ZPresetDocument::Refresh() {
  std::string next = ReadContent();
  if (next == content) return false;
  content = std::move(next);
  try {
    document.LoadFromFile(path);
  } catch (const ZException&) {
    document.CopyFrom(ZXMLItem(rootName));
  }
  return true;
}

void ZPresetDocument::Change(const std::function<void(ZXMLItem& root)>& change) {
  document = ChangeSharedDocument(path, rootName, [&](ZXMLItem& root) {
    change(root);
    CompressPresetItems(root);
  });
  content = ReadContent();
}

ZPresetPlace ZPresetDocument::AddPreset(const ZPresetPlace& folder, const ZXMLItem& preset) {
  ZPresetPlace place;
  Change([&](ZXMLItem& root) {
    ZXMLItem& added = folder.Get(root).AddSubItem(preset);
    added.name = "preset";
    place = ZPresetPlace::Of(added);
  });
  return place;
}

void ZPresetDocument::ReplacePreset(const ZPresetPlace& place, const ZXMLItem& settings) {
  Change([&](ZXMLItem& root) {
    ZXMLItem& preset = place.Get(root);
    const ZString* const found = preset.FindAttribute("name");
    const ZString name = found ? *found : ZString();
    const bool hasName = found;
    preset.CopyFrom(settings);
    preset.name = "preset";
    preset.RemoveAttribute("name");
    if (hasName) preset.SetAttribute("name", name);
  });
}

void ZPresetDocument::Delete(const ZPresetPlace& place) {
  Change([&](ZXMLItem& root) {
    ZXMLItem& item = place.Get(root);
    if (&item != &root) item.Delete();
  });
}

void ZPresetDocument::AddFolder(const ZPresetPlace& parent, const ZString& name) {
  Change([&](ZXMLItem& root) { parent.Get(root).AddSubItem("Directory").SetAttribute("Name", name); });
}

void ZPresetDocument::RenameFolder(const ZPresetPlace& folder, const ZString& name) {
  Change([&](ZXMLItem& root) { folder.Get(root).SetAttribute("Name", name); });
}

void ZPresetDocument::ExportFolder(const ZPresetPlace& folder, const ZString& target) {
  folder.Get(document).SaveToFile(target);
}

void ZPresetDocument::ImportFolder(const ZPresetPlace& folder, const ZString& source) {
  ZXMLItem imported;
  bool incomplete = false;
  imported.LoadFromFile(source, &incomplete);
  // It would take the place of presets that are whole.
  if (incomplete) throw ZException(Translate("The file is damaged."));
  Change([&](ZXMLItem& root) {
    ZXMLItem& target = folder.Get(root);
    target.RemoveAllSubItems();
    target.CopySubItems(imported);
  });
}
