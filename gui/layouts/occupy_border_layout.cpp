/*
 * Shrinks the remaining area by four margins and reports them as strips without a gap, since
 * GetSpacing gives 0 for a layout without controls.
 */
#include "gui/layouts/occupy_border_layout.h"

#include "core/base/exception.h"
#include "core/text/formatter.h"

void ZLayoutOccupyBorder::PrepareControl(ZControl&) {
  throw ZException(Format(Translate("Service \"{0}\" is not implemented."), "add control to occupy-space layout"),
                   ZErrorCode::NotImplemented);
}

void ZLayoutOccupyBorder::LoadFromXml(const ZXMLItem& item) {
  ZLayout::LoadFromXml(item);
  MarginLeft = ReadLength(item, "x1", MarginLeft);
  MarginTop = ReadLength(item, "y1", MarginTop);
  MarginRight = ReadLength(item, "x2", MarginRight);
  MarginBottom = ReadLength(item, "y2", MarginBottom);
}

ZRect ZLayoutOccupyBorder::Arrange(ZRect rect) {
  const int left = rect.left + MarginLeft, top = rect.top + MarginTop;
  // Edges are inclusive, so margins that are too large still leave one pixel: 0 to 9 with margins
  // of 8 becomes 8 to 8, where the right edge would otherwise be 1.
  return {left, top, std::max(left, rect.right - MarginRight), std::max(top, rect.bottom - MarginBottom)};
}

void ZLayoutOccupyBorder::ComputeSize(ZLayoutSizes& sizes, SizeComputer) {
  const ZPoint margins{MarginLeft + MarginRight, MarginTop + MarginBottom};
  AddStrip(sizes, false, margins.y, margins.x);
  AddStrip(sizes, true, margins.x, margins.y);
  sizes.spare = {};
}
