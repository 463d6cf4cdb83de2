// Lets layout code be written once for rows and columns.
#pragma once

#include "core/base/geometry.h"

/// The coordinates of points and rectangles along one direction: `size.*axis.of`, `rect.*axis.first`.
struct ZLayoutAxis {
  explicit constexpr ZLayoutAxis(bool vertical)
      : vertical(vertical),
        of(vertical ? &ZPoint::y : &ZPoint::x),
        first(vertical ? &ZRect::top : &ZRect::left),
        last(vertical ? &ZRect::bottom : &ZRect::right) {}

  constexpr ZLayoutAxis Other() const { return ZLayoutAxis(!vertical); }
  constexpr int Length(const ZRect& rect) const { return rect.*last - rect.*first + 1; }

  bool vertical;
  int ZPoint::*of;
  int ZRect::*first;
  int ZRect::*last;
};

/// `weight` / `total` of `length`, rounded toward zero; 0 for a total below 1.
constexpr int GetShare(int length, int weight, int total) {
  return total > 0 ? static_cast<int>(static_cast<long long>(length) * weight / total) : 0;
}
