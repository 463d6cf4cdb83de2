#pragma once

#include "gfx/style_enums.h"
#include "gui/base/window_system.h"

/// All windows show the wait cursor while it lives.
class ZWaitCursor {
 public:
  ZWaitCursor() { SetCursorOverride(static_cast<int>(ZStdCursor::Wait)); }
  ~ZWaitCursor() { SetCursorOverride(before); }
  ZWaitCursor(const ZWaitCursor&) = delete;
  ZWaitCursor& operator=(const ZWaitCursor&) = delete;

 private:
  const int before = WindowSystem().GetCursorOverride();
};
