/*
 * Decides whether and how a preset is listed, and names new ones. With a preview, the preset is
 * first expanded to its plain form, then filtered, then drawn, and a ZException on the way leaves
 * it out. Without one, the name is shown and the filter is not consulted.
 */
#include "editor/presets/preset_type.h"

#include "core/base/exception.h"
#include "gui/dialogs/text_entry.h"
#include "plugin/presets/preset_file.h"

bool ZPresetType::Fits(const ZXMLItem& preset) const {
  if (!preview) return true;
  try {
    const ZXMLItem plain = ExpandPresetItem(preset);
    return !filter || filter(plain);
  } catch (const ZException&) {
    return false;
  }
}

std::optional<ZSharedContent> ZPresetType::GetPresetMenuContent(const ZXMLItem& preset, const ZControl& control) const {
  if (!preview) {
    const ZString* const name = preset.FindAttribute("name");
    if (!name) return std::nullopt;
    // An empty name still gives a row; a missing one gives none.
    return ZSharedContent(name->IsEmpty() ? ZString("Unnamed preset") : *name);
  }
  try {
    const ZXMLItem plain = ExpandPresetItem(preset);
    if (filter && !filter(plain)) return std::nullopt;
    return preview(plain, control);
  } catch (const ZException&) {
    return std::nullopt;  // one damaged preset must not hide the others
  }
}

ZString ZPresetType::ProposeName(int number) {
  return Translate("Preset ") + ZString::FromInteger(number);
}

std::optional<ZString> ZPresetType::AskPresetName(int count, ZControl& parent) const {
  if (preview) return ZString();
  const ZControlRef<> survivor = &parent;
  std::optional<ZString> name = ProposeName(count + 1);
  do {
    // Asks again after blank input until there is a name, a cancellation or no parent. With four
    // presets the first proposal is "Preset 5".
    name = ZEditTextDialog::Execute(&parent, Translate("Enter name of the new preset"), *name);
    if (name) name->Trim();  // blanks alone would leave an empty row in the list
  } while (survivor && name && name->IsEmpty());
  return survivor ? name : std::nullopt;
}
