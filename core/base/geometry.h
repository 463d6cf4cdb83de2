#pragma once

#include <algorithm>

// Points, 2D vectors and pixel rectangles.

template <class T>
struct ZVector2DT {
  T x{}, y{};
  friend constexpr bool operator==(const ZVector2DT&, const ZVector2DT&) = default;
  friend constexpr ZVector2DT operator+(ZVector2DT a, ZVector2DT b) { return {a.x + b.x, a.y + b.y}; }
  friend constexpr ZVector2DT operator-(ZVector2DT a, ZVector2DT b) { return {a.x - b.x, a.y - b.y}; }
};
using ZPoint = ZVector2DT<int>;

/// Pixels from left to right and from top to bottom, both included. Empty when right < left or bottom < top.
struct ZRect {
  int left = 0, top = 0, right = -1, bottom = -1;

  static constexpr ZRect FromSize(ZPoint corner, ZPoint size) {
    return {corner.x, corner.y, corner.x + size.x - 1, corner.y + size.y - 1};
  }
  constexpr int Width() const { return right - left + 1; }
  constexpr int Height() const { return bottom - top + 1; }
  constexpr bool IsEmpty() const { return right < left || bottom < top; }
  constexpr bool Contains(int x, int y) const { return x >= left && x <= right && y >= top && y <= bottom; }
  constexpr ZRect Intersect(const ZRect& o) const {
    return {std::max(left, o.left), std::max(top, o.top), std::min(right, o.right), std::min(bottom, o.bottom)};
  }
  constexpr ZRect Moved(int x, int y) const { return {left + x, top + y, right + x, bottom + y}; }
  /// Larger by `pixels` on every side, or smaller when that is negative.
  constexpr ZRect Grown(int pixels) const { return {left - pixels, top - pixels, right + pixels, bottom + pixels}; }
  friend constexpr bool operator==(const ZRect&, const ZRect&) = default;
};
