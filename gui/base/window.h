#pragma once

#include "gui/base/control.h"

/// A plain top-level window. Its name is that of its state file.
///
///     auto window = std::make_unique<ZWindow>("EqSettings");
///     window->TopLevel.InitializeWindow(&editor, "Settings");
///     ...
///     CreateOkCancelButtons(*window, true);    // gui/dialogs/button_rows.h
///     ShowDialog(editor, std::move(window), [this](int result) { ... });    // gui/base/open_dialogs.h
class ZWindow : public ZControl {
 public:
  explicit ZWindow(const ZString& name = ZString()) : ZControl(nullptr, name) {}
};
