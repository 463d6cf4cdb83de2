/*
 * Puts itself between the program and the X libraries: both image calls are defined here, note the
 * window, then go on to the library's function with unchanged arguments. The notes of every window
 * sit in one map under one lock, so a test may read a count while another thread draws.
 */
#include "tests/support/driver/picture_counter.h"

#include <dlfcn.h>

#include <chrono>
#include <map>
#include <mutex>

// Last, because of its macros.
#include <X11/Xlib.h>
#include <X11/extensions/XShm.h>

namespace {

using Clock = std::chrono::steady_clock;

struct Record {
  int pictures = 0;
  Clock::time_point lastPart;
};

std::mutex lock;
std::map<XWindow, Record> records;  // under lock

void NotePart(XWindow window) {
  const std::lock_guard hold(lock);
  Record& record = records[window];
  const Clock::time_point now = Clock::now();
  // The gap is measured from the previous part, not from the picture's first. Parts at 0, 8 and 16
  // ms are thus one picture, and one at 40 ms starts the second.
  if (now - std::exchange(record.lastPart, now) > std::chrono::milliseconds(10)) record.pictures++;
}

}  // namespace

int CountPictures(XWindow window) {
  const std::lock_guard hold(lock);
  return records[window].pictures;
}

extern "C" [[gnu::visibility("default")]] int XPutImage(Display* display, Drawable window, GC gc, XImage* image,
                                                        int fromX, int fromY, int toX, int toY, unsigned width,
                                                        unsigned height) {
  // RTLD_NEXT skips this definition; a plain call by name would recurse.
  static const auto put = reinterpret_cast<decltype(&XPutImage)>(dlsym(RTLD_NEXT, "XPutImage"));
  NotePart(window);
  return put(display, window, gc, image, fromX, fromY, toX, toY, width, height);
}

extern "C" [[gnu::visibility("default")]] Bool XShmPutImage(Display* display, Drawable window, GC gc, XImage* image,
                                                            int fromX, int fromY, int toX, int toY, unsigned width,
                                                            unsigned height, Bool notify) {
  // The program itself need not be linked with the library.
  static const auto put =
      reinterpret_cast<decltype(&XShmPutImage)>(dlsym(dlopen("libXext.so.6", RTLD_LAZY), "XShmPutImage"));
  NotePart(window);
  return put(display, window, gc, image, fromX, fromY, toX, toY, width, height, notify);
}
