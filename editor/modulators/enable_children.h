#pragma once

#include <utility>

#include "gui/base/control.h"

/// Lets the contents of a panel follow the switch in its caption. Lays the panel out only when the state changes, so it
/// may be called at every tick.
inline void EnableChildren(ZControl& panel, bool enabled) {
  if (std::exchange(panel.ChildrenEnabled, enabled) != enabled) panel.UpdateLayout();
}
