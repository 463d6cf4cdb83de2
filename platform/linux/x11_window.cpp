#include "platform/linux/x11_window.h"

#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <X11/extensions/shape.h>

#include <algorithm>

#include "platform/linux/x11_cursor.h"
#include "platform/linux/x11_display.h"

namespace {

constexpr long EventMask = ExposureMask | VisibilityChangeMask | StructureNotifyMask | FocusChangeMask | KeyPressMask |
                           KeyReleaseMask | KeymapStateMask | ButtonPressMask | ButtonReleaseMask | PointerMotionMask |
                           LeaveWindowMask;
constexpr int LargestSize = 32767;
constexpr uint32_t ViewableMilliseconds = 250;  // for so long, a window that was seen is taken to stay visible
constexpr size_t MaxEarlierBoxes = 64;

NativeBox Valid(NativeBox box) {
  return {box.x, box.y, std::clamp(box.width, 1, LargestSize), std::clamp(box.height, 1, LargestSize)};
}

}  // namespace

X11Window::X11Window(X11Display& display, WindowEvents& events, NativeBox box)
    : events(events), display(display), x(display.x), box(Valid(box)) {}

void X11Window::Create() {
  if (x.IsLost()) return;
  // Colormap and border are named because a host's window may have another depth.
  XSetWindowAttributes attributes{
      .border_pixel = 0, .bit_gravity = NorthWestGravity, .event_mask = EventMask, .colormap = x.colormap};
  id = XCreateWindow(x.display, x.root, box.x, box.y, box.width, box.height, 0, X11Connection::Depth, InputOutput,
                     x.visual, CWBorderPixel | CWBitGravity | CWEventMask | CWColormap, &attributes);
  picture.emplace(x, id);
  display.windows[id] = this;
  if (cursor) XDefineCursor(x.display, id, cursor);
  WriteTitle();
  WriteSizeHints();
  WriteShape();
  AcceptFiles(acceptsFiles);
}

void X11Window::Destroy() {
  if (!id) return;
  display.Forget(id);
  if (dropHost) X11Drop::GiveBackToHost(x, std::exchange(dropHost, 0));
  if (!parent) picture.reset();  // a host that closes the editor should not wait for the shared memory to be freed
  XDestroyWindow(x.display, std::exchange(id, 0));
  XFlush(x.display);
  mapped = viewable = false;
  earlierBoxes.clear();
}

uintptr_t X11Window::GetHandle() {
  if (!id && !parent) Create();
  return id;
}

void X11Window::SetParent(uintptr_t newParent) {
  Destroy();
  parent = newParent;
  shown = shown && parent;
  // A host that closes the editor does not wait for the server. It may even destroy its window before ours is gone: the
  // server then takes both, and our request becomes an error that nobody hears of.
  XWindowAttributes attributes;
  if (!parent || !XGetWindowAttributes(x.display, parent, &attributes)) return;
  // Some hosts learn of our window only from its being reparented.
  Create();
  XReparentWindow(x.display, id, parent, 0, 0);
  if (shown) Show(kind, true);
  XSync(x.display, False);
}

void X11Window::SetOwner(NativeWindow* newOwner) {
  auto* const above = static_cast<X11Window*>(newOwner);
  owner = above ? above->FindManagedWindow() : 0;
  ownersHost = above ? above->GetHostForKeys() : 0;
  keyboardOwner = above ? above->GetKeyboardWindow().id : 0;
  if (id && owner && !parent) XSetTransientForHint(x.display, id, owner);
}

// The window that stands for this one with the window manager.
Window X11Window::FindManagedWindow() {
  if (!parent) return kind == Kind::Popup ? owner : id;
  const std::vector<Window> ancestry = x.GetAncestry(parent);
  for (const Window window : ancestry)
    if (x.GetProperty(window, "WM_STATE").type) return window;
  return ancestry.empty() ? 0 : ancestry.back();
}

void X11Window::Show(Kind newKind, bool takesKeyboard) {
  kind = newKind;
  if (!GetHandle()) return;
  if (!parent && !shown) DescribeToWindowManager();
  if (!takesKeyboard) x.SetProperty(id, x.GetAtom("_NET_WM_USER_TIME"), XA_CARDINAL, std::array{0L});
  shown = true;
  XMapRaised(x.display, id);
  XFlush(x.display);
  NoteViewable();  // so the first picture is painted while the server maps the window
}

