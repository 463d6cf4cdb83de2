#pragma once

#include <vector>

#include "gfx/bitmap.h"

class ZControl;

/// Keeps the picture of one window, and the areas of it that are out of date. Controls have no pixels of their own: an
/// area is repainted from the window's background up, by every control that touches it.
class ZRenderer {
 public:
  explicit ZRenderer(ZControl& window) : window(window) {}
  ~ZRenderer();

  /// In window coordinates. False when the area was pending already.
  bool InvalidateRect(const ZRect& area);
  /// Brings the picture to the window's size and paints the pending areas. Returns them, for copying to the screen.
  /// What controls invalidate meanwhile waits for the next call. A control that throws spoils only itself.
  std::vector<ZRect> Paint();
  const ZBitmap& GetBitmap() const { return bitmap; }
  /// For a hidden window: gives its picture's memory away.
  void ReleaseWindowBitmap();

  /// A picture of one control with its children, on the backgrounds that lie under it.
  static ZBitmap Capture(ZControl& control);
  /// The smallest area that covers both; an empty one counts for nothing.
  static ZRect Union(const ZRect& a, const ZRect& b);

 private:
  ZControl& window;
  ZBitmap bitmap;
  std::vector<ZRect> pending;
  bool painting = false;
};
