// Modal boxes for notices, errors and questions.
//
//     ZMessageDialogWindow::ShowError(error.message, this);
//     if (ZMessageDialogWindow::ShowQuestion("Delete the preset?", this, false)) ...
//
// A text is shown as plain text, wrapped. `parent` may be null; an empty title gives the default one. Events are
// delivered while a box is open, so hold no lock across the call. GUI thread.
#pragma once

#include <initializer_list>

#include "gui/base/control.h"

class ZMessageDialogWindow : public ZControl {
 public:
  struct Button {
    ZString name;
    ZSharedContent content;
    int result = ZResult::Ok;
  };

  ZMessageDialogWindow(ZControl* parent, const ZString& title, ZSharedContent text, const ZSharedContent& image,
                       std::initializer_list<Button> buttons, int defaultButton);

  static void ShowInformation(const ZSharedContent& text, ZControl* parent, const ZString& title = ZString());
  static void ShowError(const ZSharedContent& text, ZControl* parent, const ZString& title = ZString());
  /// True only for "Yes".
  static bool ShowQuestion(const ZSharedContent& text, ZControl* parent, bool defaultYes = false,
                           const ZString& title = ZString());
};

/// The size at 100 % with which boxes and text entries start: a quarter as wide as the work area of their parent's
/// monitor. The first display gives them their height.
ZPoint GetInitialDialogSize(const ZControl* parent);