void X11Window::DescribeToWindowManager() {
  XSetWindowAttributes attributes{.override_redirect = kind == Kind::Popup};
  XChangeWindowAttributes(x.display, id, CWOverrideRedirect, &attributes);

  // A dialog without an owner still belongs above the host.
  for (const auto& [otherId, other] : display.windows)
    if (!owner && kind != Kind::Application && other->parent) owner = other->FindManagedWindow();
  if (owner) XSetTransientForHint(x.display, id, owner);

  const auto setAtoms = [this](const char* name, const std::vector<const char*>& values) {
    std::vector<long> atoms;
    for (const char* value : values) atoms.push_back(static_cast<long>(x.GetAtom(value)));
    x.SetProperty(id, x.GetAtom(name), XA_ATOM, atoms);
  };
  setAtoms("WM_PROTOCOLS", {"WM_DELETE_WINDOW"});
  const bool isDialog = owner || kind == Kind::Tool;
  setAtoms("_NET_WM_WINDOW_TYPE", {kind == Kind::Popup ? "_NET_WM_WINDOW_TYPE_POPUP_MENU"
                                   : isDialog          ? "_NET_WM_WINDOW_TYPE_DIALOG"
                                                       : "_NET_WM_WINDOW_TYPE_NORMAL"});
  // A window manager keeps a window above its owner by itself. Kept above all, it would cover other programs, too.
  std::vector<const char*> states;
  if (!owner) states.push_back("_NET_WM_STATE_ABOVE");
  if (isDialog) states.push_back("_NET_WM_STATE_SKIP_TASKBAR");
  setAtoms("_NET_WM_STATE", states);

  constexpr long NoDecorations[] = {2, 0, 0, 0, 0};  // of the five fields, only that of the decorations counts
  const Atom motifHints = x.GetAtom("_MOTIF_WM_HINTS");
  x.SetProperty(id, motifHints, motifHints, NoDecorations);
  XWMHints hints{.flags = InputHint, .input = True};
  XSetWMHints(x.display, id, &hints);
}

void X11Window::Hide() {
  shown = viewable = false;
  if (!parent) return Destroy();
  if (!id) return;
  display.focus.Forget(id);
  XUnmapWindow(x.display, id);  // sent with the next request, or when the loop has no more to do
}

// No event tells that a host has hidden its window, so the server is asked from time to time. Coming back is an event.
bool X11Window::CanBeSeen() {
  if (viewable && display.Now() - viewableAt > ViewableMilliseconds) {
    XWindowAttributes attributes;
    viewable = XGetWindowAttributes(x.display, id, &attributes) && attributes.map_state == IsViewable;
    viewableAt = display.Now();
  }
  return viewable;
}

void X11Window::NoteViewable() {
  viewable = shown;
  viewableAt = display.Now();
}

void X11Window::Minimize() {
  if (id && !parent) XIconifyWindow(x.display, id, DefaultScreen(x.display));
}

void X11Window::Restore() {
  if (id && shown) XMapRaised(x.display, id);
}

bool X11Window::IsMinimized() {
  if (!id) return false;
  const std::vector<long> state = x.GetProperty(id, "WM_STATE").numbers;
  return !state.empty() && state[0] == IconicState;
}

void X11Window::SetBox(NativeBox newBox) {
  const NativeBox old = std::exchange(box, Valid(newBox));
  if (!id || box == old) return;
  if (earlierBoxes.size() == MaxEarlierBoxes) earlierBoxes.erase(earlierBoxes.begin());
  earlierBoxes.push_back(old);
  if (!shown) WriteSizeHints();
  if (parent)
    XResizeWindow(x.display, id, box.width, box.height);
  else
    XMoveResizeWindow(x.display, id, box.x, box.y, box.width, box.height);
}

NativeBox X11Window::GetBox() {
  if (!id || !parent) return box;
  const NativePoint position = x.GetScreenPosition(id);  // the host moves its window without telling us
  return {position.x, position.y, box.width, box.height};
}

NativePoint X11Window::GetPointer() {
  if (id) return x.QueryPointer(id).position;
  const NativePoint pointer = display.GetPointer();
  return {pointer.x - box.x, pointer.y - box.y};
}

// A host may give its windows any size whatever, but each pixel takes memory, and nobody sees those beyond the screen.
NativePoint X11Window::LimitToScreen(NativePoint size) {
  XWindowAttributes screen;
  if ((size.x <= box.width && size.y <= box.height) || !XGetWindowAttributes(x.display, x.root, &screen)) return size;
  return {std::min(size.x, std::max(screen.width, smallest.x)), std::min(size.y, std::max(screen.height, smallest.y))};
}

