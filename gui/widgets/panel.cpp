/*
 * Sets up controls that stay out of the user's way: they take no focus and serve to group others
 * or to keep a gap.
 */
#include "gui/widgets/panel.h"

#include "gui/base/style.h"

void InitializePassiveControl(ZControl& control, ZControlType type) {
  control.TabStop = false;
  control.Transparent = true;
  control.SetControlType(type);
  // Comes after the type, because the style is handed the control to choose a size for it.
  control.Size = control.GetStyle().GetDefaultControlSize(control);
}

ZPanel::ZPanel(ZControl* parent, const ZString& name, bool border) : ZControl(parent, name) {
  InitializePassiveControl(*this, border ? ZControlType::Panel : ZControlType::Empty);
}

ZContainer::ZContainer(ZControl* parent, const ZString& name) : ZPanel(parent, name, false) {
  NoOwnHelp = true;
}

ZSpacer::ZSpacer(ZControl* parent, const ZString& name, ZPoint size) : ZControl(parent, name) {
  TabStop = false;
  SetControlType(ZControlType::Empty);
  MinClientSize = size;
  LayoutRatio = {};
}
