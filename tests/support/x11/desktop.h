// What other programs of a desktop do, played on the test's own connection.
#pragma once

#include <thread>

#include "tests/support/x11/virtual_display.h"

/// As a file manager, also where `target` has another window take its drops. False when that refuses the type, or does
/// not finish the drop.
bool DragAndDrop(VirtualDisplay& x, XWindow source, XWindow target, const char* type, const std::string& data);
/// As a panel and the window manager.
void SetWorkArea(VirtualDisplay& x, NativeBox area);
/// As the display settings: divides the screen into monitors, of which the first is the primary one.
void SetMonitors(VirtualDisplay& x, const std::vector<NativeBox>& boxes);
/// As a window manager that tiles.
void ResizeWindow(VirtualDisplay& x, XWindow window, NativePoint size);
/// As a window manager after a click.
void RaiseWindow(VirtualDisplay& x, XWindow window);
/// As a monitor of the server: its clients, and their windows, pixmaps, cursors and all other resources.
size_t CountServerResources(VirtualDisplay& x);
/// As a server that throws the program of `window` out. Some hosts end their process when Xlib reports that.
void EndClient(VirtualDisplay& x, XWindow window, bool hostEndsToo);
/// As a change of the keyboard layout.
void ReplaceKeySymbol(VirtualDisplay& x, const char* name, const char* newName);
/// As the desktop's clipboard manager. Answers what a program that ends hands over to it, as text.
std::string ServeAsClipboardManager(VirtualDisplay& x, const char* target, const std::function<void()>& end);
/// As an input method with this name that takes every request and answers none.
void AddHangingInputMethod(VirtualDisplay& x, const char* name);
/// As the user with the window's title bar.
void MoveWindow(VirtualDisplay& x, XWindow window, NativePoint position);
/// The window that `window` is embedded in, as the window manager knows it.
XWindow FindTopLevel(VirtualDisplay& x, XWindow window);
XWindow GetRoot(VirtualDisplay& x);
bool HasWindowManager(VirtualDisplay& x);
/// Empty without one.
std::string GetTitle(VirtualDisplay& x, XWindow window);
/// A viewable window whose title contains `text`, at any depth; 0 without one.
XWindow FindTitleWith(VirtualDisplay& x, const std::string& text, XWindow below = 0);
void SetFocus(VirtualDisplay& x, XWindow window);
/// As an on-screen keyboard: a click never gives the window the keyboard. A popup is unknown to the window manager.
void RefuseKeyboard(VirtualDisplay& x, XWindow window, bool popup);
/// From now on, VirtualDisplay::TakeHostKeys also answers the keys that come to this window of another program, or to
/// one inside it other than `except`.
void WatchKeys(VirtualDisplay& x, XWindow window, XWindow except);

/// As a Wayland compositor that lets only top-level windows keep the focus, while it lives: when `inner` has the focus,
/// `top` gets it back.
class FocusGuard {
 public:
  FocusGuard(XWindow inner, XWindow top);

 private:
  std::jthread thread;
};

/// As a program that has copied text, and hands over a letter every 50 ms without end while it lives.
class SlowClipboard {
 public:
  SlowClipboard();

 private:
  std::jthread thread;
};

/// As programs that keep the server to themselves: while it lives, all others are served only now and then.
class BusyServer {
 public:
  BusyServer();

 private:
  std::jthread thread;
};
