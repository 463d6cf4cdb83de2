/*
 * Runs a private X server, with openbox on request, as child processes, and acts on it as a user
 * and a host program would. The constructor starts the server, connects, sets DISPLAY and then
 * starts the window manager, waiting for each program to be ready. As both work at their own pace,
 * the methods that change something synchronise with the server or poll with Eventually until the
 * effect shows, and throw if it does not come in time.
 */
#include "tests/support/x11/virtual_display.h"

#include <X11/XKBlib.h>
#include <X11/Xlibint.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#undef min  // macros of Xlibint.h
#undef max

#include <chrono>
#include <stdexcept>
#include <thread>

using namespace std::chrono_literals;

// The clock is looked at after the condition failed, so it is tested at least once and a late
// success still counts.
bool Eventually(const std::function<bool()>& condition, int seconds) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
  for (; !condition(); std::this_thread::sleep_for(2ms))
    if (std::chrono::steady_clock::now() > end) return false;
  return true;
}

ChildProcess::ChildProcess(const std::vector<std::string>& command) {
  std::vector<char*> arguments;
  for (const std::string& argument : command) arguments.push_back(const_cast<char*>(argument.c_str()));
  arguments.push_back(nullptr);
  int pipeEnds[2];
  // O_CLOEXEC keeps the ends out of programs started later; one that held the write end would keep
  // Read from seeing the end of the output. The copies that dup2 makes do not have the flag.
  if (pipe2(pipeEnds, O_CLOEXEC) != 0 || (id = fork()) < 0) throw std::runtime_error("Cannot start " + command[0]);
  if (id == 0) {
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    dup2(pipeEnds[1], STDOUT_FILENO);
    dup2(open("/dev/null", O_WRONLY), STDERR_FILENO);
    execvp(arguments[0], arguments.data());
    // Skips the exit handlers copied from the parent; 127 is what a shell reports for a command it
    // cannot find.
    _exit(127);
  }
  close(pipeEnds[1]);
  output = pipeEnds[0];
}

ChildProcess::~ChildProcess() {
  // Once the status is known the child is reaped, and its id may belong to another process.
  if (!status) kill(id, SIGTERM);
  // A program may hang in its own clean-up.
  for (int waited = 0; !TryGetStatus(); std::this_thread::sleep_for(1ms))
    if (++waited == 2000) kill(id, SIGKILL);
  close(output);
}

std::optional<int> ChildProcess::TryGetStatus() {
  // A child can be reaped once, so the result is kept. Signals are told apart by adding 128, as
  // shells do: SIGTERM, 15, gives 143. waitpid answers 0 while the child runs.
  if (int result = 0; !status && waitpid(id, &result, WNOHANG) != 0)
    status = WIFSIGNALED(result) ? 128 + WTERMSIG(result) : WEXITSTATUS(result);
  return status;
}

// Reads byte by byte so that nothing behind `end` is taken from the pipe. `end` itself is dropped;
// without one it reads until the output is closed.
std::string ChildProcess::Read(std::optional<char> end) {
  std::string text;
  for (char c; read(output, &c, 1) == 1 && c != end;) text += c;
  return text;
}

VirtualDisplay::VirtualDisplay(WindowManager manager, int width, int height) {
  const std::string screen = std::to_string(width) + "x" + std::to_string(height) + "x24";
  // Xvfb picks a free display number and writes it to descriptor 1, the pipe, once it is ready.
  // Reading that line is thus also the wait for its start.
  server.emplace(
      std::vector<std::string>{"Xvfb", "-displayfd", "1", "-screen", "0", screen, "-nolisten", "tcp", "-noreset"});
  const std::string number = server->Read('\n');
  XInitThreads();
  if (number.empty() || !(display = XOpenDisplay((":" + number).c_str()))) throw std::runtime_error("Cannot run Xvfb");
  // Windows vanish while they are looked at. The process's handler stays as it is, so that tests can watch it.
  for (int code = 1; code <= 255; code++) XESetWireToError(display, code, [](auto*, auto*, auto*) { return False; });
  // This comes before openbox starts, which inherits the environment and finds the server through
  // it.
  variable.emplace("DISPLAY", ":" + number);
  if (manager == WindowManager::Absent) return;
  // It runs this command once it is ready to manage windows.
  windowManager.emplace(std::vector<std::string>{"openbox", "--sm-disable", "--startup", "echo @"});
  std::string line;
  while (!(line = windowManager->Read('\n')).empty() && line != "@") {
  }
  if (line.empty()) throw std::runtime_error("Cannot run openbox");
}

