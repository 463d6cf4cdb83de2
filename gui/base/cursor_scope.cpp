/*
 * Links the living scopes from newest to oldest; a scope that ends beneath a newer one leaves the
 * cursor alone and hands that one its own saved override.
 */
#include "gui/base/cursor_scope.h"

#include "gui/base/window_system.h"

namespace {

ZCursorScope* newest = nullptr;

}  // namespace

ZCursorScope::ZCursorScope(std::optional<ZStdCursor> cursor)
    : older(newest), before(WindowSystem().GetCursorOverride()) {
  newest = this;
  SetCursorOverride(cursor ? static_cast<int>(*cursor) : -1);
}

ZCursorScope::~ZCursorScope() {
  if (newest == this) {
    newest = older;
    SetCursorOverride(before);
    return;
  }
  ZCursorScope* newer = newest;
  while (newer->older != this) newer = newer->older;
  newer->older = older;
  newer->before = before;
}
