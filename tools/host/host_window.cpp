/*
 * Holds one X connection with one window for a plug-in's editor, and reads pictures back from the
 * screen. Construction opens both but leaves the window unmapped until Show. ProcessEvents then
 * has to be called regularly, as resizes, keys and the wish to close arrive only there. Both
 * captures read the root window, so they also hold whatever lies on top.
 */
#include "tools/host/host_window.h"

#include "core/base/exception.h"
#include "core/io/file_stream.h"
#include "gfx/bitmap.h"
#include "gfx/image_files.h"

// Last, because of its macros.
#include <X11/Xlib.h>
#include <X11/Xutil.h>

struct ZHostWindow::Native {
  ~Native() {
    if (display) XCloseDisplay(display);  // destroys the window
  }

  /// Of the screen; the parts outside it stay transparent.
  ZBitmap Capture(const ZRect& rect) const {
    const int screen = DefaultScreen(display);
    // X answers a rectangle that leaves the screen with an error, so it is cut first. Bounds are
    // inclusive: a window 100 wide at x = -10 spans -10 to 89, is cut to 0 to 89, and screen
    // column 0 lands in bitmap column 10.
    const ZRect area = rect.Intersect({0, 0, DisplayWidth(display, screen) - 1, DisplayHeight(display, screen) - 1});
    XImage* const image = area.IsEmpty() ? nullptr
                                         : XGetImage(display, DefaultRootWindow(display), area.left, area.top,
                                                     area.Width(), area.Height(), AllPlanes, ZPixmap);
    if (!image) throw ZException("The screen could not be read.");
    ZBitmap bitmap(rect.Width(), rect.Height());
    for (int y = area.top; y <= area.bottom; y++)
      for (int x = area.left; x <= area.right; x++) {
        const unsigned long pixel = XGetPixel(image, x - area.left, y - area.top);
        bitmap.GetRow(y - rect.top)[x - rect.left] = ZColor(pixel >> 16, pixel >> 8, pixel);
      }
    XDestroyImage(image);
    return bitmap;
  }

  Display* display = nullptr;
  Window window = 0;
  Atom closeMessage = 0;
};

ZHostWindow::ZHostWindow(const std::string& title, ZPoint position, bool withAlpha)
    : native(std::make_unique<Native>()) {
  XInitThreads();
  // Stored in Native at once: if a later step throws, the member's destructor still closes the
  // connection.
  Display* const display = native->display = XOpenDisplay(nullptr);
  if (!display) throw ZException("There is no display for the editor. Is DISPLAY set?");
  const Window root = DefaultRootWindow(display);
  XVisualInfo visual{};
  if (!XMatchVisualInfo(display, DefaultScreen(display), withAlpha ? 32 : 24, TrueColor, &visual))
    throw ZException("The display does not have the colour depth.");
  // A window whose depth differs from its parent's needs a colormap and a border pixel of its own,
  // else X refuses it. The zeroed fields supply the pixels.
  XSetWindowAttributes attributes{};
  attributes.colormap = XCreateColormap(display, root, visual.visual, AllocNone);
  attributes.event_mask = StructureNotifyMask | KeyPressMask;
  native->window = XCreateWindow(display, root, position.x, position.y, size.x, size.y, 0, visual.depth, InputOutput,
                                 visual.visual, CWColormap | CWBorderPixel | CWBackPixel | CWEventMask, &attributes);
  XStoreName(display, native->window, title.c_str());
  native->closeMessage = XInternAtom(display, "WM_DELETE_WINDOW", False);
  XSetWMProtocols(display, native->window, &native->closeMessage, 1);
  XSync(display, False);  // the plug-in has another connection
}

ZHostWindow::~ZHostWindow() = default;

uintptr_t ZHostWindow::GetHandle() const {
  return native->window;
}

void ZHostWindow::Resize(ZPoint next) {
  // X rejects a width or height of 0. As the size is stored here, an event that reports the same
  // size later counts as no change.
  size = {std::max(next.x, 1), std::max(next.y, 1)};
  XResizeWindow(native->display, native->window, size.x, size.y);
  XSync(native->display, False);
}

void ZHostWindow::Show() {
  XMapWindow(native->display, native->window);
  XSync(native->display, False);
}

void ZHostWindow::ProcessEvents() {
  ZPoint newest = size;
  while (XPending(native->display)) {
    XEvent event;
    XNextEvent(native->display, &event);
    if (event.type == ConfigureNotify) newest = {event.xconfigure.width, event.xconfigure.height};
    if (event.type == KeyPress) onKey(XLookupKeysym(&event.xkey, 0));
    if (event.type == ClientMessage && static_cast<Atom>(event.xclient.data.l[0]) == native->closeMessage)
      closeRequested = true;
  }
  // Several resizes in one call end in one report: from 800x600 over 810x600 to 820x600, onResized
  // hears 820x600 once. The size is stored before the call, and a mere move reports nothing.
  if (std::exchange(size, newest) != newest) onResized(newest);
}

ZBitmap ZHostWindow::Capture() const {
  int x = 0, y = 0;
  Window child;
  // The window may sit inside a window manager's frame, so its place is asked for relative to the
  // root.
  XTranslateCoordinates(native->display, native->window, DefaultRootWindow(native->display), 0, 0, &x, &y, &child);
  return native->Capture({x, y, x + size.x - 1, y + size.y - 1});
}

ZBitmap ZHostWindow::CaptureScreen() const {
  Screen* const screen = DefaultScreenOfDisplay(native->display);
  return native->Capture({0, 0, WidthOfScreen(screen) - 1, HeightOfScreen(screen) - 1});
}

void WritePng(const std::string& path, const ZBitmap& bitmap) {
  ZStdFileStream file(ZString::FromUTF8(path), ZStdFileStream::Mode::Create);
  SavePNG(bitmap, file);
  file.Close();
}
