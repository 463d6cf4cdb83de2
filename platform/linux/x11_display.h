// NativeDisplay on X11: fetches the server's events and hands each to the part of the layer that it concerns.
#pragma once

#include <atomic>

#include "platform/linux/x11_connection.h"
#include "platform/linux/x11_drop.h"
#include "platform/linux/x11_focus.h"
#include "platform/linux/x11_keyboard.h"
#include "platform/linux/x11_mouse.h"
#include "platform/linux/x11_selection.h"
#include "platform/ready_signal.h"

class X11Window;

class X11Display final : public NativeDisplay {
 public:
  /// Shared with the display that this one replaces: threads may still wake that one.
  struct Waker {
    ReadySignal signal;
    std::atomic<bool> isSet{false};  // spares the system call
  };

  /// Null without a connection.
  static std::unique_ptr<X11Display> Create(std::shared_ptr<Waker> waker);
  X11Display(std::shared_ptr<X11Connection> connection, std::shared_ptr<Waker> waker);
  ~X11Display() override;

  void SetEvents(DisplayEvents* newEvents) override { events = newEvents; }
  bool IsOpen() override { return !x.IsLost(); }
  std::unique_ptr<NativeDisplay> Reopen() override { return Create(waker); }
  std::unique_ptr<NativeWindow> NewWindow(WindowEvents& windowEvents, NativeBox box) override;
  std::unique_ptr<NativeCursor> NewCursor(NativePixels pixels, NativePoint hotSpot, int threshold) override;
  bool DispatchOne() override;
  void Wait(int milliseconds) override;
  void WakeUp() override;
  uint32_t Now() override;
  NativePoint GetPointer() override { return x.QueryPointer(x.root).position; }
  uint8_t GetKeys() override { return ToRawKeys(x.QueryPointer(x.root).state); }
  bool MovePointer(NativePoint onScreen) override { return mouse.Warp(onScreen); }
  NativeBox GetWorkArea(const NativePoint* point) override;
  NativePoint GetScreenSize() override;
  std::string GetTitleUnderPointer() override;
  void InvertFrame(NativeBox box) override;

  /// Null for a window that is not ours.
  X11Window* Find(Window id) const;
  /// The X window is about to be destroyed, or has been.
  void Forget(Window id);

  const std::shared_ptr<X11Connection> connection;
  X11Connection& x;
  std::map<Window, X11Window*> windows;
  X11Focus focus{x};
  X11Mouse mouse{x};

 private:
  void Dispatch(XEvent& event);
  X11Window* FindReceiver(const XEvent& event) const;
  /// Whether the keyboard is in a text of ours.
  bool EditsText() const;
  bool ReportLostWindow();
  void DispatchToWindow(X11Window& window, XEvent& event);
  void ReportAnyPress(Time time);
  /// Whether a press on these windows of other programs goes on with the text that is being edited here: it hits an
  /// on-screen keyboard, or the choices of an input method.
  bool IsPartOfTyping(const std::vector<Window>& underPointer);
  bool ReportFocus();

  const std::shared_ptr<Waker> waker;
  DisplayEvents* events = nullptr;
  X11Keyboard keyboard{x};
  X11Selection selection{x, [this] { WakeUp(); }};
  X11Drop drop{x, selection};
};
