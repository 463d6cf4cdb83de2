#pragma once

#include "gfx/bitmap.h"
#include "gfx/span_ops.h"

/// Puts one colour into those pixels of a bitmap that its clip rectangle lets through. Every shape and line is drawn
/// with it. A shape never looks at the clip rectangle to decide how a pixel is covered: clipping only removes pixels,
/// so that a picture repaired in parts looks like one drawn at once.
class Painter {
 public:
  Painter(ZBitmap& bitmap, ZColor color, ZColorOp op)
      : bitmap(bitmap), clip(bitmap.GetClipRect()), color(color), ops(GetSpanOps(op)) {}

  /// False when nothing would be drawn, whatever the shape.
  explicit operator bool() const { return ops && !clip.IsEmpty(); }
  const ZRect& GetClip() const { return clip; }

  /// A pixel with a coverage of 0 is still painted, with a weight of 0.
  void Plot(int64_t x, int64_t y, int coverage) const {
    if (x < clip.left || x > clip.right || y < clip.top || y > clip.bottom) return;
    ops->fill(bitmap.GetRow(static_cast<int>(y)) + x, 1, color, GetWeight(color.alpha, coverage));
  }

  /// Full coverage from `left` to `right`, both included.
  void Row(int64_t left, int64_t right, int64_t y) const {
    if (y < clip.top || y > clip.bottom) return;
    left = std::max<int64_t>(left, clip.left);
    right = std::min<int64_t>(right, clip.right);
    if (left > right) return;
    ops->fill(bitmap.GetRow(static_cast<int>(y)) + left, static_cast<int>(right - left + 1), color, color.alpha);
  }

  /// Full coverage from `top` to `bottom`, both included.
  void Column(int64_t x, int64_t top, int64_t bottom) const {
    top = std::max<int64_t>(top, clip.top);
    bottom = std::min<int64_t>(bottom, clip.bottom);
    for (int64_t y = top; y <= bottom; ++y) Plot(x, y, 255);
  }

 private:
  ZBitmap& bitmap;
  const ZRect clip;
  const ZColor color;
  const SpanOps* ops;
};
