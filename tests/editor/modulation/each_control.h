#pragma once

#include "gui/base/control.h"

/// A control and all that it holds.
inline void ForEachControl(ZControl& root, const std::function<void(ZControl&)>& visit) {
  visit(root);
  for (ZControl* child : root.Children) ForEachControl(*child, visit);
}
