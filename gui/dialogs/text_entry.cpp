#include "gui/dialogs/text_entry.h"

#include "core/xml/xml_item.h"
#include "gui/base/cursor_scope.h"
#include "gui/dialogs/message_box.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/keyboard.h"
#include "gui/widgets/static_controls.h"

ZEditTextDialog::ZEditTextDialog(ZControl* parent, const ZSharedContent& prompt, const ZString& text,
                                 const ZTextEntryOptions& options)
    : ZControl(nullptr, options.multiLine ? "EditDialogMultiLine" : "EditDialog"), multiLine(options.multiLine) {
  TopLevel.InitializeWindow(parent, options.title, true, {}, GetInitialDialogSize(parent));
  SaveSubControlState = AutoDetectMinimalSize = TopLevel.SizesAdapted = false;
  TopLevel.SaveWindowSize = multiLine;  // names have more keys than values, in a window of the same name
  if (options.title.IsEmpty()) {
    SetCaptionType(ZCaptionType::None);
    TopLevel.DragByCaptionOnly = false;
  }
  auto& buttons = AddLayout<ZLayoutBottom>();

  ZStatic* label = prompt->IsEmpty() ? nullptr : &Add<ZStatic>("Info", prompt, true);
  if (label) label->LayoutBorder = {ScaleX(5), options.multiLine ? 0 : ScaleY(10)};
  edit = options.multiLine ? &Add<ZMultiLineEdit>("Editor", text, false) : &Add<ZEdit>("Editor", text, false);
  edit->SetFilter(*options.filter);
  edit->LayoutBorder.y = ScaleY(5);
  if (options.password) edit->MaskCharacter = u'\u25CF';
  ZControl& keyboard = edit->CreateKeyboard(*this);

  if (options.multiLine) {
    TopLevel.CloseOnDeactivate = false;  // a click into the host must not throw a long text away
    edit->MinClientSize = {200, 200};
    if (label) label->MinClientSize.y = 30;  // a column keeps no border above and below a fixed control
    auto& column = AddLayout<ZLayoutVertical>();
    for (ZControl* control : std::initializer_list<ZControl*>{label, edit, &keyboard}) {
      if (!control) continue;
      if (control != edit) control->LayoutRatio.y = 0;
      column.PrepareControl(*control);
    }
  } else {
    SetClientControl(label);
    AddLayout<ZLayoutBottom>().PrepareControl(keyboard);
    AddLayout<ZLayoutBottom>().PrepareControl(*edit);
    edit->SelectAll();
  }

  auto& ok = buttons.Add<ZButton>("Ok", ZStdIcon::Ok);
  ok.ModalValue = ZResult::Ok;
  ok.SetDefault();
  if (options.withCancel) buttons.Add<ZButton>("Cancel", ZStdIcon::Cancel).ModalValue = ZResult::Cancel;
  edit->SetFocus();
}

std::optional<ZString> ZEditTextDialog::Execute(ZControl* parent, const ZSharedContent& prompt, const ZString& text,
                                                ZTextEntryOptions options) {
  const ZCursorScope ownCursors(std::nullopt);
  options.multiLine = false;
  ZEditTextDialog dialog(parent, prompt, text, options);
  if (dialog.TopLevel.ShowModal(parent) != ZResult::Ok) return std::nullopt;
  return dialog.edit->GetText();
}

std::unique_ptr<ZEditTextDialog> ZEditTextDialog::ExecuteModeless(ZControl* parent, const ZSharedContent& prompt,
                                                                  const ZString& text, ZEventTarget* target,
                                                                  std::function<void(const ZString&)> onText,
                                                                  ZTextEntryOptions options) {
  const ZCursorScope ownCursors(std::nullopt);
  options.multiLine = true;
  auto dialog = std::make_unique<ZEditTextDialog>(parent, prompt, text, options);
  dialog->OnText.AddHandler(target, [onText = std::move(onText)](ZOnStringParams& params) { onText(params.text); });
  dialog->TopLevel.ShowModeless(parent);
  return dialog;
}

bool ZEditTextDialog::SaveState(ZXMLItem& item) {
  const bool worthKeeping = ZControl::SaveState(item);
  if (!multiLine) item.RemoveAttribute("windowsizey");
  return worthKeeping;
}

void ZEditTextDialog::OnHide() {
  const ZControlRef<> self = this;
  ZControl::OnHide();
  if (!self) return;
  const ZString text = edit->GetText();
  // With Yes, a click elsewhere has closed it. Letters alone may have been meant for the host, as "m" to mute a track.
  const bool hasDigit = text.ToUTF8().find_first_of("0123456789") != std::string::npos;
  if (TopLevel.ModalResult == ZResult::Ok || (TopLevel.ModalResult == ZResult::Yes && hasDigit))
    OnText.Fire({{nullptr, this}, text});
}
