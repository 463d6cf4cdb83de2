/*
 * Plays the parts of other desktop programs against a program under test, by speaking the X
 * protocols they would speak. One-way requests go out on the VirtualDisplay's connection, mostly
 * followed by XSync so that the server has handled them on return. Dialogues such as a drop or a
 * clipboard transfer poll for the answers with Eventually. The three classes at the end each run a
 * thread with its own connection, opened through DISPLAY, until they are destroyed.
 */
#include "tests/support/x11/desktop.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XRes.h>
#include <X11/extensions/Xrandr.h>

#include <algorithm>
#include <cstdlib>
#include <future>

namespace {

bool HasProperty(Display* display, XWindow window, const char* name) {
  int count = 0;
  Atom* const names = XListProperties(display, window, &count);
  const bool found = std::count(names, names + count, XInternAtom(display, name, False)) > 0;
  XFree(names);
  return found;
}

// XdndProxy names another window that takes the drops. It counts if the proxy's own XdndProxy
// names itself, so a leftover property that points to a dead window falls back to `target`. The
// result is 0 unless both target and receiver carry XdndAware.
XWindow FindDropReceiver(Display* display, XWindow target) {
  const auto read = [&](XWindow window, const char* property) {
    Atom type;
    int format;
    unsigned long count = 0, rest;
    unsigned char* data = nullptr;
    XGetWindowProperty(display, window, XInternAtom(display, property, False), 0, 1, False, AnyPropertyType, &type,
                       &format, &count, &rest, &data);
    // Xlib hands out 32-bit items as long, also where long has 64 bits. A missing property has a
    // count of 0 and reads as 0.
    const long number = count ? *reinterpret_cast<long*>(data) : 0;
    if (data) XFree(data);
    return number;
  };
  const XWindow proxy = read(target, "XdndProxy");
  const XWindow receiver = proxy && XWindow(read(proxy, "XdndProxy")) == proxy ? proxy : target;
  return read(target, "XdndAware") && read(receiver, "XdndAware") ? receiver : 0;
}

/// Tells who asked for a selection that the answer is there.
void SendSelectionNotify(Display* display, const XSelectionRequestEvent& request) {
  XEvent event{.xselection = {.type = SelectionNotify,
                              .requestor = request.requestor,
                              .selection = request.selection,
                              .target = request.target,
                              .property = request.property}};
  XSendEvent(display, request.requestor, False, NoEventMask, &event);
}

}  // namespace

// Walks through XDND from the source's side: enter, position, wait for consent, drop, hand over
// the data, wait for the end. The selection is owned before the first message, as the receiver may
// ask for the data from then on. A wait that runs out gives false.
bool DragAndDrop(VirtualDisplay& x, XWindow source, XWindow target, const char* type, const std::string& data) {
  Display* display = x.GetConnection();
  const auto atom = [&](const char* name) { return static_cast<long>(XInternAtom(display, name, False)); };
  const XWindow receiver = FindDropReceiver(display, target);
  const auto send = [&](const char* name, std::initializer_list<long> words) {
    // The message goes to the receiver but names the target, so that a proxy can tell which window
    // is meant.
    XEvent event{.xclient = {.type = ClientMessage, .window = target, .message_type = Atom(atom(name)), .format = 32}};
    event.xclient.data.l[0] = static_cast<long>(source);
    std::ranges::copy(words, event.xclient.data.l + 1);
    XSendEvent(display, receiver, False, NoEventMask, &event);
  };
  XEvent event;
  const auto await = [&](int kind) { return Eventually([&] { return XCheckTypedEvent(display, kind, &event); }); };
  const auto accepted = [&](const char* name) {
    return await(ClientMessage) && event.xclient.message_type == Atom(atom(name)) && event.xclient.data.l[1] & 1;
  };

  XSetSelectionOwner(display, atom("XdndSelection"), source, CurrentTime);
  // The top byte holds the protocol version: 5 << 24 is 0x05000000. The word's lowest bit is 0,
  // which says that the types stand in the message itself.
  send("XdndEnter", {5 << 24, atom(type)});
  send("XdndPosition", {0, 0, CurrentTime, atom("XdndActionCopy")});
  if (!accepted("XdndStatus")) return false;
  send("XdndDrop", {0, CurrentTime});
  if (!await(SelectionRequest)) return false;
  const XSelectionRequestEvent request = event.xselectionrequest;
  // The data has to be in the property before the notification, which is the receiver's cue to
  // read it.
  XChangeProperty(display, request.requestor, request.property, request.target, 8, PropModeReplace,
                  reinterpret_cast<const unsigned char*>(data.data()), static_cast<int>(data.size()));
  SendSelectionNotify(display, request);
  return accepted("XdndFinished");
}

