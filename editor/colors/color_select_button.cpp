#include "editor/colors/color_select_button.h"

#include "core/base/exception.h"
#include "editor/colors/color_editor.h"
#include "gui/base/open_dialogs.h"
#include "gui/dialogs/button_rows.h"
#include "gui/widgets/button.h"

ZColorSelectButton::ZColorSelectButton(ZControl* parent, const ZString& name, const ZValueStorage<ZColor>& color)
    : ZColorButton(parent, name, color) {
  OnClicked.AddHandler(this, [this](auto&) { ShowEditor(); });
}

void ZColorSelectButton::ShowEditor() {
  const ZColor original = GetSwatchColor();
  auto window = std::make_unique<ZColorEditor>(nullptr, Name + "Editor", original);
  ZColorEditor& editor = *window;
  AddOkCancelButtons(editor).first->SetFocus();  // else Enter would take the first colour of the palette
  editor.SetControlType(ZControlType::Window);
  editor.SetCaptionType(ZCaptionType::Large);
  editor.TopLevel.InitializeWindow(this, Translate("Select a color"));
  editor.TopLevel.CloseOnDeactivate = false;  // the user may look at the colour in another window before "Ok"
  editor.TopLevel.PrepareForDisplay();
  editor.SetColor(original);  // in place of the one that the window's state has brought along
  const auto shown = std::make_shared<ZColor>(original);
  editor.OnNotify.AddHandler(this, [=, this, &editor](auto&) { TakeColor(*shown = editor.GetEditedColor()); });
  ShowDialog(*this, std::move(window), [=, this, &editor](int result) {
    // A colour that a preset or the host has brought meanwhile stays.
    if (GetSwatchColor() == *shown) TakeColor(result == ZResult::Ok ? editor.GetEditedColor() : original);
  });
}

void ZColorSelectButton::TakeColor(ZColor next) {
  SetColor(next);
  PostNotify();
}
