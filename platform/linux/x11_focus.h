// The keyboard focus on X11. Window managers and hosts move it in several steps and at moments of their own, so single
// events mean little: they only note that something changed, and the server is asked once the queue is empty.
#pragma once

#include <optional>

#include "platform/linux/x11_connection.h"

class X11Focus {
 public:
  explicit X11Focus(X11Connection& x) : x(x) {}

  /// For a window that is not mapped yet, the request waits for NoteMapped. `openMenu`: the keys are meant for this
  /// menu of the window.
  void Request(Window window, bool mapped, Window openMenu = 0);
  void Forget(Window window);
  bool IsInMenu() const { return menu != 0; }

  void NoteMapped(Window window);
  void NoteChange(const XFocusChangeEvent& event);
  void NotePointerLeft();
  /// A button went down anywhere: whatever the focus does next is the user's wish.
  void NotePress();

  /// The window that has the focus, if there is a change to report. `dragging`: a button is held in a window of ours.
  std::optional<Window> Settle(bool dragging);

 private:
  void Take();
  bool IsHostOfWanted(Window window);

  X11Connection& x;
  Window wanted = 0, menu = 0;
  bool awaitsMapping = false;
  uint32_t requestedAt = 0;
  int retries = 0;
  std::optional<uint32_t> pointerLeftAt;
  bool changed = false;
};
