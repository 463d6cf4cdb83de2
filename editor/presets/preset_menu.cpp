// The short way to presets: a menu of those that lie outside of all folders.

#include "core/base/exception.h"
#include "editor/presets/preset_buttons.h"
#include "gui/dialogs/menu.h"
#include "plugin/presets/preset_manager.h"

bool ShowPresetMenu(const ZPresetType& type, ZControl& owner) {
  constexpr int64_t Edit = -2, Add = -3;  // presets count from 0
  ZXMLItem document;
  try {
    // Parsed from disk at every call, so the menu lists what the file holds at this moment.
    document.LoadFromFile(type.manager.GetPresetRootDirectory());
  } catch (const ZException&) {
    return true;
  }

  ZMenu menu;
  std::vector<const ZXMLItem*> presets;
  for (const ZXMLItem& preset : ZXMLItemsNamed(document, "preset")) {
    // Every preset gets an entry, even one without content, so that menu results stay equal to
    // indices: the third preset gets 2 and lies in presets[2].
    menu.Emplace(type.GetPresetMenuContent(preset, owner).value_or(ZSharedContent()), std::ssize(presets));
    presets.push_back(&preset);
  }
  menu.Emplace(Translate("Add"), Translate("Stores the current settings as a new preset."), ZStdIcon::Add, Add);
  menu.Emplace(Translate("Edit"), Translate("Shows a preset editor providing additional features."), ZStdIcon::Pencil,
               Edit);
  menu.Emplace(Translate("Close"), Translate("Closes this menu."), ZStdIcon::Close, ZMenu::NoChoice);

  const ZControlRef<> survivor = &owner;
  ZPresetManagerBase& manager = type.manager;
  // The owner may be deleted while the menu is open. `survivor` is null then, and nothing below
  // may run.
  if (menu.TopLevel.ShowModal(&owner) != ZResult::Ok || !survivor) return false;
  if (menu.Result >= 0) manager.LoadPresetData(*presets[menu.Result]);
  // The count of 0 makes "Preset 1" the proposal. Cancelling, or losing the owner during the
  // question, adds nothing.
  if (menu.Result == Add)
    if (const auto name = type.AskPresetName(0, owner)) manager.AddPreset(*name);
  return menu.Result == Edit;
}
