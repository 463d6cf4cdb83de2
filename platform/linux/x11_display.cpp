/*
 * Takes events from the X connection one at a time and routes them. DispatchOne offers each event
 * to the keyboard's filter first; what remains goes to the selection, to the raw press handling,
 * or by way of a window to the keyboard, mouse, focus or drop part. Only when the queue is empty
 * is a change of focus settled and reported. Wait sleeps until the server or another thread's
 * WakeUp has something to say. Callbacks into a window's events may destroy that window, so it
 * must not be touched after them.
 */
#include "platform/linux/x11_display.h"

#include <X11/Xutil.h>

#include <system_error>

#include "platform/clock.h"
#include "platform/limited_wait.h"
#include "platform/linux/x11_cursor.h"
#include "platform/linux/x11_monitors.h"
#include "platform/linux/x11_window.h"

std::unique_ptr<NativeDisplay> OpenNativeDisplay() {
  auto waker = std::make_shared<X11Display::Waker>();
  return waker->signal.GetDescriptor() >= 0 ? X11Display::Create(std::move(waker)) : nullptr;
}

void HideStuckWindow(uintptr_t handle) {
  constexpr int Patience = 500;  // ms; the server may be what the GUI thread waits for
  try {
    // The handle is captured by value, so the task refers to nothing on this stack. XSync makes
    // the time limit cover the server's handling of both requests, not just their sending.
    RunWithin(Patience, [handle] {
      const auto connection = X11Connection::Open();  // the GUI thread may hold the lock of its own
      if (!connection) return;
      XUnmapWindow(connection->display, handle);
      XReparentWindow(connection->display, handle, connection->root, 0, 0);
      XSync(connection->display, False);
    });
  } catch (const std::system_error&) {  // there is no thread to be had
  }
}

std::unique_ptr<X11Display> X11Display::Create(std::shared_ptr<Waker> waker) {
  auto connection = X11Connection::Open();
  return connection ? std::make_unique<X11Display>(std::move(connection), std::move(waker)) : nullptr;
}

// The member is named through `this->` because the parameter has already been moved from. The
// parts that take `x` are declared after it in the class, and must stay so.
X11Display::X11Display(std::shared_ptr<X11Connection> connection, std::shared_ptr<Waker> waker)
    : connection(std::move(connection)), x(*this->connection), waker(std::move(waker)) {
  ShareClipboard(&selection);
}

// Runs while `selection` still exists: a clipboard that is still owned is handed over first, and
// the shared pointer is withdrawn before the member it points to is destroyed.
X11Display::~X11Display() {
  if (selection.IsOwner()) KeepClipboard(!selection.HandOver());
  ShareClipboard(nullptr);
}

std::unique_ptr<NativeWindow> X11Display::NewWindow(WindowEvents& windowEvents, NativeBox box) {
  return std::make_unique<X11Window>(*this, windowEvents, box);
}

std::unique_ptr<NativeCursor> X11Display::NewCursor(NativePixels pixels, NativePoint hotSpot, int threshold) {
  return X11Cursor::Create(connection, pixels, hotSpot, threshold);
}

X11Window* X11Display::Find(Window id) const {
  const auto found = windows.find(id);
  return found != windows.end() ? found->second : nullptr;
}

void X11Display::Forget(Window id) {
  windows.erase(id);
  keyboard.Forget(id);
  mouse.Forget(id);
  focus.Forget(id);
}

bool X11Display::DispatchOne() {
  if (x.IsLost()) return ReportLostWindow();
  selection.ClaimIfAnnounced();
  // XNextEvent would block on an empty queue, so this test must come first.
  if (XPending(x.display) == 0) return ReportFocus();
  XEvent event;
  XNextEvent(x.display, &event);
  const bool isKey = event.type == KeyPress || event.type == KeyRelease;
  X11Window* const typedInto = isKey ? Find(event.xkey.window) : nullptr;
  if (!keyboard.Filter(event, typedInto && typedInto->events.EditsText())) Dispatch(event);
  return true;
}

// The windows have ended with the connection.
bool X11Display::ReportLostWindow() {
  // Reports one window per call and starts from the front each time, as a callback may change the
  // map. NoteDestroyed has to lead to the window's removal from `windows`, or the same one would
  // be reported again.
  if (windows.empty()) return false;
  windows.begin()->second->NoteDestroyed();
  return true;
}

void X11Display::Dispatch(XEvent& event) {
  // Must be tested before FindReceiver, because a generic event has no window field to look up.
  if (event.type == GenericEvent) {
    if (const auto time = mouse.ReadRawPress(event)) ReportAnyPress(*time);
  } else if (event.type == SelectionRequest) {
    selection.Serve(event.xselectionrequest);
  } else if (X11Window* window = FindReceiver(event)) {
    DispatchToWindow(*window, event);
  }
}

X11Window* X11Display::FindReceiver(const XEvent& event) const {
  // Drop messages may name the host's window, which is not in `windows`; the editor that stands in
  // for that host gets them.
  if (event.type == ClientMessage)
    for (const auto& [id, window] : windows)
      if (window->GetDropHost() == event.xclient.window) return window;
  X11Window* const window = Find(event.xany.window);
  // On a busy machine, users type into the next text entry before the last one has gone.
  const bool isKey = event.type == KeyPress || event.type == KeyRelease;
  // EditsText is false for an empty map, so begin() is valid here.
  return !window && isKey && EditsText() ? windows.begin()->second : window;
}

// Any window knows, and passes keys on, since only one has the keyboard.
bool X11Display::EditsText() const {
  return !windows.empty() && windows.begin()->second->events.EditsText();
}