VirtualDisplay::~VirtualDisplay() {
  // Members are destroyed after this body, so the server still runs here.
  XCloseDisplay(display);
}

void VirtualDisplay::Sync() {
  XSync(display, False);
}

XWindow VirtualDisplay::CreateHostWindow(NativeBox box, const std::string& title, int depth) {
  const Window root = DefaultRootWindow(display);
  XVisualInfo info;
  if (!XMatchVisualInfo(display, DefaultScreen(display), depth, TrueColor, &info))
    throw std::runtime_error("No visual");
  // A window whose depth differs from its parent's needs a colormap and a border pixel of its own,
  // or the server refuses it. The border pixel stays 0 but has to be in the mask.
  XSetWindowAttributes attributes{.background_pixel = 0xFF404040,
                                  .event_mask = KeyPressMask | KeyReleaseMask,
                                  .colormap = XCreateColormap(display, root, info.visual, AllocNone)};
  const Window window = XCreateWindow(display, root, box.x, box.y, box.width, box.height, 0, depth, InputOutput,
                                      info.visual, CWBackPixel | CWBorderPixel | CWEventMask | CWColormap, &attributes);
  // Static gravity makes the position count for the window's content, not for the frame that a
  // window manager adds.
  XSizeHints hints{.flags = USPosition | PWinGravity, .win_gravity = StaticGravity};
  XSetWMNormalHints(display, window, &hints);
  XStoreName(display, window, title.c_str());
  SetMapped(window, true);
  return window;
}

void VirtualDisplay::SetMapped(XWindow window, bool mapped) {
  mapped ? XMapWindow(display, window) : XUnmapWindow(display, window);
  // A window manager that is still starting can leave a request unread until its next event.
  const Atom nudge = XInternAtom(display, "TEST_NUDGE", False);
  const bool done = Eventually([&] {
    // Replacing a property with no data still raises an event for those who watch the root.
    XChangeProperty(display, DefaultRootWindow(display), nudge, nudge, 8, PropModeReplace, nullptr, 0);
    return CanBeSeen(window) == mapped;
  });
  if (!done) throw std::runtime_error("The host's window does not follow");
}

void VirtualDisplay::Destroy(XWindow window) {
  XDestroyWindow(display, window);
  Sync();
}

// Names keys by their unshifted symbol: pressing and releasing the A key gives "+a" and "-a", also
// with Shift held. The events are taken out of the queue, so a second call answers just newer
// ones.
std::vector<std::string> VirtualDisplay::TakeHostKeys() {
  Sync();
  std::vector<std::string> keys;
  for (XEvent event; XCheckMaskEvent(display, KeyPressMask | KeyReleaseMask, &event);) {
    const char* name = XKeysymToString(XkbKeycodeToKeysym(display, event.xkey.keycode, 0, 0));
    keys.push_back(std::string(event.type == KeyPress ? "+" : "-") + (name ? name : "?"));
  }
  return keys;
}

void VirtualDisplay::RequestClose(XWindow window) {
  const Atom protocols = XInternAtom(display, "WM_PROTOCOLS", False);
  XEvent event{.xclient = {.type = ClientMessage, .window = window, .message_type = protocols, .format = 32}};
  event.xclient.data.l[0] = static_cast<long>(XInternAtom(display, "WM_DELETE_WINDOW", False));
  XSendEvent(display, window, False, NoEventMask, &event);
  Sync();
}

// It takes one event after the other, so that its answer to a question is also the end of what came before.
void VirtualDisplay::AwaitWindowManager() {
  if (!windowManager) return;
  const Window root = DefaultRootWindow(display), unmanaged = XCreateSimpleWindow(display, root, 0, 0, 1, 1, 0, 0, 0);
  const Atom question = XInternAtom(display, "_NET_REQUEST_FRAME_EXTENTS", False);
  XEvent event{.xclient = {.type = ClientMessage, .window = unmanaged, .message_type = question, .format = 32}};
  // With these masks the message reaches whoever manages the root's children. `unmanaged` starts
  // without properties, so the first one on it is the answer.
  XSendEvent(display, root, False, SubstructureNotifyMask | SubstructureRedirectMask, &event);
  const bool answered = Eventually([&] {
    int count = 0;
    XFree(XListProperties(display, unmanaged, &count));
    return count > 0;
  });
  XDestroyWindow(display, unmanaged);
  if (!answered) throw std::runtime_error("The window manager does not answer");
}

void VirtualDisplay::MoveTo(NativePoint point) {
  XTestFakeMotionEvent(display, DefaultScreen(display), point.x, point.y, CurrentTime);
  Sync();
}

