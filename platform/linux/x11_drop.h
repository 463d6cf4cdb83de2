// Files that other programs drag onto our windows: the target's side of XDND, version 5.
#pragma once

#include "platform/linux/x11_connection.h"

class X11Selection;

class X11Drop {
 public:
  X11Drop(X11Connection& x, X11Selection& selection) : x(x), selection(selection) {}

  /// Tells other programs whether the window takes drops.
  static void SetAware(X11Connection& x, Window window, bool aware);
  /// Messages that are not part of the protocol are ignored.
  void Handle(const XClientMessageEvent& message, WindowEvents& events);

 private:
  X11Connection& x;
  X11Selection& selection;
  bool offersFiles = false;  // the present drag
};
