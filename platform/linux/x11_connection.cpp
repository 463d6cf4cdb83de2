/*
 * Opens a connection to the X display and wraps requests for atoms, properties, windows and the
 * pointer. Failures that Xlib would by default answer by ending the process are caught here:
 * protocol errors are dropped, and a lost connection is marked so that later requests are thrown
 * away. Callers learn of the loss from IsLost, which Poll also asks before and after its wait. Two
 * helpers describe pixels as an XImage and turn UTF-8 into UTF-16.
 */
#include "platform/linux/x11_connection.h"

#include <X11/Xlibint.h>
#include <X11/Xutil.h>
#include <poll.h>

#undef min  // macros of Xlibint.h
#undef max

#include <algorithm>

#include "platform/utf8.h"

namespace {

// Asked for in one request, since each single one would wait for the server while an editor opens.
constexpr const char* CommonAtoms[] = {"UTF8_STRING", "_NET_WM_NAME", "_NET_WORKAREA", "_NET_CURRENT_DESKTOP",
                                       "XdndAware",   "WM_STATE",     "WM_PROTOCOLS",  "WM_DELETE_WINDOW"};

// False tells Xlib that the error is dealt with, so it does not reach the error handler, which is
// one for the whole process and may be the host's.
Bool DropError(Display*, XErrorEvent*, xError*) {
  return False;
}

/// Later requests come to nothing. Xlib alone would store them until its buffer overflows.
void Abandon(Display* display) {
  // The flag keeps Xlib from using the connection again. The handler runs after each request and
  // winds the buffer back to its start, so the buffer cannot fill up.
  display->flags = display->flags | XlibDisplayIOError;
  display->synchandler = [](Display* lost) {
    lost->bufptr = lost->buffer;
    return 0;
  };
}

}  // namespace

std::shared_ptr<X11Connection> X11Connection::Open() {
  // Has to come before the display is opened, or the display gets no lock and LockDisplay below
  // does nothing.
  XInitThreads();
  Display* display = XOpenDisplay(nullptr);
  if (!display) return nullptr;
  // From here on the connection closes the display, also when no visual fits and null is returned.
  std::shared_ptr<X11Connection> x(new X11Connection(display));
  // These hooks belong to this display alone; other connections in the process keep their error
  // handling.
  for (int code = 1; code <= 255; code++) XESetWireToError(display, code, DropError);
  // Xlib would end the process. It has unlocked the display for that, and unlocks it again once we return.
  const auto onLost = [](Display* lost, void*) {
    Abandon(lost);
    LockDisplay(lost);
  };
  XSetIOErrorExitHandler(display, onLost, nullptr);

  const int screen = DefaultScreen(display);
  if (XVisualInfo info; DefaultDepth(display, screen) == Depth) {
    x->visual = DefaultVisual(display, screen);
    x->colormap = DefaultColormap(display, screen);
  } else if (XMatchVisualInfo(display, screen, Depth, TrueColor, &info)) {
    x->visual = info.visual;
    // A colormap must be of the same visual as the window that uses it, so that of the screen does
    // not serve here.
    x->colormap = XCreateColormap(display, x->root, info.visual, AllocNone);
  } else {
    return nullptr;
  }

  Atom atoms[std::size(CommonAtoms)];
  // If this fails, nothing is stored and GetAtom asks for each name when it is needed.
  if (XInternAtoms(display, const_cast<char**>(CommonAtoms), std::size(atoms), False, atoms))
    for (size_t i = 0; i < std::size(atoms); i++) x->atoms[CommonAtoms[i]] = atoms[i];
  return x;
}

X11Connection::~X11Connection() {
  XCloseDisplay(display);
}

bool X11Connection::IsLost() {
  // Xlib should not find out by itself: it would first call a handler of the host's, and those of GTK end the process.
  pollfd file{ConnectionNumber(display), 0, 0};
  // No events are asked for, so poll reports only a hang-up or an error; waiting input does not
  // count as a loss.
  if (!(display->flags & XlibDisplayIOError) && poll(&file, 1, 0) > 0) Abandon(display);
  return display->flags & XlibDisplayIOError;
}

Atom X11Connection::GetAtom(const std::string& name) {
  Atom& atom = atoms[name];
  // A new name starts with 0 in the map. If the request fails it stays 0, and the next call asks
  // again.
  if (!atom) atom = XInternAtom(display, name.c_str(), False);
  return atom;
}

X11Connection::Property X11Connection::GetProperty(Window window, Atom name, bool remove) {
  // The length counts units of 4 bytes, so this allows 64 MiB. The server removes a property only
  // when it was read to its end.
  constexpr long MaxWords = 1 << 24;
  Property property;
  int bits = 0;
  unsigned long count = 0, rest = 0;
  unsigned char* data = nullptr;
  if (XGetWindowProperty(display, window, name, 0, MaxWords, remove, AnyPropertyType, &property.type, &bits, &count,
                         &rest, &data) != Success)
    return {};
  if (bits == 8) property.bytes.assign(reinterpret_cast<char*>(data), count);
  // Xlib hands out 32-bit items as longs, which take 8 bytes each on 64-bit systems; `count` is
  // the number of items. A property that does not exist has 0 bits and leaves both containers
  // empty.
  if (bits == 32) property.numbers.assign(reinterpret_cast<long*>(data), reinterpret_cast<long*>(data) + count);
  if (data) XFree(data);
  return property;
}