void SetWorkArea(VirtualDisplay& x, NativeBox area) {
  Display* display = x.GetConnection();
  const long numbers[] = {area.x, area.y, area.width, area.height};
  XChangeProperty(display, DefaultRootWindow(display), XInternAtom(display, "_NET_WORKAREA", False), XA_CARDINAL, 32,
                  PropModeReplace, reinterpret_cast<const unsigned char*>(numbers), 4);
  XSync(display, False);
}

void SetMonitors(VirtualDisplay& x, const std::vector<NativeBox>& boxes) {
  Display* display = x.GetConnection();
  const Window root = DefaultRootWindow(display);
  XRRScreenResources* resources = XRRGetScreenResources(display, root);
  for (int i = 0; const NativeBox& box : boxes) {
    // The first one takes the screen's only output, which would otherwise remain a monitor of the whole screen.
    XRRMonitorInfo monitor{.name = XInternAtom(display, ("Monitor" + std::to_string(i)).c_str(), False),
                           .primary = i == 0,
                           .noutput = i == 0,
                           .x = box.x,
                           .y = box.y,
                           .width = box.width,
                           .height = box.height,
                           .outputs = resources->outputs};
    // The outputs are borrowed from `resources`, which has to stay until the last monitor is set.
    XRRSetMonitor(display, root, &monitor);
    i++;
  }
  XRRFreeScreenResources(resources);
  XSync(display, False);
}

void ResizeWindow(VirtualDisplay& x, XWindow window, NativePoint size) {
  XResizeWindow(x.GetConnection(), window, size.x, size.y);
  XSync(x.GetConnection(), False);
}

void EndClient(VirtualDisplay& x, XWindow window, bool hostEndsToo) {
  // The handler belongs to the whole process and has to be in place before a connection breaks.
  // When it returns, Xlib goes on to its own exit handling; abort ends the process on the spot.
  XSetIOErrorHandler(hostEndsToo ? [](Display*) -> int { std::abort(); } : [](Display*) { return 0; });
  XKillClient(x.GetConnection(), window);
  XSync(x.GetConnection(), False);
}

void ReplaceKeySymbol(VirtualDisplay& x, const char* name, const char* newName) {
  Display* display = x.GetConnection();
  KeySym symbol = XStringToKeysym(newName);
  XChangeKeyboardMapping(display, XKeysymToKeycode(display, XStringToKeysym(name)), 1, &symbol, 1);
  XSync(display, False);
}

// Owns CLIPBOARD_MANAGER before `end` starts, so that the ending program finds a manager. `end`
// gets its own thread because it may wait for the answer given here; every return joins it. The
// result is empty when no request comes in time, when it is not for SAVE_TARGETS, or when the
// owner refuses `target`.
std::string ServeAsClipboardManager(VirtualDisplay& x, const char* target, const std::function<void()>& end) {
  Display* const display = x.GetConnection();
  const Window window = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0);
  const auto atom = [&](const char* name) { return XInternAtom(display, name, False); };
  XSetSelectionOwner(display, atom("CLIPBOARD_MANAGER"), window, CurrentTime);
  XSync(display, False);
  std::jthread program(end);
  XEvent request, event;
  const auto await = [&](int kind, XEvent& found) {
    return Eventually([&] { return XCheckTypedWindowEvent(display, window, kind, &found); });
  };
  if (!await(SelectionRequest, request) || request.xselectionrequest.target != atom("SAVE_TARGETS")) return "";
  XConvertSelection(display, atom("CLIPBOARD"), atom(target), atom("SAVED"), window, CurrentTime);
  if (!await(SelectionNotify, event) || event.xselection.property == None) return "";
  Atom type;
  int format;
  unsigned long count, rest;
  unsigned char* data = nullptr;
  // The length counts units of 32 bits, so 1 << 20 allows 4 MiB. True deletes the property once it
  // was read to its end.
  XGetWindowProperty(display, window, atom("SAVED"), 0, 1 << 20, True, AnyPropertyType, &type, &format, &count, &rest,
                     &data);
  const std::string saved(reinterpret_cast<char*>(data), count);
  XFree(data);
  // This releases the program, whose clipboard may be gone afterwards, so the text is read first.
  SendSelectionNotify(display, request.xselectionrequest);
  XSync(display, False);
  return saved;
}

