// Native windows, and the connection to the display that shows them. GUI thread only, except NativeDisplay::WakeUp.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct NativePoint {
  int x = 0, y = 0;
  friend bool operator==(const NativePoint&, const NativePoint&) = default;
};

struct NativeBox {
  int x = 0, y = 0, width = 0, height = 0;

  bool Contains(NativePoint p) const { return p.x >= x && p.x < x + width && p.y >= y && p.y < y + height; }
  friend bool operator==(const NativeBox&, const NativeBox&) = default;
};

/// Pixels of four bytes (blue, green, red, alpha), row after row from the top. Not owned.
struct NativePixels {
  const void* data = nullptr;
  int width = 0, height = 0;
};

/// One action of the mouse or the keyboard.
struct RawInput {
  enum class Type { Press, Release, DoubleClick, Move, Wheel, KeyDown, KeyUp };
  enum Keys : uint8_t { Left = 1, Middle = 2, Right = 4, Ctrl = 16, Alt = 32, Shift = 64 };

  Type type = Type::Move;
  NativePoint position;  // of the pointer, in the window
  uint8_t keys = 0;      // the buttons and modifiers that are down after the action
  uint8_t button = 0;    // Press, Release, DoubleClick: Left, Middle or Right
  int wheel = 0;         // 120 a notch, positive away from the user
  uint32_t keyCode = 0;  // virtual key code; 0 for a key that only types
  bool repeat = false;   // KeyDown: the key is being held
  std::u16string text;   // KeyDown: what the key types
};

/// What happens to a window. A call may run a nested loop, and may destroy the window.
class WindowEvents {
 public:
  /// Answers whether the input was used. An embedded window hands unused keys on to the host.
  virtual bool Input(const RawInput& input) = 0;
  /// Whether keys go into a text. Only then do accents and input methods compose; other keys arrive one by one, so that
  /// the host can compose its own texts.
  virtual bool EditsText() = 0;
  /// Never while a button is down.
  virtual void PointerLeft() = 0;
  virtual void CloseRequest() = 0;
  /// Somebody else moved or resized the window. `box` is on the screen.
  virtual void Moved(NativeBox box) = 0;
  /// This part of the window has lost its pixels.
  virtual void Exposed(NativeBox box) = 0;
  /// The host has destroyed its window, and ours with it. The next SetParent or Show makes a new one.
  virtual void Gone() = 0;
  /// Files are being dragged over the window. Answers whether they may be dropped at the pointer.
  virtual bool TakesFiles() = 0;
  /// Files were dropped at the pointer. Answers whether they were taken.
  virtual bool Dropped(const std::vector<std::string>& paths) = 0;

 protected:
  ~WindowEvents() = default;
};

/// What happens to the display as a whole. A null window is one of another program, or the desktop.
class DisplayEvents {
 public:
  /// A button went down anywhere on the screen. Comes before the window's own event.
  virtual void AnyPress(WindowEvents* underPointer) = 0;
  /// The keyboard focus has settled on this window.
  virtual void FocusMoved(WindowEvents* window) = 0;

 protected:
  ~DisplayEvents() = default;
};

/// The image of a pointer, prepared for one display. It may outlive the display.
class NativeCursor {
 public:
  virtual ~NativeCursor() = default;
};

/// A window without decorations. It starts hidden and must be destroyed before its display.
class NativeWindow {
 public:
  enum class Kind {
    Application,  // has an entry in the task bar, unless another window owns it
    Tool,         // a dialog, kept above its owner
    Popup,        // a menu: placed to the pixel, unknown to the window manager
  };

  virtual ~NativeWindow() = default;

