/*
 * Each handler is registered with a filter that compares its shortcut with the pressed key, so
 * that Post and IsTaken pick handlers by the same test. The shortcut's own value and data reach
 * the params just before its handler runs.
 */
#include "gui/base/keyboard_event.h"

#include "gui/base/system_event.h"

namespace {

bool Matches(const ZKeyboardShortcut& shortcut, const ZOnKeyboardShortcutParams& pressed) {
  // IsTaken passes its params unmasked, so mouse buttons are dropped here too. With
  // allowMoreModifiers, a shortcut with bits 01 matches pressed 11, but not 10.
  const int modifiers = pressed.modifiers & ZKeys::Modifiers;
  return shortcut.kind == pressed.kind && shortcut.keyCode == pressed.keyCode &&
         (shortcut.allowMoreModifiers ? (shortcut.modifiers & ~modifiers) == 0 : shortcut.modifiers == modifiers);
}

}  // namespace

void ZOnKeyboardShortcut::AddHandler(ZEventTarget* target, const ZKeyboardShortcut& shortcut,
                                     std::function<void(ZOnKeyboardShortcutParams&)> handler) {
  ZEventBase::AddHandler(
      target,
      [shortcut, handler = std::move(handler)](ZEventParams& params) {
        auto& pressed = static_cast<ZOnKeyboardShortcutParams&>(params);
        pressed.value = shortcut.value;
        pressed.data = shortcut.data;
        handler(pressed);
      },
      [shortcut](const ZEventParams& params) {
        return Matches(shortcut, static_cast<const ZOnKeyboardShortcutParams&>(params));
      });
}

bool ZOnKeyboardShortcut::Post(ZEventProcessor& processor, const ZOnKeyboardShortcutParams& params) {
  auto record = std::make_shared<ZOnKeyboardShortcutParams>(params);
  record->modifiers &= ZKeys::Modifiers;
  return Enqueue(processor, record);
}
