/*
 * Derives drawers with a shifted origin, and reads or writes single pixels after testing them
 * against the clip rectangle in the target's coordinates.
 */
#include "gfx/drawer.h"

ZDrawer ZDrawer::At(ZPoint newOrigin, ZPoint newSize) const {
  ZDrawer part = *this;
  part.origin = origin + newOrigin;
  // A width of 100 and an x of 30 leave 70.
  part.size = {newSize.x ? newSize.x : size.x - newOrigin.x, newSize.y ? newSize.y : size.y - newOrigin.y};
  return part;
}

ZColor ZDrawer::GetPixel(ZPoint point) const {
  point = point + origin;
  return target->GetClipRect().Contains(point.x, point.y) ? target->GetRow(point.y)[point.x] : ZColor(0, 0, 0);
}

void ZDrawer::SetPixel(ZPoint point, ZColor color) {
  point = point + origin;
  if (target->GetClipRect().Contains(point.x, point.y)) target->GetRow(point.y)[point.x] = color;
}
