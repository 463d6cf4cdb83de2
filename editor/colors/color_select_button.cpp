#include "editor/colors/color_select_button.h"

#include "core/base/exception.h"
#include "editor/colors/color_editor.h"
#include "gui/dialogs/button_rows.h"
#include "gui/widgets/button.h"

ZColorSelectButton::ZColorSelectButton(ZControl* parent, const ZString& name, const ZValueStorage<ZColor>& color)
    : ZColorButton(parent, name, color) {
  OnClicked.AddHandler(this, [this](auto&) { ShowEditor(); });
}

void ZColorSelectButton::ShowEditor() {
  const ZColor original = GetSwatchColor();
  ZColorEditor editor(nullptr, Name + "Editor", original);
  AddOkCancelButtons(editor).first->SetFocus();  // else Enter would take the first colour of the palette
  editor.ControlType = ZControlType::Window;
  editor.CaptionType = ZCaptionType::Normal;
  editor.InitializeWindow(this, Translate("Select a color"));
  editor.PrepareForDisplay();
  editor.SetColor(original);  // in place of the one that the window's state has brought along
  ZColor shown = original;
  editor.OnNotify.AddHandler(this, [&](auto&) { TakeColor(shown = editor.GetEditedColor()); });

  const ZControlRef<> self = this;
  const bool accepted = editor.ShowModal(this) == ZResult::Ok;
  // A colour that a preset or the host has brought meanwhile stays.
  if (self && GetSwatchColor() == shown) TakeColor(accepted ? editor.GetEditedColor() : original);
}

void ZColorSelectButton::TakeColor(ZColor next) {
  SetColor(next);
  PostNotify();
}
