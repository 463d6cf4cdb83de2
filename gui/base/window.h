#pragma once

#include "gui/base/control.h"

/// A plain top-level window. Its name is that of its state file.
///
///     ZWindow window("EqSettings");
///     window.InitializeWindow(&editor, "Settings");
///     ...
///     CreateOkCancelButtons(window, true);    // gui/dialogs/button_rows.h
///     if (window.ShowModal(&editor) == ZResult::Ok) ...
class ZWindow : public ZControl {
 public:
  explicit ZWindow(const ZString& name = ZString()) : ZControl(nullptr, name) {}
};
