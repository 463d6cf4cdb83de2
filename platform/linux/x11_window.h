// NativeWindow on X11.
//
// A top-level window has an X window only while it is shown, so the window manager never sees one change its kind or
// come back half withdrawn. An embedded window has one from SetParent until it is taken out again.
#pragma once

#include <optional>

#include "platform/linux/x11_connection.h"
#include "platform/linux/x11_picture.h"

class X11Display;

class X11Window final : public NativeWindow {
 public:
  X11Window(X11Display& display, WindowEvents& events, NativeBox box);
  ~X11Window() override { Destroy(); }

  uintptr_t GetHandle() override;
  void SetParent(uintptr_t newParent) override;
  void SetOwner(NativeWindow* newOwner) override;
  void Show(Kind newKind, bool takesKeyboard) override;
  void Hide() override;
  bool CanBeSeen() override;
  void Minimize() override;
  void Restore() override;
  bool IsMinimized() override;
  void SetBox(NativeBox newBox) override;
  NativeBox GetBox() override;
  NativePoint GetPointer() override;
  void SetLimits(NativePoint newSmallest, NativePoint newLargest) override;
  void SetShape(const std::vector<NativeBox>& boxes) override;
  void SetTitle(const std::string& newTitle) override;
  void Put(NativePixels pixels, NativeBox area) override;
  void SetCursor(NativeCursor& newCursor) override;
  void TakeFocus() override;
  void AcceptFiles(bool accept) override;

  /// Takes the events about the window itself: exposure, mapping, geometry and destruction.
  void Handle(const XEvent& event);
  /// Somebody else has destroyed the X window.
  void NoteDestroyed();
  /// The host's window around the editor that this window is or belongs to: it gets the keys that the window does not
  /// use. 0 without one.
  Window GetHostForKeys() const { return parent ? parent : ownersHost; }
  /// The window that has the display's focus for this one.
  X11Window& GetKeyboardWindow();
  /// A window of the host whose drops come to this one; 0 without one.
  Window GetDropHost() const { return dropHost; }

  WindowEvents& events;

 private:
  void Create();
  void Destroy();
  void DescribeToWindowManager();
  void WriteSizeHints();
  void WriteTitle();
  void WriteShape();
  Window FindManagedWindow();
  void NoteViewable();
  void ShareDropsOfHost();
  NativePoint LimitToScreen(NativePoint size);
  void NoteGeometry(const XConfigureEvent& event);

  X11Display& display;
  X11Connection& x;
  Window id = 0, parent = 0;
  Window owner = 0;          // as window managers know it: for an editor, the host's
  Window ownersHost = 0;     // its GetHostForKeys
  Window keyboardOwner = 0;  // a window of ours
  Window dropHost = 0;
  std::optional<X11Picture> picture;  // of the newest X window
  Kind kind = Kind::Tool;
  NativeBox box;
  std::vector<NativeBox> earlierBoxes;  // asked for before `box`; the window manager may still report them
  NativePoint smallest{1, 1}, largest{1, 1};
  std::optional<std::vector<XRectangle>> shape;
  std::string title;
  Cursor cursor = 0;
  bool acceptsFiles = false;
  bool shown = false, mapped = false, viewable = false;
  uint32_t viewableAt = 0;
};