// Programs look for input methods in the root's XIM_SERVERS, and take one as running while its
// selection has an owner: "demo" becomes "@server=demo". The owner here is a bare window for which
// nothing is answered. The list is replaced, so other methods vanish from it.
void AddHangingInputMethod(VirtualDisplay& x, const char* name) {
  Display* const display = x.GetConnection();
  const Window root = DefaultRootWindow(display);
  const Atom server = XInternAtom(display, ("@server=" + std::string(name)).c_str(), False);
  XSetSelectionOwner(display, server, XCreateSimpleWindow(display, root, 0, 0, 1, 1, 0, 0, 0), CurrentTime);
  XChangeProperty(display, root, XInternAtom(display, "XIM_SERVERS", False), XA_ATOM, 32, PropModeReplace,
                  reinterpret_cast<const unsigned char*>(&server), 1);
  XSync(display, False);
}

void MoveWindow(VirtualDisplay& x, XWindow window, NativePoint position) {
  XMoveWindow(x.GetConnection(), window, position.x, position.y);
  XSync(x.GetConnection(), False);
}

// Climbs from parent to parent. WM_STATE marks the window that the manager looks after, so the
// climb ends there and not at the frame around it; without a manager it ends at a child of the
// root. If a query fails, the last window reached is the answer.
XWindow FindTopLevel(VirtualDisplay& x, XWindow window) {
  Display* display = x.GetConnection();
  for (;;) {
    const bool managed = HasProperty(display, window, "WM_STATE");
    Window root = 0, parent = 0, *children = nullptr;
    unsigned childCount = 0;
    if (managed || !XQueryTree(display, window, &root, &parent, &children, &childCount)) return window;
    XFree(children);
    if (parent == root) return window;
    window = parent;
  }
}

XWindow GetRoot(VirtualDisplay& x) {
  return DefaultRootWindow(x.GetConnection());
}

bool HasWindowManager(VirtualDisplay& x) {
  return HasProperty(x.GetConnection(), GetRoot(x), "_NET_SUPPORTING_WM_CHECK");
}

std::string GetTitle(VirtualDisplay& x, XWindow window) {
  XTextProperty name;
  if (!XGetWMName(x.GetConnection(), window, &name) || !name.value) return {};
  const std::string title = reinterpret_cast<char*>(name.value);
  XFree(name.value);
  return title;
}

// Searches depth first and tests a parent before its children. A child that is not viewable is
// skipped with all below it, since nothing inside it can be viewable either.
XWindow FindTitleWith(VirtualDisplay& x, const std::string& text, XWindow below) {
  for (const XWindow child : x.GetChildren(below ? below : DefaultRootWindow(x.GetConnection()))) {
    if (!x.CanBeSeen(child)) continue;
    if (GetTitle(x, child).find(text) != std::string::npos) return child;
    if (const XWindow found = FindTitleWith(x, text, child)) return found;
  }
  return 0;
}

void SetFocus(VirtualDisplay& x, XWindow window) {
  XSetInputFocus(x.GetConnection(), window, RevertToParent, CurrentTime);
  XSync(x.GetConnection(), False);
}

void RefuseKeyboard(VirtualDisplay& x, XWindow window, bool popup) {
  // Both settings matter at the moment a window is mapped, so they are changed while it is not.
  x.SetMapped(window, false);
  XSetWindowAttributes attributes{.override_redirect = popup};
  XChangeWindowAttributes(x.GetConnection(), window, CWOverrideRedirect, &attributes);
  XWMHints hints{.flags = InputHint, .input = False};
  XSetWMHints(x.GetConnection(), window, &hints);
  x.SetMapped(window, true);
}

// Only where the program listens itself: a further listener would change which window gets a key.
void WatchKeys(VirtualDisplay& x, XWindow window, XWindow except) {
  XWindowAttributes attributes;
  if (window == except || !XGetWindowAttributes(x.GetConnection(), window, &attributes)) return;
  // all_event_masks joins what all clients have selected, so the result is KeyPressMask if
  // somebody listens for presses here, and 0 otherwise.
  XSelectInput(x.GetConnection(), window, attributes.all_event_masks & KeyPressMask);
  for (const XWindow child : x.GetChildren(window)) WatchKeys(x, child, except);
}

