#pragma once

#include <optional>

#include "gfx/style_enums.h"

/// While it lives, all windows show one cursor, or without one their own again, as above a running job. The newest
/// scope counts. They may end in any order: a job can be done before the help that was opened meanwhile is closed.
class ZCursorScope {
 public:
  explicit ZCursorScope(std::optional<ZStdCursor> cursor);
  ~ZCursorScope();
  ZCursorScope(const ZCursorScope&) = delete;
  ZCursorScope& operator=(const ZCursorScope&) = delete;

 private:
  ZCursorScope* older;
  int before;  // the cursor that the end of the scope brings back
};
