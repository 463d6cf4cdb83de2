/*
 * Reads shipped presets from an XML file into a list, and saves or restores the editor's choice
 * among them with the other settings.
 */
#include "plugin/adapter/active_presets.h"

#include "core/base/exception.h"
#include "core/values/store_fields.h"

void ZActivePresets::LoadFile(const ZString& path) {
  ZXMLItem file;
  bool incomplete = false;
  try {
    file.LoadFromFile(path, &incomplete);
  } catch (const ZException&) {
    return;
  }
  if (incomplete) return;
  const ZString prefix = file.GetAttribute("NamePrefix");
  for (const ZXMLItem& preset : ZXMLItemsNamed(file, "preset"))
    records.push_back({prefix + preset.GetAttribute("Name"), preset.text});
}

void ZActivePresets::Store(const ZStoreRecord& record) {
  // Loaded settings that lack the item bring the controls back, while CurrentActivePreset keeps
  // its number.
  if (!record.saving && !record.item.FindSubItem("ActivePreset")) {
    Edit = true;
    return;
  }
  const ZStoreRecord own = record.Below("ActivePreset");
  StoreField(own, "Edit", Edit, true);
  StoreField(own, "CurrentActivePreset", CurrentActivePreset, 0, INT32_MIN, INT32_MAX);
}