// Once `window.events` has been called, the window may be gone.
void X11Display::DispatchToWindow(X11Window& window, XEvent& event) {
  switch (event.type) {
    case KeyPress:
    case KeyRelease:
      // With host 0, keys that a menu leaves unused are not forwarded to the host.
      return keyboard.Deliver(event.xkey, window.events, focus.IsInMenu() ? 0 : window.GetHostForKeys());
    case ButtonPress:
      keyboard.EndComposition(window.events);
      // Ending the composition may hand over text, and that callback may have destroyed the
      // window. Only the pointer is compared, so nothing is read through it.
      if (Find(event.xany.window) != &window) return;
      [[fallthrough]];
    case ButtonRelease:
      return mouse.DeliverButton(event.xbutton, window.events);
    case MotionNotify:
      return mouse.DeliverMotion(event, window.events);
    case LeaveNotify:
      if (!mouse.HasLeft(event.xcrossing)) return;
      // Leaves caused by a grab that starts or ends have another mode. Counting them would make
      // Settle ignore a focus change that follows closely.
      if (event.xcrossing.mode == NotifyNormal) focus.NotePointerLeft();
      return window.events.PointerLeft();
    case FocusIn:
    case FocusOut:
      return focus.NoteChange(event.xfocus);
    case ClientMessage:
      if (event.xclient.message_type != x.GetAtom("WM_PROTOCOLS")) return drop.Handle(event.xclient, window.events);
      if (Atom(event.xclient.data.l[0]) == x.GetAtom("WM_DELETE_WINDOW")) window.events.CloseRequest();
      return;
    default:
      return window.Handle(event);
  }
}

void X11Display::ReportAnyPress(Time time) {
  focus.NotePress();
  if (windows.empty()) return;
  // The pointer may have moved on since, so a press event of the same moment is the better witness.
  const std::vector<Window> underPointer = x.GetWindowsUnderPointer();
  X11Window* window = Find(mouse.FindQueuedPress(time));
  // The last entry is the innermost window under the pointer.
  if (!window && !underPointer.empty()) window = Find(underPointer.back());
  if (window || !IsPartOfTyping(underPointer)) events->AnyPress(window ? &window->events : nullptr);
}

// Such windows leave the keyboard to others. The frames of a window manager are popups too, but with a managed window
// inside.
bool X11Display::IsPartOfTyping(const std::vector<Window>& underPointer) {
  if (underPointer.empty() || !EditsText()) return false;
  for (const Window other : underPointer) {
    if (!x.GetProperty(other, "WM_STATE").type) continue;
    const std::vector<long> hints = x.GetProperty(other, "WM_HINTS").numbers;
    // The first managed window decides. Hints that begin {InputHint, 0} say that it wants no
    // keyboard input, which gives true; {InputHint, 1} or missing hints give false.
    return hints.size() > 1 && (hints[0] & InputHint) && !hints[1];
  }
  XWindowAttributes attributes;
  return XGetWindowAttributes(x.display, underPointer.front(), &attributes) && attributes.override_redirect;
}

bool X11Display::ReportFocus() {
  const std::optional<Window> focused = focus.Settle(mouse.IsHeld());
  if (!focused) return false;
  X11Window* window = Find(*focused);
  events->FocusMoved(window ? &window->events : nullptr);
  return true;
}

void X11Display::Wait(int milliseconds) {
  // Xlib may already have read events into its own queue, where waiting on the connection's
  // descriptor would not notice them.
  const bool hasEvents = !x.IsLost() && XPending(x.display) > 0;
  if (hasEvents || !x.Poll(milliseconds, waker->signal.GetDescriptor())) return;
  // Clear must come before the flag is reset. The other way round, a thread could set flag and
  // signal in between, Clear would swallow the signal, and the flag left at true would keep later
  // calls of WakeUp from signalling. A thread that comes between these two lines skips the signal,
  // but this wait is ending anyway.
  waker->signal.Clear();
  waker->isSet.exchange(false);  // also makes visible what the wakers that found it set have written
}

void X11Display::WakeUp() {
  // Only the call that changes the flag from false to true signals; further ones before the next
  // reset cost no system call.
  if (!waker->isSet.exchange(true)) waker->signal.Set();
}

uint32_t X11Display::Now() {
  return GetMilliseconds();
}

NativeBox X11Display::GetWorkArea(const NativePoint* point) {
  return FindWorkArea(x, point);
}

NativePoint X11Display::GetScreenSize() {
  return FindScreenSize(x);
}

std::string X11Display::GetTitleUnderPointer() {
  std::vector<Window> candidates = x.GetWindowsUnderPointer();
  // With {host, editor} under the pointer, only {editor} remains.
  if (!candidates.empty() && Find(candidates.back()))
    candidates.erase(candidates.begin(), candidates.end() - 1);  // not the host's around it
  for (const Window window : candidates)
    for (const char* name : {"_NET_WM_NAME", "WM_NAME"})
      if (std::string title = x.GetProperty(window, name).bytes; !title.empty()) return title;
  return {};
}

void X11Display::InvertFrame(NativeBox box) {
  if (box.width < 1 || box.height < 1) return;
  // Inverting twice restores the screen, so a second call with the same box removes the frame.
  // IncludeInferiors lets the lines cross the windows that lie on the root.
  XGCValues values{.function = GXinvert, .subwindow_mode = IncludeInferiors};
  GC gc = XCreateGC(x.display, x.root, GCFunction | GCSubwindowMode, &values);
  // XDrawRectangle covers one pixel more than the size it is given: a box of width 10 passes 9 and
  // covers x to x + 9. A width of 0 would wrap to a huge unsigned number, hence the test above.
  XDrawRectangle(x.display, x.root, gc, box.x, box.y, box.width - 1, box.height - 1);
  XFreeGC(x.display, gc);
}