void RaiseWindow(VirtualDisplay& x, XWindow window) {
  XRaiseWindow(x.GetConnection(), window);
  XSync(x.GetConnection(), False);
}

// Adds one for each client and then its resources of every type: two clients with 4 and 3
// resources make 2 + 4 + 3 = 9. The test's own connection is among them.
size_t CountServerResources(VirtualDisplay& x) {
  int clientCount = 0;
  XResClient* clients = nullptr;
  if (!XResQueryClients(x.GetConnection(), &clientCount, &clients)) throw std::runtime_error("No X-Resource extension");
  size_t count = clientCount;
  for (const XResClient& client : std::span(clients, clientCount)) {
    int typeCount = 0;
    XResType* types = nullptr;
    // A client can leave between the two questions; it then counts as one without resources.
    if (!XResQueryClientResources(x.GetConnection(), client.resource_base, &typeCount, &types)) continue;
    for (const XResType& type : std::span(types, typeCount)) count += type.count;
    XFree(types);
  }
  XFree(clients);
  return count;
}

FocusGuard::FocusGuard(XWindow inner, XWindow top)
    : thread([=](const std::stop_token& stop) {
        Display* display = XOpenDisplay(nullptr);
        while (display && !stop.stop_requested()) {
          Window focus = 0;
          int revert = 0;
          XGetInputFocus(display, &focus, &revert);
          if (focus == inner) XSetInputFocus(display, top, RevertToPointerRoot, CurrentTime);
          std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        if (display) XCloseDisplay(display);
      }) {}

// Waits on the promise until the thread owns the clipboard, so that a paste right afterwards finds
// an owner.
SlowClipboard::SlowClipboard() {
  std::promise<void> copied;
  thread = std::jthread([&copied](const std::stop_token& stop) {
    Display* display = XOpenDisplay(nullptr);
    const auto atom = [&](const char* name) { return XInternAtom(display, name, False); };
    const Window window = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0);
    XSetSelectionOwner(display, atom("CLIPBOARD"), window, CurrentTime);
    XSync(display, False);
    copied.set_value();
    XSelectionRequestEvent sending{};
    for (XEvent event; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(50))) {
      const auto write = [&](const XSelectionRequestEvent& to, Atom type, int bits, const void* data, int count) {
        XChangeProperty(display, to.requestor, to.property, type, bits, PropModeReplace,
                        static_cast<const unsigned char*>(data), count);
      };
      while (XCheckTypedEvent(display, SelectionRequest, &event)) {
        const XSelectionRequestEvent request = event.xselectionrequest;
        const long targets[] = {static_cast<long>(atom("UTF8_STRING")), XA_STRING}, length = 1;
        if (request.target == atom("TARGETS")) {
          write(request, XA_ATOM, 32, targets, 2);
        } else {
          // The requestor deletes the property to ask for the next piece, and this connection
          // hears of it through this mask. It is set before the answer goes out, so that no
          // deletion is missed.
          XSelectInput(display, request.requestor, PropertyChangeMask);
          write(request, atom("INCR"), 32, &length, 1);
          sending = request;
        }
        SendSelectionNotify(display, request);
      }
      // An empty piece would end the transfer. Each piece here has one byte, so the receiver sees
      // no end.
      while (XCheckTypedEvent(display, PropertyNotify, &event))  // the next letter, when one was taken
        if (event.xproperty.state == PropertyDelete) write(sending, sending.target, 8, "x", 1);
      XSync(display, False);
    }
    XCloseDisplay(display);
  });
  copied.get_future().get();
}

BusyServer::BusyServer()
    : thread([](const std::stop_token& stop) {
        Display* display = XOpenDisplay(nullptr);
        for (int turn = 0; display && !stop.stop_requested(); turn++) {
          // The grab shuts out all other connections until the ungrab. The XSync after each makes
          // sure that it has taken effect before the pause starts.
          XGrabServer(display);
          XSync(display, False);
          // Asks for 0 to 30 ms in an uneven pattern: turn 4 gives 28, turn 5 gives 35 % 31 = 4.
          std::this_thread::sleep_for(std::chrono::milliseconds(turn * 7 % 31));
          XUngrabServer(display);
          XSync(display, False);
          std::this_thread::sleep_for(std::chrono::microseconds(turn * 370 % 3000));
        }
        if (display) XCloseDisplay(display);
      }) {}
