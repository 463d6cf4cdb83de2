// A display in memory: windows are bitmaps, input is scripted, and the clock stands still until it is advanced.
// Tests use it through TestGui.
#pragma once

#include <deque>
#include <functional>

#include "gfx/bitmap.h"
#include "platform/window.h"

class TestDisplay;

class TestWindow final : public NativeWindow {
 public:
  TestWindow(TestDisplay& display, WindowEvents& events, NativeBox box);
  ~TestWindow() override;

  uintptr_t GetHandle() override { return handle; }
  void SetParent(uintptr_t newParent) override { parent = newParent; }
  void SetOwner(NativeWindow*) override {}
  void Show(Kind, bool) override { shown = true; }
  void Hide() override;
  bool CanBeSeen() override { return shown && !hiddenByHost && !minimized; }
  void Minimize() override { minimized = true; }
  void Restore() override { minimized = false; }
  bool IsMinimized() override { return minimized; }
  void SetBox(NativeBox newBox) override;
  NativeBox GetBox() override { return box; }
  NativePoint GetPointer() override;
  void SetLimits(NativePoint, NativePoint) override {}
  void SetShape(const std::vector<NativeBox>& boxes) override { shape = boxes; }
  void SetTitle(const std::string& newTitle) override { title = newTitle; }
  void Put(NativePixels pixels, NativeBox area) override;
  void SetCursor(NativeCursor& newCursor) override { cursor = &newCursor; }
  void TakeFocus() override;
  void AcceptFiles(bool accept) override { acceptsFiles = accept; }

  TestDisplay& display;
  WindowEvents& events;
  const uintptr_t handle;
  uintptr_t parent = 0;
  NativeBox box;
  std::vector<NativeBox> shape;
  std::string title;
  const NativeCursor* cursor = nullptr;  // only to compare
  bool shown = false, hiddenByHost = false, minimized = false, acceptsFiles = false;
  ZBitmap screen;         // what the user sees
  int64_t putPixels = 0;  // copied to the screen so far
};

class TestDisplay final : public NativeDisplay {
 public:
  void SetEvents(DisplayEvents* newEvents) override { events = newEvents; }
  bool IsOpen() override { return true; }
  std::unique_ptr<NativeDisplay> Reopen() override { return nullptr; }
  std::unique_ptr<NativeWindow> NewWindow(WindowEvents& windowEvents, NativeBox box) override;
  std::unique_ptr<NativeCursor> NewCursor(NativePixels, NativePoint, int) override;
  bool DispatchOne() override;
  void Wait(int) override { onIdle(); }
  void WakeUp() override {}
  uint32_t Now() override { return now; }
  NativePoint GetPointer() override { return pointer; }
  uint8_t GetKeys() override { return keys; }
  bool MovePointer(NativePoint onScreen) override;
  NativeBox GetWorkArea(const NativePoint*) override { return workArea; }
  NativePoint GetScreenSize() override { return {workArea.width, workArea.height}; }
  std::string GetTitleUnderPointer() override;
  void InvertFrame(NativeBox) override {}

  /// Null when the window is gone.
  TestWindow* Find(uintptr_t handle) const;

  // These queue what the user does; it takes effect when a loop delivers it.

  /// To a point of a window, whatever covers it; with handle 0, to a point of the screen over another program.
  void QueueMoveTo(uintptr_t window, NativePoint point, uint8_t modifiers);
  void QueueMoveBy(NativePoint distance, uint8_t modifiers);
  /// A press, release, double click or turn of the wheel where the pointer is. `input.keys` holds the modifiers.
  void QueueMouse(RawInput input);
  void QueueKey(RawInput input);

  DisplayEvents* events = nullptr;
  std::deque<std::function<void()>> queue;
  std::function<void()> onIdle;  // a loop would go to sleep
  std::vector<TestWindow*> windows;
  uintptr_t lastHandle = 0;
  uintptr_t pointerWindow = 0, focusWindow = 0;
  NativePoint pointer{-1, -1};
  uint8_t keys = 0;
  uint32_t now = 1000;
  NativeBox workArea{0, 0, 1920, 1080};
  bool allowsWarp = true;            // remote displays refuse to move the pointer
  std::string foreignTitle;          // of the other program's window
  std::vector<uint32_t> unusedKeys;  // the codes of the presses that a host would get

 private:
  void Deliver(RawInput input);
  void LeaveIfOutside();
};
