// Input as controls receive it.
#pragma once

#include <cstdint>

#include "core/base/geometry.h"

class ZControl;
class ZMenu;

/// Mouse buttons and modifier keys that are down; the bits of ZSystemEvent::Keys.
namespace ZKeys {
enum : uint8_t { LeftButton = 1, MiddleButton = 2, RightButton = 4, Ctrl = 16, Alt = 32, Shift = 64 };
inline constexpr uint8_t Modifiers = Ctrl | Alt | Shift;
}  // namespace ZKeys

/// Virtual key codes. Digits and letters have the ASCII codes of '0' to '9' and 'A' to 'Z'.
namespace ZKeyCode {
enum : uint32_t {
  Backspace = 8,
  Tab = 9,
  Enter = 13,
  Shift = 16,
  Ctrl = 17,
  Alt = 18,
  Escape = 27,
  Space = 32,
  PageUp = 33,
  PageDown = 34,
  End = 35,
  Home = 36,
  Left = 37,
  Up = 38,
  Right = 39,
  Down = 40,
  Insert = 45,
  Delete = 46,
  Keypad0 = 96,
  Multiply = 106,
  Add = 107,
  Subtract = 109,
  Decimal = 110,
  Divide = 111,
  F1 = 112,
};
}

/// How a mouse button or a key went down.
struct ZPress {
  uint64_t number = 0;  // each press of a button has its own, but both halves of a double click share one
  uint8_t button = 0;   // 0 for a key
  uint8_t keys = 0;     // ZKeys that were down then
};

struct ZSystemEvent {
  enum Kind : uint8_t {
    LeftDown,
    RightDown,
    MiddleDown,
    LeftUp,
    RightUp,
    MiddleUp,
    LeftDoubleClick,  // takes the place of the second press, and comes again as a press when no control uses it
    RightDoubleClick,
    MiddleDoubleClick,
    MouseMove,
    MouseWheel,
    MouseEnter,
    MouseLeave,  // also when the mouse capture is lost
    KeyDown,
    KeyUp,
    Character,
    FocusGained,
    FocusLost,
    WindowFocus,
    CollapseChanged,
    Hidden,
    MenuClosed,
  };

  Kind Type = MouseMove;
  int X = 0, Y = 0;  // the pointer, in window coordinates: see ZControl::ToControl
  uint8_t Keys = 0;  // ZKeys
  uint32_t KeyCode = 0;
  bool Repeat = false;              // KeyDown: the key is being held
  char16_t Char = 0;                // Character: one UTF-16 unit, so a surrogate pair takes two events
  int WheelDelta = 0;               // 120 a notch, positive away from the user
  ZPress Press;                     // mouse: the last one, of any button; KeyUp: that of the key
  bool Activated = false;           // WindowFocus: gained or lost
  ZControl* OtherWindow = nullptr;  // WindowFocus, lost: the window of ours that gets the focus
  ZMenu* Menu = nullptr;            // MenuClosed
  int MenuCode = 0;                 // MenuClosed: ZResult::Ok when an item was chosen, else ZResult::Cancel

  ZPoint Pos() const { return {X, Y}; }
  bool Ctrl() const { return Keys & ZKeys::Ctrl; }
  bool Alt() const { return Keys & ZKeys::Alt; }
  bool Shift() const { return Keys & ZKeys::Shift; }
  /// The modifiers of a click: those of its press and of its release, since either may be let go first.
  uint8_t ClickKeys() const { return (Keys | Press.keys) & ZKeys::Modifiers; }
  bool IsMouse() const { return Type <= MouseLeave; }
  bool IsPress() const { return Type <= MiddleDown; }
  bool IsRelease() const { return Type >= LeftUp && Type <= MiddleUp; }
  bool IsDoubleClick() const { return Type >= LeftDoubleClick && Type <= MiddleDoubleClick; }
  bool IsKey() const { return Type >= KeyDown && Type <= Character; }
};

/// Whole notches of the wheel; part of a notch counts as one.
inline int GetWheelSteps(const ZSystemEvent& event) {
  const int notches = event.WheelDelta / 120;
  return notches != 0 ? notches : (event.WheelDelta > 0) - (event.WheelDelta < 0);
}
