/*
 * Turns a picture into a pointer that the server keeps. Create first makes each pixel either
 * opaque or fully clear and moves the hot spot inside the picture. It then uploads the result
 * through XRender, or as two bitmaps where that has no ARGB format. The finished object refers to
 * the connection only weakly.
 */
#include "platform/linux/x11_cursor.h"

#include <X11/extensions/Xrender.h>

#include <algorithm>
#include <cstring>

namespace {

/// For servers that know no pointers in colour: black where it is dark, else white.
Cursor CreateInTwoColors(X11Connection& x, const std::vector<uint32_t>& argb, int width, NativePoint hotSpot) {
  const int height = static_cast<int>(argb.size()) / width, rowBytes = (width + 7) / 8;
  std::vector<char> dark(rowBytes * height), opaque(rowBytes * height);
  for (int i = 0; i < std::ssize(argb); i++) {
    // Rows are padded to whole bytes and the lowest bit is the leftmost pixel, as
    // XCreateBitmapFromData expects. With width 10, pixel 19 is row 1, column 9: byte 1 * 2 + 1 =
    // 3, bit 1 << 1 = 2.
    const int byte = i / width * rowBytes + i % width / 8, bit = 1 << i % width % 8;
    // Green counts twice, so white gives 1020. Grey 127 gives 508 and turns black, grey 128 gives
    // 512 and turns white.
    const uint32_t brightness = (argb[i] >> 16 & 255) + 2 * (argb[i] >> 8 & 255) + (argb[i] & 255);
    if (argb[i] >> 24) opaque[byte] |= bit;
    if (brightness < 512) dark[byte] |= bit;
  }
  const Pixmap source = XCreateBitmapFromData(x.display, x.root, dark.data(), width, height);
  const Pixmap mask = XCreateBitmapFromData(x.display, x.root, opaque.data(), width, height);
  XColor black{}, white{.red = 65535, .green = 65535, .blue = 65535};
  const Cursor id = XCreatePixmapCursor(x.display, source, mask, &black, &white, hotSpot.x, hotSpot.y);
  XFreePixmap(x.display, source);
  XFreePixmap(x.display, mask);
  return id;
}

}  // namespace

std::unique_ptr<X11Cursor> X11Cursor::Create(const std::shared_ptr<X11Connection>& connection, NativePixels pixels,
                                             NativePoint hotSpot, int threshold) {
  constexpr int Depth = 32;
  if (connection->IsLost()) return std::make_unique<X11Cursor>(connection, None);  // no window will show it
  Display* display = connection->display;
  // An empty picture becomes a single pixel that stays 0, since the copy below is skipped.
  const int width = std::max(pixels.width, 1), height = std::max(pixels.height, 1);
  std::vector<uint32_t> argb(static_cast<size_t>(width) * height);
  if (pixels.width > 0 && pixels.height > 0) {
    std::memcpy(argb.data(), pixels.data, argb.size() * sizeof argb[0]);
    // With threshold 128, 0x7FFFFFFF becomes 0 and 0x80FFFFFF becomes 0xFFFFFFFF. Both results are
    // also valid as the premultiplied colours that XRender works with.
    for (uint32_t& pixel : argb) pixel = static_cast<int>(pixel >> 24) < threshold ? 0 : pixel | 0xFF000000;
  }

  hotSpot = {std::clamp(hotSpot.x, 0, width - 1), std::clamp(hotSpot.y, 0, height - 1)};
  const XRenderPictFormat* format = XRenderFindStandardFormat(display, PictStandardARGB32);
  if (!format) return std::make_unique<X11Cursor>(connection, CreateInTwoColors(*connection, argb, width, hotSpot));

  const Pixmap pixmap = XCreatePixmap(display, connection->root, width, height, Depth);
  GC gc = XCreateGC(display, pixmap, 0, nullptr);
  XImage image = DescribeImage({argb.data(), width, height}, Depth);
  XPutImage(display, pixmap, gc, &image, 0, 0, 0, 0, width, height);
  const Picture picture = XRenderCreatePicture(display, pixmap, format, 0, nullptr);
  const Cursor id = XRenderCreateCursor(display, picture, hotSpot.x, hotSpot.y);
  XRenderFreePicture(display, picture);
  XFreeGC(display, gc);
  XFreePixmap(display, pixmap);
  return std::make_unique<X11Cursor>(connection, id);
}

X11Cursor::~X11Cursor() {
  if (const auto x = connection.lock()) XFreeCursor(x->display, id);
}
