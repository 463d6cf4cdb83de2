// What controls ask of the native windows. Rectangles are inclusive. GUI thread.
#pragma once

#include <cstdint>

#include "core/base/geometry.h"

class ZControl;
struct ZCursor;
class ZStyle;

/// Every new control copies this into CloseOnDeactivate.
inline bool CloseOnDeactivateDefault = false;
/// The pointer is never moved by the program.
inline bool TabletMode = false;

class ZWindowSystem {
 public:
  virtual ~ZWindowSystem() = default;

  /// Sets window.Native, hidden, from the window's Caption, Pos and Size, and lists the window.
  virtual void CreateWindow(ZControl& window, bool application) = 0;
  /// Called while the window is being destroyed: sends it no events.
  virtual void DestroyWindow(ZControl& window) = 0;
  /// The window's Owner has changed.
  virtual void SetOwner(ZControl& window) = 0;
  virtual void AttachToNativeParent(ZControl& window, uintptr_t parent) = 0;
  virtual void SetTitle(ZControl& window) = 0;

  /// On the screen. Moves and sizes the native window only: the caller has stored Pos and Size. An embedded window is
  /// never moved.
  virtual void SetWindowRect(ZControl& window, const ZRect& rect) = 0;
  virtual ZRect GetWindowRect(const ZControl& window) = 0;
  /// Of the monitor nearest to a point on the screen.
  virtual ZRect GetWorkArea(ZPoint point) = 0;
  virtual void Maximize(ZControl& window) = 0;
  virtual void Restore(ZControl& window) = 0;
  virtual void Minimize(ZControl& window) = 0;
  virtual bool IsMaximized(const ZControl& window) = 0;

  virtual void Show(ZControl& window) = 0;
  virtual void Hide(ZControl& window) = 0;
  virtual bool IsVisible(const ZControl& window) = 0;
  /// Takes the mouse capture from the window that has it (OnMouseLeave), and sends WindowFocus to the old and the new
  /// window.
  virtual void Activate(ZControl& window) = 0;
  virtual void RunModalLoop(ZControl& window) = 0;
  /// The first result stays.
  virtual void EndModal(ZControl& window, int result) = 0;

  /// The window's Renderer has pending areas.
  virtual void RequestPaint(ZControl& window) = 0;
  /// Paints them now.
  virtual void UpdateWindow(ZControl& window) = 0;
  /// Calls the control's Refresh at this period; 0 stops.
  virtual void SetTimer(ZControl& control, int milliseconds) = 0;

  /// Releasing sends no event. A window whose capture is taken away gets OnMouseLeave.
  virtual void SetMouseCapture(ZControl& window, bool capture) = 0;
  virtual void SetCursor(ZControl& window, const ZCursor& cursor) = 0;
  /// The ZStdCursor that all windows show; -1 for none.
  virtual int GetCursorOverride() = 0;
  virtual ZPoint GetScreenCursorPosition() = 0;
  /// In window coordinates.
  virtual ZPoint GetCursorPosition(const ZControl& window) = 0;
  /// True when the pointer then stands there.
  virtual bool SetCursorPosition(ZControl& window, ZPoint point) = 0;
  /// ZKeys bits.
  virtual uint8_t GetKeyState() = 0;
};

/// Both exist as long as any control does.
ZWindowSystem& WindowSystem();
ZStyle& DefaultStyle();
