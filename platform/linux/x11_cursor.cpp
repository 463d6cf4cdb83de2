#include "platform/linux/x11_cursor.h"

#include <X11/extensions/Xrender.h>

#include <algorithm>
#include <cstring>

std::unique_ptr<X11Cursor> X11Cursor::Create(const std::shared_ptr<X11Connection>& connection, NativePixels pixels,
                                             NativePoint hotSpot, int threshold) {
  constexpr int Depth = 32;
  if (connection->IsLost()) return std::make_unique<X11Cursor>(connection, None);  // no window will show it
  Display* display = connection->display;
  const XRenderPictFormat* format = XRenderFindStandardFormat(display, PictStandardARGB32);
  if (!format) return nullptr;

  const int width = std::max(pixels.width, 1), height = std::max(pixels.height, 1);
  std::vector<uint32_t> argb(static_cast<size_t>(width) * height);
  if (pixels.width > 0 && pixels.height > 0) {
    std::memcpy(argb.data(), pixels.data, argb.size() * sizeof argb[0]);
    for (uint32_t& pixel : argb) pixel = static_cast<int>(pixel >> 24) < threshold ? 0 : pixel | 0xFF000000;
  }

  const Pixmap pixmap = XCreatePixmap(display, connection->root, width, height, Depth);
  GC gc = XCreateGC(display, pixmap, 0, nullptr);
  XImage image = DescribeImage({argb.data(), width, height}, Depth);
  XPutImage(display, pixmap, gc, &image, 0, 0, 0, 0, width, height);
  const Picture picture = XRenderCreatePicture(display, pixmap, format, 0, nullptr);
  const Cursor id =
      XRenderCreateCursor(display, picture, std::clamp(hotSpot.x, 0, width - 1), std::clamp(hotSpot.y, 0, height - 1));
  XRenderFreePicture(display, picture);
  XFreeGC(display, gc);
  XFreePixmap(display, pixmap);
  return std::make_unique<X11Cursor>(connection, id);
}

X11Cursor::~X11Cursor() {
  if (const auto x = connection.lock()) XFreeCursor(x->display, id);
}
