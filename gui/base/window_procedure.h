// The inside of the window system: what it keeps for all windows and for each, and how native events become the events
// of controls. Only the window system's own sources include this.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "gui/base/control.h"
#include "gui/base/gui_timer.h"
#include "platform/window.h"

class ZWindowDescriptor;
class ZWindows;

struct ZWindowSystemState final : DisplayEvents {
  ZWindowSystemState(ZWindows& windows, std::unique_ptr<NativeDisplay> display);

  void Use(std::unique_ptr<NativeDisplay> opened);
  /// Changes the record of the active window, and tells the old and the new one. Null for none.
  void SetActive(ZControl* window);
  /// The user has turned to another window, or with null to another program. False when the active one keeps the focus.
  bool LeaveActiveWindow(ZControl* other);
  /// Whether the active window is a menu of this one. Menus leave the display's focus to their owners.
  bool HasActiveMenu(const ZControl* window) const;
  void SetCaptured(ZControl* window);
  /// Takes the mouse capture from the window that has it.
  void BreakCapture();
  /// Drops a window from the records of focus and capture, without events to it.
  void Forget(ZControl& window);

  /// Whether the mouse input comes so soon after a window was hidden that it may have been meant for that window, or
  /// has itself closed it. Who closes a dialog with Enter can click beside it at once.
  bool MayMeanHiddenWindow(ZWindowDescriptor& window, const RawInput& input) const;
  /// Whether the first half of a double click at a point has moved away what it was on, as the arrows of a panel do. The
  /// second half isn't meant for what has come there.
  bool HasPressedMovedFrom(ZPoint point) const;

  void AnyPress(WindowEvents* underPointer) override;
  void FocusMoved(WindowEvents* window) override;

  ZWindows& windows;
  /// The last one is in use. Those before it have ended; windows that nobody has closed yet still belong to them.
  std::vector<std::unique_ptr<NativeDisplay>> displays;
  std::atomic<NativeDisplay*> display;  // any thread may wake it

  bool mouseInput = true, keyboardInput = true;
  ZControl* active = nullptr;
  ZControl* captured = nullptr;
  bool lastInputWasKey = false;  // of keys and presses of mouse buttons
  bool userIsElsewhere = false;  // the last press or change of focus went to another program
  bool pressWasBlocked = false;  // the press that is on its way found its window blocked by a dialog
  bool rightIsMeant = true;      // the last press of the right button came without the left one
  uint64_t inputCount = 0;       // so far; the count is each input's number
  uint64_t presentInput = 0;     // the number of the input that is being handled; 0 for none
  ZPress lastPress;              // of a mouse button
  ZControlRef<> pressed;         // what it was on, or the first half of a double click, unless that was ignored,
  ZPoint pressPoint;             // and where in its window
  struct {
    ZRect area;                 // on the screen
    uint64_t closingInput = 0;  // the number of the input that has closed the window; 0 for none
  } lastHidden;
  /// For each key that is down: the window that got its KeyDown, and the ZKeys then.
  std::map<uint32_t, std::pair<ZControlRef<>, uint8_t>> heldKeys;
  std::map<const ZControl*, ZGuiTimer> timers;
  ZControlRef<> modalWindow;
  bool quit = false;
};

/// The native side of one window, and its window procedure.
class ZWindowDescriptor final : public ZNativeWindow, public WindowEvents {
 public:
  ZWindowDescriptor(ZWindowSystemState& system, ZControl& window, bool application);

  /// Null for a control that has no native window.
  static ZWindowDescriptor* Of(const ZControl& window) {
    return static_cast<ZWindowDescriptor*>(window.TopLevel.Native.get());
  }
  static ZControl* WindowOf(WindowEvents* events) {
    return events ? &static_cast<ZWindowDescriptor*>(events)->window : nullptr;
  }

  /// Whether something is out of date, and would be seen.
  bool WantsPaint();
  /// Lets the controls paint what is pending, and copies that and the exposed areas to the screen.
  void PaintWindow();
  /// Tells the system whether files can be dropped on the window. Controls may accept them at any time.
  void UpdateFileDrops();

  bool Input(const RawInput& input) override;
  bool EditsText() override;
  void PointerLeft() override;
  void CloseRequest() override;
  void Moved(NativeBox box) override;
  void Exposed(NativeBox box) override;
  void Gone() override;
  bool TakesFiles() override { return window.FindDropTarget(); }
  bool Dropped(const std::vector<std::string>& paths) override;

  ZWindowSystemState& system;
  ZControl& window;
  const bool application;
  const std::unique_ptr<NativeWindow> native;

  bool shown = false;
  uint32_t shownAt = 0;  // by the display's clock
  bool paintRequested = false;
  bool maximized = false;
  ZRect restoredRect;  // from before Maximize
  bool inModalLoop = false;
  bool endModalLoop = false;

 private:
  bool MouseInput(const RawInput& input);
  bool AdmitsMouse(const RawInput& input);
  bool KeyDown(const RawInput& input);
  bool KeyUp(const RawInput& input);
  ZSystemEvent MakeKeyEvent(ZSystemEvent::Kind type, const RawInput& input, const ZControl& target);

  ZRect exposed;
  bool acceptsFiles = false;
};

inline NativeBox ToBox(const ZRect& rect) {
  return {rect.left, rect.top, rect.Width(), rect.Height()};
}
inline ZRect ToRect(const NativeBox& box) {
  return ZRect::FromSize({box.x, box.y}, {box.width, box.height});
}
