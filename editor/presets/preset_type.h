// What differs between the types of presets in menus and windows.
#pragma once

#include <functional>
#include <optional>

#include "gfx/content.h"

class ZControl;
class ZPresetManagerBase;
class ZXMLItem;

/// Makes the picture of a preset, given in its plain form, for the control that will show it. See preset_previews.h.
using ZPresetPreview = std::function<ZSharedContent(const ZXMLItem& preset, const ZControl& control)>;
/// Whether a preset, given in its plain form, fits the edited object. The others are neither listed nor stepped to.
using ZPresetFilter = std::function<bool(const ZXMLItem& preset)>;

/// A manager and the way its presets are shown. Presets with a preview have no names.
struct ZPresetType {
  /// A filter needs a preview.
  ZPresetType(ZPresetManagerBase& manager, ZPresetPreview preview = {}, ZPresetFilter filter = {})
      : manager(manager), preview(std::move(preview)), filter(std::move(filter)) {}

  /// False also for a damaged preset that would have a preview.
  bool Fits(const ZXMLItem& preset) const;
  /// The preview, or the name. Nothing for a preset that does not fit or has no name.
  std::optional<ZSharedContent> GetPresetMenuContent(const ZXMLItem& preset, const ZControl& control) const;
  /// The name for a new preset behind `count` others; empty, without asking, for a type with a preview. Nothing when
  /// the user cancelled or `parent` was deleted meanwhile.
  std::optional<ZString> AskPresetName(int count, ZControl& parent) const;
  /// What AskPresetName offers.
  static ZString ProposeName(int number);

  ZPresetManagerBase& manager;
  ZPresetPreview preview;
  ZPresetFilter filter;
};
