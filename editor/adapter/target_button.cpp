/*
 * Puts a pencil button inside a button and lets both open one menu: a right click on the outer
 * button, or either click on the pencil, calls showMenu with the clicked control.
 */
#include "editor/adapter/target_button.h"

#include "core/base/exception.h"
#include "gui/layouts/strip_layout.h"

ZTargetButton::ZTargetButton(ZControl* parent, const ZString& name, const std::function<void(ZControl&)>& showMenu)
    : ZButton(parent, name), pencil(AddLayout<ZLayoutRight>().Add<ZButton>("Menu", ZStdIcon::Pencil)) {
  SaveSubControlState = false;
  pencil.SetButtonLook(false);
  OnRightClick.AddHandler(this, [=, this](auto&) { showMenu(*this); });
  for (auto* event : {&pencil.OnClicked, &pencil.OnRightClick})
    event->AddHandler(this, [=, this](auto&) { showMenu(pencil); });
}

void ZTargetButton::Describe(const ZString& help, const ZString& pencilHelp, bool documented) {
  SetHelp(help);
  pencil.SetHelp(pencilHelp);
  InParentHelp = pencil.InParentHelp = documented;
}

void ZTargetButton::ShowTitle(const ZString& title, bool learning) {
  ZSharedContent next(learning ? Translate("REC") : title);
  if (learning) next.Edit().font = ZStdFont::Bold;
  // Comparing text and font skips repeated calls, yet a target titled REC still turns bold when
  // learning starts.
  if (next->text != Content->text || next->font != Content->font) SetContent(next);
}
