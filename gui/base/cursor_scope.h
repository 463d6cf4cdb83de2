#pragma once

#include <optional>

#include "gfx/style_enums.h"
#include "gui/base/window_system.h"

/// While it lives, all windows show one cursor, or without one their own again, as above a running job.
class ZCursorScope {
 public:
  explicit ZCursorScope(std::optional<ZStdCursor> cursor) {
    SetCursorOverride(cursor ? static_cast<int>(*cursor) : -1);
  }
  ~ZCursorScope() { SetCursorOverride(before); }
  ZCursorScope(const ZCursorScope&) = delete;
  ZCursorScope& operator=(const ZCursorScope&) = delete;

 private:
  const int before = WindowSystem().GetCursorOverride();
};
