/*
 * Shows notices, errors and questions in a modal box and answers which button ended it. The static
 * functions differ in title, picture and buttons and meet in ShowBox, which builds the window on
 * the stack and runs it until it closes. The label takes its limits, two thirds of the work area
 * each way, from its window, so the constructor initializes the window first.
 */
#include "gui/dialogs/message_box.h"

#include "core/base/exception.h"
#include "gfx/line_breaker.h"
#include "gui/base/cursor_scope.h"
#include "gui/base/window_system.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/static_controls.h"

namespace {

constexpr uint8_t OneLine = ZTextFlags::Middle | ZTextFlags::SingleLine;

/// A label that breaks a very long word, such as a path, rather than grow beyond the screen.
class ZMessageLabel final : public ZStatic {
 public:
  using ZStatic::ZStatic;

  // In a work area 1920 wide, a line of 3000 pixels gets the width 1280 and the height it needs
  // when wrapped to that.
  ZPoint GetMinimalContentSize() override {
    const ZPoint size = ZStatic::GetMinimalContentSize();
    const int limit = GetWidthLimit();
    return size.x <= limit ? size : ZPoint{limit, ComputePlasticSize(false, limit)};
  }
  // With `vertical` the answer is a width, otherwise the height for the limited width.
  int ComputePlasticSize(bool vertical, int size) override {
    return vertical ? std::min(ZStatic::ComputePlasticSize(true, size), GetWidthLimit())
                    : ZStatic::ComputePlasticSize(false, std::min(size, GetWidthLimit()));
  }

  /// Leaves out the end of a text that would push the buttons off the screen, such as a server's whole error page.
  void FitOnScreen() {
    ZContentData message = *GetContent();
    const ZString whole = message.GetText();
    const int highest = Window->GetWorkArea().Height() * 2 / 3;
    // Each cut starts from the whole text, so the dots don't pile up: 1000 characters become 750,
    // 562, 421 and so on. At length 0 only the dots are left, and the loop ends whatever their
    // height.
    for (int length = whole.Length(); length > 0 && ComputePlasticSize(false, GetWidthLimit()) > highest;) {
      length = length * 3 / 4;
      message.text = whole.Mid(0, length) + "...";
      SetContent(message);
    }
  }

 private:
  int GetWidthLimit() const { return Window->GetWorkArea().Width() * 2 / 3; }
};

ZSharedContent MakeButtonContent(const char* text, ZStdIcon icon) {
  return ZContentData{.text = Translate(text), .textFlags = OneLine, .image = icon};
}

int ShowBox(ZControl* parent, const ZString& title, const char* defaultTitle, const ZSharedContent& text,
            ZStdBitmap image, std::initializer_list<ZMessageDialogWindow::Button> buttons, int defaultButton = 0) {
  const ZCursorScope ownCursors(std::nullopt);
  ZMessageDialogWindow box(parent, title.IsEmpty() ? Translate(defaultTitle) : title, text,
                           ZContentData{.image = image}, buttons, defaultButton);
  return box.TopLevel.ShowModal(box.TopLevel.GetOwner());
}

}  // namespace

ZPoint GetInitialDialogSize(const ZControl* parent) {
  const ZRect area = parent ? parent->Window->GetWorkArea() : WindowSystem().GetWorkArea();
  const int width = area.Width() / 4;
  // A work area 1920 wide gives 480. At 150 %, ScaleX(1000) is 1500 and the answer 320, which
  // scales back to 480. Asking for 1000 rather than 1 keeps the fraction of the scale.
  return {parent ? width * 1000 / parent->ScaleX(1000) : width, 1};  // the window scales it again
}

ZMessageDialogWindow::ZMessageDialogWindow(ZControl* parent, const ZString& title, ZSharedContent text,
                                           const ZSharedContent& image, std::initializer_list<Button> buttons,
                                           int defaultButton)
    : ZControl(nullptr) {
  TopLevel.InitializeWindow(parent, title, true, {}, GetInitialDialogSize(parent));
  TopLevel.ResizableX = TopLevel.ResizableY = false;
  TopLevel.AutoSaveState = AutoDetectMinimalSize = TopLevel.SizesAdapted = TopLevel.CloseOnDeactivate = false;
  SetShowHelp(0);

  ZContentData& message = text.Edit();
  message.alignment = ZAlignment::LeftCenter;
  // Only this exact combination is replaced, to let the text wrap; other flags stay as the caller
  // set them.
  if (message.textFlags == OneLine) message.textFlags = ZTextFlags::Middle;
  auto& label = Add<ZMessageLabel>("Info", text, true);
  label.PlasticAdaptSize = true;
  label.LayoutBorder = {ScaleX(10), ScaleY(10)};
  // Measures the label, so its text, flags and window must be set up by now.
  label.FitOnScreen();
  SetClientControl(&label);

  auto& row = AddLayout<ZLayoutBottom>();
  for (int index = 0; const Button& description : buttons) {
    auto& button = row.Add<ZButton>(description.name, description.content);
    button.ModalValue = description.result;
    // A `defaultButton` outside the list leaves the box without a default button.
    if (index++ != defaultButton) continue;
    button.SetDefault();
    button.SetFocus();
  }
  AddLayout<ZLayoutLeft>().Add<ZStatic>("Image", image);
}

void ZMessageDialogWindow::ShowInformation(const ZSharedContent& text, ZControl* parent, const ZString& title) {
  ShowBox(parent, title, "Information", text, ZStdBitmap::Notice, {{"okbutton", ZStdIcon::Ok}});
}

void ZMessageDialogWindow::ShowError(const ZSharedContent& text, ZControl* parent, const ZString& title) {
  ShowBox(parent, title, "Error", text, ZStdBitmap::Exclamation,
          {{"closebutton", MakeButtonContent("Close", ZStdIcon::Close)}});
}

bool ZMessageDialogWindow::ShowQuestion(const ZSharedContent& text, ZControl* parent, bool defaultYes,
                                        const ZString& title) {
  // Any result but Yes counts as no. Index 1, "No", has the focus unless `defaultYes` is set.
  return ShowBox(parent, title, "Question", text, ZStdBitmap::Question,
                 {{"yesbutton", MakeButtonContent("Yes", ZStdIcon::Ok), ZResult::Yes},
                  {"nobutton", MakeButtonContent("No", ZStdIcon::Close), ZResult::No}},
                 defaultYes ? 0 : 1) == ZResult::Yes;
}
