/*
 * Adds a bottom layout with standard buttons to a window and answers pointers to the layout and
 * its buttons, which the window's controls keep using.
 */
#include "gui/dialogs/button_rows.h"

#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"

ZButtonRow CreateOkCancelButtons(ZControl& window, bool withCancel) {
  auto& row = window.AddLayout<ZLayoutBottom>();
  auto& ok = row.Add<ZButton>("okbutton", ZStdButton::Ok);
  ok.MinClientSize.y = 20;
  ok.SetDefault();
  return {&row, &ok, withCancel ? &row.Add<ZButton>("cancelbutton", ZStdButton::Cancel) : nullptr};
}

ZButtonRow CreateCloseButton(ZControl& window) {
  auto& row = window.AddLayout<ZLayoutBottom>();
  auto& close = row.Add<ZButton>("closebutton", ZStdButton::Close);
  close.SetDefault();
  return {&row, &close};
}

ZButtonRow AddOkCancelButtons(ZControl& window, bool noDefaultKeys) {
  auto& row = window.AddLayout<ZLayoutBottom>();
  // AddLayout appends, and the first layout lies lowest, so the row has to move to the front.
  window.MoveLastLayoutTo(0);
  const auto add = [&](const char* name, ZStdIcon icon, int result) {
    auto& button = row.Add<ZButton>(name, icon);
    button.ModalValue = result;
    if (!noDefaultKeys) button.SetDefault();
    return &button;
  };
  // A braced list is evaluated from left to right, so Ok enters the row before Cancel.
  return {&row, add("buttonok", ZStdIcon::Ok, ZResult::Ok), add("buttoncancel", ZStdIcon::Cancel, ZResult::Cancel)};
}
