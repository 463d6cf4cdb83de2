// What differs between the types of presets in menus and windows.
#pragma once

#include <functional>
#include <optional>

#include "gfx/content.h"

class ZControl;
class ZPresetManagerBase;
class ZXMLItem;

/// Makes the picture of a preset, given in its plain form, for the control that will show it. Without a result, the
/// preset does not fit the edited object and the preset window leaves it out. See preset_previews.h.
using ZPresetPreview = std::function<std::optional<ZSharedContent>(const ZXMLItem& preset, const ZControl& control)>;

/// A manager and the way its presets are shown. Presets with a preview have no names.
struct ZPresetType {
  ZPresetType(ZPresetManagerBase& manager, ZPresetPreview preview = {})
      : manager(manager), preview(std::move(preview)) {}

  /// The preview, or the name. Nothing for a preset that has neither.
  std::optional<ZSharedContent> GetPresetMenuContent(const ZXMLItem& preset, const ZControl& control) const;
  /// The name for a new preset behind `count` others; empty, without asking, for a type with a preview. Nothing when
  /// the user cancelled or `parent` was deleted meanwhile.
  std::optional<ZString> AskPresetName(int count, ZControl& parent) const;
  /// What AskPresetName offers.
  static ZString ProposeName(int number);

  ZPresetManagerBase& manager;
  ZPresetPreview preview;
};
