#pragma once

#include <vector>

#include "core/base/geometry.h"
#include "core/values/color.h"

class ZAlphaMask;

/// A picture in memory, which a ZDrawer paints into and draws from. Rows go from the top and lie back to back.
/// A moved-from bitmap is empty.
class ZBitmap {
 public:
  ZBitmap() = default;
  ZBitmap(int width, int height) { Create({width, height}); }
  /// The copy's clip rectangle is the whole picture.
  ZBitmap(const ZBitmap& other) : size(other.size), clip(other.GetBounds()), pixels(other.pixels) {}
  ZBitmap(ZBitmap&& other) noexcept { Swap(other); }
  ZBitmap& operator=(ZBitmap other) noexcept {
    Swap(other);
    return *this;
  }

  /// Does nothing when the bitmap has this size. Otherwise all pixels are 0 and the clip rectangle is the whole
  /// picture. A width or height below 1 empties it. Throws "Out of memory.", after which it is empty.
  void Create(ZPoint newSize);
  void Clear() { *this = ZBitmap(); }

  int GetWidth() const { return size.x; }
  int GetHeight() const { return size.y; }
  ZPoint GetSize() const { return size; }
  bool IsEmpty() const { return pixels.empty(); }
  ZRect GetBounds() const { return ZRect::FromSize({}, size); }

  /// What drawing may change.
  const ZRect& GetClipRect() const { return clip; }
  /// Replaces the clip rectangle, cut to the picture.
  void SetClipRect(const ZRect& rect) {
    clip = rect.Intersect(GetBounds());
    if (clip.IsEmpty()) clip = {};  // its edges may lie anywhere, and drawers add to them
  }

  /// `y` lies in the picture.
  ZColor* GetRow(int y) { return pixels.data() + static_cast<size_t>(y) * size.x; }
  const ZColor* GetRow(int y) const { return pixels.data() + static_cast<size_t>(y) * size.x; }
  std::vector<ZColor>& GetPixels() { return pixels; }
  const std::vector<ZColor>& GetPixels() const { return pixels; }

  /// Every pixel, whatever the clip rectangle.
  void Fill(ZColor color);
  void FlipVertical();
  /// The alphas.
  ZAlphaMask ToAlphaMask() const;

 private:
  void Swap(ZBitmap& other) noexcept;

  ZPoint size;
  ZRect clip;
  std::vector<ZColor> pixels;
};
