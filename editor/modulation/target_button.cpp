/*
 * Implements a button that leads to a menu and whose title may be longer than its space. The title
 * lives in the button's content: ShowTitle replaces it, the minimal size is capped regardless of
 * it, and Paint shortens it for the width at hand.
 */
#include "editor/modulation/target_button.h"

#include "core/base/exception.h"
#include "gui/base/style.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/check_box.h"

namespace {

constexpr int WidestReservedTitle = 120;  // pixels at 100 %

}  // namespace

ZTargetButton::ZTargetButton(ZControl* parent, const ZString& name, const std::function<void(ZControl&)>& showMenu,
                             const ZString& checkBoxName)
    : ZButton(parent, name),
      CheckBox(checkBoxName.IsEmpty() ? nullptr : &AddLayout<ZLayoutLeft>().Add<ZCheckBox>(checkBoxName)),
      pencil(AddLayout<ZLayoutRight>().Add<ZButton>("Menu", ZStdIcon::Pencil)) {
  SaveSubControlState = false;
  pencil.SetButtonLook(false);
  OnRightClick.AddHandler(this, [=, this](auto&) { showMenu(*this); });
  // The lambdas copy `showMenu`, as the constructor's argument may be gone by the time of a click.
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
  // Frequent calls with an unchanged title cost no new content.
  if (next->text != Content->text || next->font != Content->font) SetContent(next);
}

ZPoint ZTargetButton::GetMinimalContentSize() {
  const ZPoint size = ZButton::GetMinimalContentSize();
  // At 100 %, a content 200 pixels wide asks for 120, and one of 80 keeps its 80.
  return {std::min(size.x, ScaleX(WidestReservedTitle)), size.y};
}

void ZTargetButton::Paint(ZDrawer& drawer) {
  const ZString title = Content->GetText();
  ZSharedContent shown = Content;
  // Each letter takes a pixel at least.
  int length = std::min(title.Length(), BorderRect.Width());
  // Drops one letter per pass until the text fits: "Modulation" is next tried as "Modulatio...".
  // At length 0 the loop ends with the dots alone, even if they are too wide.
  while (length > 0 && shown->ComputeSize(drawer).x > BorderRect.Width())
    shown.Edit().text = title.Mid(0, --length) + "...";
  shown->Draw(drawer, GetStyle().OffsetContentRect(*this, BorderRect));
}
