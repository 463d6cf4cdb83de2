/*
 * Ties the shown button's life to its description, and the enabling of a control's children to a
 * switch.
 */
#include "gui/base/caption_button.h"

#include "gui/base/control.h"

ZCaptionButton::~ZCaptionButton() {
  delete Button.Get();
}

ZCaptionButtonEnable::ZCaptionButtonEnable(ZValueStorage<bool> switchState, ZControl* target)
    : ZCaptionButton("Enable", ZStdIcon::Enable, true, switchState), Target(target) {
  if (!Target) return;
  // Applies the initial state, before any click.
  Target->SetChildrenEnabled(SwitchState.Get());
  OnClick.AddHandler(this, [this](auto&) { Target->SetChildrenEnabled(SwitchState.Get()); });
}
