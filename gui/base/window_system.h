// The only place where the GUI touches native windows: what controls ask of them, and the loops that deliver their
// events. Rectangles are inclusive. GUI thread.
#pragma once

#include <cstdint>
#include <memory>

#include "core/base/geometry.h"

class NativeDisplay;
class ZAlphaMask;
class ZBitmap;
class ZControl;
class ZStyle;
class ZWindows;
struct ZCursor;
struct ZWindowSystemState;

/// Every new window copies this into CloseOnDeactivate.
inline bool CloseOnDeactivateDefault = false;
/// The pointer is never moved by the program.
inline bool TabletMode = false;

/// Operations on a control that has no native window do nothing.
class ZWindowSystem {
 public:
  enum Capabilities { ReportsPointerLeave = 1, ResizesLive = 2 };
  struct Description {
    const char* name;
    const char* credits;
  };

  ZWindowSystem(ZWindows& windows, std::unique_ptr<NativeDisplay> display);
  ~ZWindowSystem();

  static int GetCapabilities() { return ReportsPointerLeave | ResizesLive; }
  static Description GetDescription() { return {"X11 native window-system", "Tarnwell"}; }
  NativeDisplay& GetDisplay();
  /// Opens the user's display anew when it has ended, for the windows that are made from then on. False without one.
  bool KeepDisplayOpen();
  /// Switches the delivery of mouse and keyboard input to all windows on or off.
  void SetInputHandling(bool mouse, bool keyboard);

  // Windows (window_system.cpp).

  /// Sets TopLevel.Native, hidden, from the window's Caption, Pos and Size, and lists the window.
  void CreateWindow(ZControl& window, bool application);
  /// Called while the window is being destroyed: sends it no events.
  void DestroyWindow(ZControl& window);
  /// The window has got another owner.
  void SetOwner(ZControl& window);
  void AttachToNativeParent(ZControl& window, uintptr_t parent);
  uintptr_t GetNativeHandle(const ZControl& window);
  void SetTitle(ZControl& window);

  /// On the screen. Moves and sizes the native window only: the caller has stored Pos and Size. An embedded window is
  /// never moved.
  void SetWindowRect(ZControl& window, const ZRect& rect);
  ZRect GetWindowRect(const ZControl& window);
  /// The window keeps the pixels that the mask covers by 100 or more.
  void SetWindowShape(ZControl& window, const ZAlphaMask& mask);
  /// Of the monitor nearest to a point on the screen, or of the primary monitor.
  ZRect GetWorkArea(ZPoint point);
  ZRect GetWorkArea();
  /// Of all monitors together.
  ZPoint GetScreenSize();
  /// Moves the window onto the work area. The window manager's own maximized state is never used.
  void Maximize(ZControl& window);
  void Restore(ZControl& window);
  void Minimize(ZControl& window);
  bool IsMaximized(const ZControl& window);
  bool IsMinimized(const ZControl& window);

  void Show(ZControl& window);
  /// Ends the window's modal loop with Cancel. Presses are swallowed for the next 100 ms.
  void Hide(ZControl& window);
  bool IsVisible(const ZControl& window);
  /// False also while a host or a window manager has hidden it.
  bool CanBeSeen(const ZControl& window);
  /// Takes the mouse capture from the window that has it (OnMouseLeave), and sends WindowFocus to the old and the new
  /// window. A hidden window cannot be activated.
  void Activate(ZControl& window);
  /// The active window; null while another program's is.
  ZControl* GetForegroundControl();
  /// Whether the last press or change of focus went to another program, and no window was activated since.
  bool IsUserElsewhere() const;
  /// Whether the user's last input was a key, and no press of a mouse button.
  bool WasLastInputKey() const;
  /// A host has passed a key on, which no window of ours got.
  void NoteKeyFromHost();

  // Painting.

  /// The window's Renderer has pending areas. They are painted when no input waits and the window can be seen.
  void RequestPaint(ZControl& window);
  /// Paints them now.
  void UpdateWindow(ZControl& window);
  /// The window's picture, up to date and opaque.
  ZBitmap CaptureWindowImage(ZControl& window);
  /// On the screen. Drawing the same frame again erases it.
  void DrawDragFrame(const ZRect& rect);
  /// Calls the control's Refresh at this period; 0 stops.
  void SetTimer(ZControl& control, int milliseconds);

  // The pointer.

  /// Releasing sends no event. A window whose capture is taken away gets OnMouseLeave.
  void SetMouseCapture(ZControl& window, bool capture);
  /// The window that has the capture, from the press of a button to its release. Null for none.
  const ZControl* GetMouseCapture();
  /// Ends the drag of that window, which gets OnMouseLeave.
  void BreakMouseCapture();
  /// Throws "Could not create system cursor.".
  void SetCursor(ZControl& window, const ZCursor& cursor);
  /// The ZStdCursor that all windows show; -1 for none.
  int GetCursorOverride();
  ZPoint GetScreenCursorPosition();
  /// In window coordinates.
  ZPoint GetCursorPosition(const ZControl& window);
  /// True when the pointer then stands there.
  bool SetCursorPosition(ZControl& window, ZPoint point);
  /// ZKeys bits.
  uint8_t GetKeyState();

  // Loops (message_loop.cpp). They deliver input first, posted events after each input, and timers and one paint when
  // no input waits. None of them throws: what a handler throws is shown in an error box.

  /// Delivers what waits, at most 1024 native events, and returns their number. For jobs that keep the GUI alive while
  /// they work; see ZLoopScope.
  int ProcessMessages();
  void RunModalLoop(ZControl& window);
  /// The first result stays. A result of 0 ends the loop too.
  void EndModal(ZControl& window, int result);
  /// The window of the innermost modal loop; null outside of one.
  ZControl* GetModalWindow();
  /// Until PostQuit, or the end of the GUI thread.
  void RunMessageLoop();
  /// Ends RunMessageLoop and the modal loops inside it.
  void PostQuit();

 private:
  std::unique_ptr<ZWindowSystemState> state;
};

/// Both exist as long as any control does.
ZWindowSystem& WindowSystem();
ZStyle& DefaultStyle();

/// Makes all windows show a ZStdCursor, until it is cleared.
void SetCursorOverride(int cursor);
inline void ClearCursorOverride() {
  SetCursorOverride(-1);
}