  /// The system's number of the window.
  virtual uintptr_t GetHandle() = 0;
  /// Embeds the window at the top left of a host's window; 0 takes it out, without waiting for that. The host may
  /// destroy its own at any time.
  virtual void SetParent(uintptr_t parent) = 0;
  /// The shown window that this one stays above, or null.
  virtual void SetOwner(NativeWindow* owner) = 0;
  /// Without `takesKeyboard`, a window manager leaves the keyboard where it is.
  virtual void Show(Kind kind, bool takesKeyboard) = 0;
  virtual void Hide() = 0;
  /// Whether the window can be seen: false also while the host has hidden its own window.
  virtual bool CanBeSeen() = 0;
  virtual void Minimize() = 0;
  virtual void Restore() = 0;
  virtual bool IsMinimized() = 0;

  /// On the screen. An embedded window takes the size only.
  virtual void SetBox(NativeBox box) = 0;
  virtual NativeBox GetBox() = 0;
  /// The pointer's position in the window.
  virtual NativePoint GetPointer() = 0;
  /// The sizes that a window manager may give the window.
  virtual void SetLimits(NativePoint smallest, NativePoint largest) = 0;
  /// The window consists of these boxes from now on.
  virtual void SetShape(const std::vector<NativeBox>& boxes) = 0;
  virtual void SetTitle(const std::string& title) = 0;

  /// Copies `box` of the pixels to the same place in the window.
  virtual void Put(NativePixels pixels, NativeBox box) = 0;
  virtual void SetCursor(NativeCursor& cursor) = 0;
  /// Raises the window and takes the keyboard, as soon as the window is on the screen.
  virtual void TakeFocus() = 0;
  virtual void AcceptFiles(bool accept) = 0;
};

class NativeDisplay {
 public:
  static constexpr int Forever = -1;

  virtual ~NativeDisplay() = default;

  virtual void SetEvents(DisplayEvents* events) = 0;
  /// False for good once the display has ended: all windows are gone then, and none can be made.
  virtual bool IsOpen() = 0;
  /// The user's display anew, in place of this one, which has ended; null when there is none. What wakes one of the two
  /// wakes the other.
  virtual std::unique_ptr<NativeDisplay> Reopen() = 0;
  virtual std::unique_ptr<NativeWindow> NewWindow(WindowEvents& events, NativeBox box) = 0;
  /// Pixels whose alpha is below `threshold` are transparent, all others opaque. Null when the system refuses.
  virtual std::unique_ptr<NativeCursor> NewCursor(NativePixels pixels, NativePoint hotSpot, int threshold) = 0;

  /// Delivers one event. False when none waits.
  virtual bool DispatchOne() = 0;
  /// Sends all requests, then sleeps until an event comes, WakeUp is called or the time is over.
  virtual void Wait(int milliseconds) = 0;
  /// Ends the present or the next Wait. Any thread; never blocks.
  virtual void WakeUp() = 0;
  /// The clock of timers and double clicks, in milliseconds. It wraps: compare differences only.
  virtual uint32_t Now() = 0;

  /// On the screen.
  virtual NativePoint GetPointer() = 0;
  /// RawInput::Keys, as they are now.
  virtual uint8_t GetKeys() = 0;
  /// True only when the pointer was moved. In a drag, moves not yet delivered then count from the new position.
  virtual bool MovePointer(NativePoint onScreen) = 0;
  /// The part of the monitor nearest to `point` that panels leave free; for null, that of the primary monitor.
  virtual NativeBox GetWorkArea(const NativePoint* point) = 0;
  /// Of all monitors together, with the panels.
  virtual NativePoint GetScreenSize() = 0;
  /// The title of the top-level window under the pointer, whichever program it belongs to.
  virtual std::string GetTitleUnderPointer() = 0;
  /// Inverts an outline on the screen, so that a second call erases it.
  virtual void InvertFrame(NativeBox box) = 0;
};

/// A connection of our own to the user's display; null when there is none. While it is open, the clipboard is shared
/// with other programs.
std::unique_ptr<NativeDisplay> OpenNativeDisplay();

/// Hides a window and takes it out of its host's, for a GUI thread that does not answer. Any thread. A window that is
/// gone is ignored, and a display that does not answer either is not waited for.
void HideStuckWindow(uintptr_t handle);
