#include "platform/linux/x11_focus.h"

#include "platform/clock.h"

namespace {

// A window manager answers the same press, or the closing of the same dialog, by focusing the host's top-level window,
// sometimes after us. A loss so soon after our request is that, and the focus is taken back.
constexpr uint32_t InsistMilliseconds = 300;
constexpr int MaxRetries = 3;
// A loss so soon after the pointer has left comes from a desktop whose focus follows the pointer.
constexpr uint32_t FollowMilliseconds = 100;

}  // namespace

void X11Focus::Request(Window window, bool mapped, Window openMenu) {
  wanted = window;
  menu = openMenu;
  awaitsMapping = !mapped;
  retries = MaxRetries;
  requestedAt = GetMilliseconds();
  if (mapped) Take();
}

void X11Focus::Take() {
  XSetInputFocus(x.display, wanted, RevertToParent, CurrentTime);
}

void X11Focus::Forget(Window window) {
  if (menu == window) menu = 0;
  if (wanted != window) return;
  wanted = 0;
  awaitsMapping = false;
}

void X11Focus::NoteMapped(Window window) {
  if (awaitsMapping && window == wanted) Request(window, true, menu);
}

void X11Focus::NoteChange(const XFocusChangeEvent& event) {
  if (event.mode == NotifyGrab || event.mode == NotifyUngrab) return;
  changed |= event.detail != NotifyInferior && event.detail != NotifyPointer;
}

void X11Focus::NotePointerLeft() {
  pointerLeftAt = GetMilliseconds();
}

void X11Focus::NotePress() {
  retries = 0;
  pointerLeftAt.reset();
}

// Some Wayland compositors let only top-level windows keep the focus, and at once give the host back what an editor has
// taken. So that tells nothing about the user, whose presses on the host are heard of anyway.
bool X11Focus::IsHostOfWanted(Window window) {
  return window != wanted && std::ranges::count(x.GetAncestry(wanted), window);
}

std::optional<Window> X11Focus::Settle(bool dragging) {
  if (awaitsMapping || !std::exchange(changed, false)) return {};
  Window focused = 0;
  int revert = 0;
  XGetInputFocus(x.display, &focused, &revert);
  const uint32_t now = GetMilliseconds();
  if (wanted && focused != wanted && retries > 0 && (dragging || now - requestedAt < InsistMilliseconds)) {
    retries--;
    Take();
    changed = true;  // if the window cannot be focused, no event will say so
    return Settle(dragging);
  }
  if (IsHostOfWanted(focused)) {
    // Only a grab brings a menu its keys then. The server ends it with the menu.
    if (menu) XGrabKeyboard(x.display, menu, False, GrabModeAsync, GrabModeAsync, CurrentTime);
    return {};
  }
  if (pointerLeftAt && now - *pointerLeftAt < FollowMilliseconds) return {};
  return focused;
}