void VirtualDisplay::MoveBy(NativePoint distance) {
  XTestFakeRelativeMotionEvent(display, distance.x, distance.y, CurrentTime);
  Sync();
}

void VirtualDisplay::SetButton(int button, bool down) {
  XTestFakeButtonEvent(display, button, down, CurrentTime);
  // A window manager holds the pointer while it looks at a press, and loses presses that pile up meanwhile.
  const bool arrived = Eventually([&] {
    Window window = 0;
    int position = 0;
    unsigned state = 0;
    XQueryPointer(display, DefaultRootWindow(display), &window, &window, &position, &position, &position, &position,
                  &state);
    // The button bits follow one another: button 3 shifts Button1Mask, 256, by 2 to 1024. That
    // covers buttons 1 to 5.
    return ((state & (Button1Mask << (button - 1))) != 0) == down;
  });
  if (!arrived) throw std::runtime_error("The display does not take the mouse button");
}

void VirtualDisplay::Click(NativePoint point, int button) {
  MoveTo(point);
  SetButton(button, true);
  SetButton(button, false);
}

void VirtualDisplay::SetKey(const std::string& name, bool down) {
  // A symbol stands for its key alone: "A" presses the same key as "a", without Shift.
  const KeyCode code = XKeysymToKeycode(display, XStringToKeysym(name.c_str()));
  if (code == 0) throw std::runtime_error("No key " + name);
  XTestFakeKeyEvent(display, code, down, CurrentTime);
  Sync();
}

void VirtualDisplay::Key(const std::string& name) {
  SetKey(name, true);
  SetKey(name, false);
}

NativePoint VirtualDisplay::GetPointer() {
  Window root, child;
  NativePoint point, inWindow;
  unsigned state;
  XQueryPointer(display, DefaultRootWindow(display), &root, &child, &point.x, &point.y, &inWindow.x, &inWindow.y,
                &state);
  return point;
}

XWindow VirtualDisplay::GetFocus() {
  Window focus;
  int revert;
  XGetInputFocus(display, &focus, &revert);
  return focus;
}

std::vector<XWindow> VirtualDisplay::GetChildren(XWindow window) {
  Window root, parent, *children = nullptr;
  unsigned count = 0;
  if (!XQueryTree(display, window, &root, &parent, &children, &count) || !children) return {};
  const std::vector<XWindow> list(children, children + count);
  XFree(children);
  return list;
}

XWindow VirtualDisplay::FindWindow(const std::string& title) {
  return FindBelow(DefaultRootWindow(display), title);
}

// Searches depth first for exactly this title, and leaves out what lies inside a window that is
// not viewable.
XWindow VirtualDisplay::FindBelow(XWindow window, const std::string& title) {
  for (const XWindow child : GetChildren(window)) {
    if (!CanBeSeen(child)) continue;
    if (XTextProperty name; XGetWMName(display, child, &name) && name.value) {
      const bool matches = title == reinterpret_cast<char*>(name.value);
      XFree(name.value);
      if (matches) return child;
    }
    if (const XWindow found = FindBelow(child, title)) return found;
  }
  return 0;
}

bool VirtualDisplay::CanBeSeen(XWindow window) {
  XWindowAttributes attributes;
  // Viewable means that the window and its ancestors are mapped; one that others cover still
  // counts. A window that is gone gives false.
  return XGetWindowAttributes(display, window, &attributes) && attributes.map_state == IsViewable;
}

NativeBox VirtualDisplay::GetBox(XWindow window) {
  XWindowAttributes attributes;
  if (!XGetWindowAttributes(display, window, &attributes)) return {};
  NativeBox box{0, 0, attributes.width, attributes.height};
  Window child;
  // The attributes' position is relative to the parent, so the window's corner is translated to
  // the root instead.
  XTranslateCoordinates(display, window, attributes.root, 0, 0, &box.x, &box.y, &child);
  return box;
}

std::vector<uint32_t> VirtualDisplay::GetPixels(NativeBox box) {
  XImage* image =
      XGetImage(display, DefaultRootWindow(display), box.x, box.y, box.width, box.height, AllPlanes, ZPixmap);
  if (!image) throw std::runtime_error("The box is not on the screen");
  std::vector<uint32_t> pixels;
  // Goes row by row, so the pixel at x, y of the box has the index y * width + x: 23 for 3, 2 in a
  // width of 10. The mask keeps the 24 bits of colour.
  for (int y = 0; y < box.height; y++)
    for (int x = 0; x < box.width; x++) pixels.push_back(XGetPixel(image, x, y) & 0xFFFFFF);
  XDestroyImage(image);
  return pixels;
}
