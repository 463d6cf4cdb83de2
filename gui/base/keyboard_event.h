#pragma once

#include "core/threads/event.h"

/// A key that a handler waits for.
struct ZKeyboardShortcut {
  uint32_t keyCode = 0;
  uint8_t modifiers = 0;            // ZKeys, without mouse buttons
  bool allowMoreModifiers = false;  // else exactly these
  uint8_t kind = 0;
  uint32_t value = 0;  // handed to the handler, so that one can serve several keys
  uint64_t data = 0;
};

struct ZOnKeyboardShortcutParams : ZEventParams {
  uint32_t keyCode = 0;
  uint8_t modifiers = 0;  // ZKeys; mouse buttons that are down make no difference
  int x = 0, y = 0;       // the pointer's position
  uint8_t kind = 0;       // 1 before the focused control has seen the key, 0 after it has not used it
  uint32_t value = 0;     // of the shortcut
  uint64_t data = 0;
};

/// An event that reaches only the handlers whose shortcut was pressed.
class ZOnKeyboardShortcut : public ZEventBase {
 public:
  ZOnKeyboardShortcut() = default;

  void AddHandler(ZEventTarget* target, const ZKeyboardShortcut& shortcut,
                  std::function<void(ZOnKeyboardShortcutParams&)> handler);
  /// Whether a handler waits for this key.
  bool IsTaken(const ZOnKeyboardShortcutParams& params) const { return IsWanted(params); }
  /// False, and nothing posted, when none does.
  bool Post(ZEventProcessor& processor, const ZOnKeyboardShortcutParams& params);
};