// Format 32 means an array of longs for Xlib here too, whatever their size.
void X11Connection::SetProperty(Window window, Atom name, Atom type, std::span<const long> numbers) {
  XChangeProperty(display, window, name, type, 32, PropModeReplace,
                  reinterpret_cast<const unsigned char*>(numbers.data()), static_cast<int>(numbers.size()));
}

void X11Connection::SetBytesProperty(Window window, Atom name, Atom type, std::string_view bytes) {
  XChangeProperty(display, window, name, type, 8, PropModeReplace, reinterpret_cast<const unsigned char*>(bytes.data()),
                  static_cast<int>(bytes.size()));
}

void X11Connection::SendMessage(Window window, const char* type, std::initializer_list<long> data) {
  XEvent event{.xclient = {.type = ClientMessage, .window = window, .message_type = GetAtom(type), .format = 32}};
  // The event has room for five longs, so `data` must not have more. Those not given stay 0.
  std::ranges::copy(data, event.xclient.data.l);
  // Without an event mask the message goes to the client that created the window.
  XSendEvent(display, window, False, NoEventMask, &event);
}

std::vector<Window> X11Connection::GetAncestry(Window window) {
  std::vector<Window> ancestry;
  // The window itself comes first and the root is left out: for a window in a frame on the root,
  // the result is the window, then the frame. If one vanishes meanwhile, those found so far are
  // returned.
  while (window && window != root) {
    Window itsRoot = 0, parent = 0, *children = nullptr;
    unsigned count = 0;
    if (!XQueryTree(display, window, &itsRoot, &parent, &children, &count)) break;
    if (children) XFree(children);
    ancestry.push_back(std::exchange(window, parent));
  }
  return ancestry;
}

std::vector<Window> X11Connection::GetWindowsUnderPointer() {
  std::vector<Window> windows;
  // Each query gives the direct child under the pointer, so the list runs from the outermost
  // window to the innermost.
  for (Window window = QueryPointer(root).child; window; window = QueryPointer(window).child) windows.push_back(window);
  return windows;
}

NativePoint X11Connection::GetScreenPosition(Window window) {
  NativePoint position;
  Window child = 0;
  // Translates the window's own origin to the root, which also works for windows nested in others.
  XTranslateCoordinates(display, window, root, 0, 0, &position.x, &position.y, &child);
  return position;
}

X11Connection::Pointer X11Connection::QueryPointer(Window window) {
  Pointer pointer;
  Window itsRoot = 0;
  NativePoint onScreen;
  XQueryPointer(display, window, &itsRoot, &pointer.child, &onScreen.x, &onScreen.y, &pointer.position.x,
                &pointer.position.y, &pointer.state);
  return pointer;
}

bool X11Connection::Poll(int milliseconds, int otherFile) {
  // poll skips a negative descriptor, so after a loss the other file and the time limit still
  // work.
  pollfd files[] = {{IsLost() ? -1 : ConnectionNumber(display), POLLIN, 0}, {otherFile, POLLIN, 0}};
  if (poll(files, std::size(files), milliseconds) <= 0) return false;
  (void)IsLost();  // before the caller looks for events
  // True only when the other file has something. Events of the display end the wait too, but give
  // false.
  return files[1].revents;
}

// The image refers to the caller's pixels without copying them, so they must outlive it. Rows
// follow each other without gaps: 100 pixels take 400 bytes. With the lowest byte first, these
// masks put blue first in memory, then green and red.
XImage DescribeImage(NativePixels pixels, int depth) {
  XImage image{.width = pixels.width,
               .height = pixels.height,
               .format = ZPixmap,
               .data = static_cast<char*>(const_cast<void*>(pixels.data)),
               .byte_order = LSBFirst,
               .bitmap_unit = 32,
               .bitmap_bit_order = LSBFirst,
               .bitmap_pad = 32,
               .depth = depth,
               .bytes_per_line = pixels.width * 4,
               .bits_per_pixel = 32,
               .red_mask = 0xFF0000,
               .green_mask = 0xFF00,
               .blue_mask = 0xFF};
  // Sets the functions that Xlib calls through the image, and must come after the fields are
  // filled in, as it checks them.
  XInitImage(&image);
  return image;
}

std::u16string ToUTF16(std::string_view text) {
  std::u16string wide;
  ZUTF8Decoder decoder;
  // One decoder serves the whole text, since a character may span several bytes: C3 A9 becomes the
  // single unit 00E9.
  for (const char byte : text) decoder.Feed(static_cast<uint8_t>(byte), [&](char16_t unit) { wide += unit; });
  return wide;
}
