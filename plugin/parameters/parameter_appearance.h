#pragma once

#include <array>
#include <functional>

#include "core/base/relaxed.h"

class ZBitmap;
class ZPresetManagerBase;

/// How the parameter panel shows one record. The engine reads none of it.
struct ZParameterAppearance {
  /// Where the record goes in one editor mode.
  struct Placement {
    int columns = 0;              // a new grid of that many label and control pairs starts here
    int move = 0;                 // places in the display order
    bool besidePrevious = false;  // of a group: in the same row as the group before it
  };
  /// By ZEditorMode.
  std::array<Placement, 3> placements;

  /// The effect may change it at any time, and then tells its host that its parameters were read.
  ZRelaxed<bool> enabled{true};
  bool hidden = false;
  bool bold = false;  // the label
  // A record that names neither view is shown in both. The advanced window exists once a record names it.
  bool standardView = false;
  bool advancedView = false;

  bool useSwitcher = false;    // an integer
  bool useSelector = false;    // an enumeration, in place of a switcher
  bool captionButton = false;  // a boolean, in the caption of the last group with a border
  bool switchButton = false;   // a boolean, in place of a check box

  // Of a group.
  bool border = false;
  bool collapsable = false;
  const ZBitmap* icon = nullptr;          // outlives the record
  ZPresetManagerBase* presets = nullptr;  // of this group alone; see ZPresetManagerPluginGroupBase

  /// Of an action: called with the record's index, on the GUI thread.
  std::function<void(int index)> action;
};

/// How the parameter panel divides its area.
struct ZPanelAppearance {
  bool fill = false;   // never in a scroller
  bool split = false;  // the effect's own controls get containers apart from those of the records
  bool rightColumnPriority = false;
  bool twoColumns = false;
};
