/*
 * Reads into a new document and takes it over only on success, so a ZException leaves list and
 * document untouched.
 */
#include "plugin/presets/host_preset_list.h"

#include "core/base/exception.h"
#include "core/module/resource_container.h"

void ZHostPresetList::LoadBuiltInPresets(const ZResourceContainer& resources) {
  Load([&](ZXMLItem& next) {
    ZMemoryStream stream = resources.OpenResource("zpresets");
    next.Load(stream);
  });
}

void ZHostPresetList::LoadPresetList(const ZString& path) {
  Load([&](ZXMLItem& next) { next.LoadFromFile(path); });
}

void ZHostPresetList::Load(const std::function<void(ZXMLItem&)>& read) {
  auto next = std::make_unique<ZXMLItem>();
  try {
    read(*next);
  } catch (const ZException&) {
    return;
  }
  // Frees the items that `presets` still points to, so the list is rebuilt at once. Pointers kept
  // from GetPresets end here too.
  document = std::move(next);
  presets.clear();
  for (const ZXMLItem& preset : ZXMLItemsNamed(*document, "preset")) presets.push_back(&preset);
}
