// Controls that only hold other controls, or only take room.
#pragma once

#include "gui/base/control.h"

/// With `border` the style draws a panel; without, nothing is drawn.
class ZPanel : public ZControl {
 public:
  ZPanel(ZControl* parent, const ZString& name, bool border = true);
};

/// An invisible group. Its children's help counts as its parent's.
class ZContainer : public ZPanel {
 public:
  explicit ZContainer(ZControl* parent, const ZString& name = ZString());
};

/// A fixed gap in a layout. `size` is given at 100 %.
class ZSpacer : public ZControl {
 public:
  ZSpacer(ZControl* parent, const ZString& name, ZPoint size);
};

/// Sets a new control up as one that takes no focus and does not react to the mouse, with the style's default size.
void InitializePassiveControl(ZControl& control, ZControlType type);
