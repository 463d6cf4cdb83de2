// Brings a window's pixels to the X server. A window that keeps changing large areas, as under an analyzer or a drag,
// gets memory shared with the server, which halves the cost of a picture. Everything else goes through the connection,
// as does all for a server on another machine.
#pragma once

#include "platform/linux/x11_connection.h"

class X11Picture {
 public:
  X11Picture(X11Connection& x, Window window);
  ~X11Picture();
  X11Picture(const X11Picture&) = delete;
  X11Picture& operator=(const X11Picture&) = delete;

  /// Copies `area` of the pixels to the same place in the window.
  void Put(NativePixels pixels, NativeBox area);
  /// Whether pixels that were sent after the server noticed the loss cover it. So it is with a window that was painted
  /// while it was being mapped.
  bool HasRestored(const XExposeEvent& event) const;

 private:
  class SharedImage;
  /// Null while the connection is the way to go.
  SharedImage* ChooseSharedImage(NativePixels pixels, NativeBox area);

  X11Connection& x;
  const Window window;
  const GC gc;
  std::unique_ptr<SharedImage> shared;
  NativeBox lastArea;
  unsigned long lastRequest = 0;  // at most the serial number of the request that sent lastArea
  int largeAreas = 0;
  bool sharingFailed = false;
};
