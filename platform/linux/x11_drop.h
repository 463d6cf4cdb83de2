// Files that other programs drag onto our windows: the target's side of XDND, version 5.
#pragma once

#include "platform/linux/x11_connection.h"

class X11Selection;

class X11Drop {
 public:
  X11Drop(X11Connection& x, X11Selection& selection) : x(x), selection(selection) {}

  /// Tells other programs whether the window takes drops.
  static void SetAware(X11Connection& x, Window window, bool aware);
  /// GTK programs look at top-level windows only: has the host's send all drops on to an editor inside it. False when
  /// the host takes drops itself.
  static bool TakeFromHost(X11Connection& x, Window host, Window editor);
  static void GiveBackToHost(X11Connection& x, Window host);
  /// Messages that are not part of the protocol are ignored. They may name the host's window.
  void Handle(const XClientMessageEvent& message, WindowEvents& events);

 private:
  X11Connection& x;
  X11Selection& selection;
  bool offersFiles = false;  // the present drag
};
