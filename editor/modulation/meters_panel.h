// The level meters beside the active presets.
#pragma once

#include "core/threads/view_slot.h"
#include "gui/base/control.h"
#include "gui/base/gui_timer.h"

class ZAdapterEditor;

/// "In" and "Out", with "Side" for a plug-in with a side-chain and "R" for an effect that reports its gain reduction.
/// The plug-in measures levels only while this panel exists, and feeds only the newest one.
class ZMetersPanel : public ZControl {
 public:
  ZMetersPanel(ZControl* parent, const ZString& name, ZAdapterEditor& editor);

 private:
  ZGuiTimer tick;
  ZViewLink link;
};