void X11Window::NoteGeometry(const XConfigureEvent& event) {
  NativePoint position = parent ? NativePoint{box.x, box.y} : x.GetScreenPosition(id);
  NativePoint size = LimitToScreen({event.width, event.height});
  if (NativeBox{position.x, position.y, size.x, size.y} == box) return earlierBoxes.clear();
  // The echo of a request that a later one has overtaken is no news.
  for (const NativeBox& earlier : earlierBoxes) {
    if (position == NativePoint{earlier.x, earlier.y}) position = {box.x, box.y};
    if (size == NativePoint{earlier.width, earlier.height}) size = {box.width, box.height};
  }
  const NativeBox now{position.x, position.y, size.x, size.y};
  if (std::exchange(box, now) != now) events.Moved(GetBox());
}

void X11Window::SetLimits(NativePoint newSmallest, NativePoint newLargest) {
  if (smallest == newSmallest && largest == newLargest) return;
  smallest = newSmallest;
  largest = newLargest;
  WriteSizeHints();
}

void X11Window::WriteSizeHints() {
  if (!id) return;
  XSizeHints hints{.flags = USPosition | USSize | PMinSize | PMaxSize | PWinGravity,
                   .x = box.x,
                   .y = box.y,
                   .width = box.width,
                   .height = box.height,
                   .min_width = smallest.x,
                   .min_height = smallest.y,
                   .max_width = std::min(largest.x, LargestSize),
                   .max_height = std::min(largest.y, LargestSize),
                   .win_gravity = StaticGravity};
  XSetWMNormalHints(x.display, id, &hints);
}

void X11Window::SetShape(const std::vector<NativeBox>& boxes) {
  shape.emplace();
  for (const NativeBox& b : boxes) shape->push_back({short(b.x), short(b.y), uint16_t(b.width), uint16_t(b.height)});
  WriteShape();
}

void X11Window::WriteShape() {
  if (!id || !shape) return;
  XShapeCombineRectangles(x.display, id, ShapeBounding, 0, 0, shape->data(), static_cast<int>(shape->size()), ShapeSet,
                          Unsorted);
}

void X11Window::SetTitle(const std::string& newTitle) {
  title = newTitle;
  WriteTitle();
}

void X11Window::WriteTitle() {
  if (!id) return;
  for (const Atom name : {Atom(XA_WM_NAME), x.GetAtom("_NET_WM_NAME")})
    x.SetBytesProperty(id, name, x.GetAtom("UTF8_STRING"), title);
}

void X11Window::Put(NativePixels pixels, NativeBox area) {
  if (!id) return;
  picture->Put(pixels, area);
  XFlush(x.display);
}

void X11Window::SetCursor(NativeCursor& newCursor) {
  const Cursor next = static_cast<X11Cursor&>(newCursor).id;
  if (std::exchange(cursor, next) != next && id) XDefineCursor(x.display, id, next);
}

void X11Window::TakeFocus() {
  if (!id) return;
  display.mouse.ReleaseGrabUnlessIn(id);
  if (mapped && !parent) XRaiseWindow(x.display, id);
  const X11Window& keyboard = GetKeyboardWindow();
  display.focus.Request(keyboard.id, keyboard.mapped, &keyboard != this ? id : 0);
}

// A menu leaves the focus to its owner: in Wayland sessions, windows that are unknown to the compositor get no keys.
X11Window& X11Window::GetKeyboardWindow() {
  X11Window* const other = kind == Kind::Popup && !parent ? display.Find(keyboardOwner) : nullptr;
  return other ? *other : *this;
}

void X11Window::AcceptFiles(bool accept) {
  acceptsFiles = accept;
  if (id) X11Drop::SetAware(x, id, accept);
}

void X11Window::ShareDropsOfHost() {
  if (!parent || !acceptsFiles || dropHost) return;
  if (const Window host = FindManagedWindow(); host && X11Drop::TakeFromHost(x, host, id)) dropHost = host;
}

void X11Window::Handle(const XEvent& event) {
  switch (event.type) {
    case Expose:
      NoteViewable();
      if (picture->HasRestored(event.xexpose)) return;
      return events.Exposed({event.xexpose.x, event.xexpose.y, event.xexpose.width, event.xexpose.height});
    case VisibilityNotify:
      ShareDropsOfHost();  // only now is it sure which of the host's windows is the top-level one
      return NoteViewable();
    case MapNotify:
      mapped = true;
      return display.focus.NoteMapped(id);
    case UnmapNotify:
      mapped = false;
      return;
    case ConfigureNotify:
      return NoteGeometry(event.xconfigure);
    case DestroyNotify:
      return NoteDestroyed();
  }
}

void X11Window::NoteDestroyed() {
  Destroy();
  shown = false;
  events.Gone();
}
