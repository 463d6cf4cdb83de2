/*
 * Sizes, aligns and paints the items that are not text. Measure raises the natural size to a
 * requested pixel or metric size, before any cell exists. Draw later resolves the requests again,
 * now against the real cell, narrows the cell to that extent and passes the result to the
 * subclass's DrawContent. Both rest on GetNaturalSize, so it must give the same answer for
 * measuring and drawing.
 */
#include "gui/styledtext/objects.h"

#include <cmath>

#include "gfx/drawer.h"
#include "gfx/span_ops.h"
#include "gui/styledtext/background.h"
#include "gui/styledtext/document.h"

namespace {

// The natural size is the lower limit: 50 % of a cell of 300 pixels asks for 150, but an object
// that is 200 wide gets 200. Pixels and metrics are capped at the cell first.
int GetExtent(const ZSTMLContext& context, const ZSizeText& requested, bool vertical, int cell, int natural) {
  if (!requested.IsSet()) return natural;
  // Widened to 64 bits because a parsed percentage can be as large as an int holds.
  if (requested.kind == ZSizeText::Kind::Percents)
    return std::max(LimitLength(int64_t{requested.value} * cell / 100), natural);
  return std::max(std::min(cell, context.GetPixels(requested, vertical)), natural);
}

/// Narrows the range `first` to `last` to `extent` pixels. `alignment`: 0 start, 1 centre, 2 end.
void Align(int& first, int& last, int extent, int alignment) {
  // Both ends are inclusive, so an extent that fills or exceeds the range leaves it as it is. With
  // 10 to 19 and an extent of 4, end alignment gives 16 to 19.
  if (extent > last - first) return;
  if (alignment != 0) first = alignment == 2 ? last - extent + 1 : (first - extent + last) / 2;
  last = first + extent - 1;
}

}  // namespace

ZPoint ZSTMLObject::Measure(ZSTMLContext& context, int) const {
  ZPoint size = GetNaturalSize(context);
  // Percentages are shares of a cell that this size decides.
  if (requestedWidth.kind != ZSizeText::Kind::Percents)
    size.x = std::max(size.x, context.GetPixels(requestedWidth, false));
  if (requestedHeight.kind != ZSizeText::Kind::Percents)
    size.y = std::max(size.y, context.GetPixels(requestedHeight, true));
  return size;
}

void ZSTMLObject::Draw(ZSTMLContext& context, ZRect cell, bool selected) const {
  const ZPoint natural = GetNaturalSize(context);
  ZRect rect = cell;
  Align(rect.left, rect.right, GetExtent(context, requestedWidth, false, cell.Width(), natural.x),
        static_cast<int>(horizontal));
  Align(rect.top, rect.bottom, GetExtent(context, requestedHeight, true, cell.Height(), natural.y),
        static_cast<int>(vertical));
  DrawContent(context, rect.Intersect(cell), selected);
}

// An image without a source, or with one that is not found, yields null; it then draws nothing and
// has a default natural size.
const ZBitmap* ZSTMLImage::FindBitmap(ZSTMLContext& context) const {
  if (auto* key = std::get_if<int>(&source)) return context.document.FindObjectBitmap(*key, context.drawer);
  if (auto* icon = std::get_if<ZStdIcon>(&source)) return context.drawer.GetStyleIcon(*icon);
  if (auto* bitmap = std::get_if<ZStdBitmap>(&source)) return context.drawer.GetStyleBitmap(*bitmap);
  return nullptr;
}

ZPoint ZSTMLImage::GetNaturalSize(ZSTMLContext& context) const {
  const ZBitmap* bitmap = FindBitmap(context);
  return bitmap ? bitmap->GetSize() : ZPoint();
}

void ZSTMLImage::DrawContent(ZSTMLContext& context, ZRect rect, bool) const {
  if (const ZBitmap* bitmap = FindBitmap(context))
    context.drawer.StretchBlt(rect, *bitmap, bitmap->GetBounds(), static_cast<uint8_t>(context.drawer.GetStateAlpha()),
                              ZColorOp::Alphablend);
}

void ZSTMLLine::DrawContent(ZSTMLContext& context, ZRect rect, bool selected) const {
  if (alpha == 0) return;
  const int y = (rect.top + rect.bottom - thickness) / 2;
  // The vertical margin is not applied here; it has its effect through the natural height.
  context.drawer.FillRectangle({rect.left + margin.x, y, rect.right - margin.x, y + thickness - 1},
                               InvertIf(selected, Faded(context.drawer.GetStyleColor(color), alpha)),
                               ZColorOp::Alphablend);
}

void ZSTMLRectangle::DrawContent(ZSTMLContext& context, ZRect rect, bool) const {
  if (borderColor.alpha != 0 && !rect.IsEmpty()) {
    context.drawer.Rectangle(rect, borderColor, ZColorOp::Alphablend);
    // The fill is blended, so it must stay off the border or it would tint it.
    rect = rect.Grown(-1);
  }
  if (color.alpha != 0) context.drawer.FillRectangle(rect, color, ZColorOp::Alphablend);
}

void ZSTMLIndicator::DrawContent(ZSTMLContext& context, ZRect rect, bool) const {
  // Maps a position to a pixel column, kept within the rectangle: with columns 0 to 100 and a
  // range of 0 to 1, 0.25 lands on 25. An empty range divides by zero; the result is tested before
  // the cast, because a double that is not finite has no int value.
  const auto xOf = [&](double position) {
    const double width = rect.right - rect.left, x = (position - minimum) * width / (maximum - minimum);
    return rect.left + (std::isfinite(x) ? static_cast<int>(std::max(std::min(x, width), 0.0)) : 0);
  };
  const int middleX = xOf(middle), valueX = xOf(value);
  if (color.alpha != 0 && maximum != minimum) {
    // With just two rows, 0 and 1, these edges would come out as 1 and 0, so they are put in
    // order.
    const auto [top, bottom] = std::minmax({rect.top + 1, rect.bottom - 1});
    // The value may lie on either side of the middle: 0.25 with a middle of 0.5 fills columns 25
    // to 50 of 100.
    context.drawer.FillRectangle({std::min(middleX, valueX), top, std::max(middleX, valueX), bottom}, color,
                                 ZColorOp::Alphablend);
  }
  rect = rect.Grown(-1);
  // The border colour also governs the mark at the middle, which is drawn last so that it lies
  // over the bar.
  if (borderColor.alpha == 0 || rect.IsEmpty()) return;
  context.drawer.Rectangle(rect, borderColor, ZColorOp::Alphablend);
  context.drawer.FillRectangle({middleX - 1, rect.top + 1, middleX + 1, rect.bottom - 1}, borderColor,
                               ZColorOp::Alphablend);
}
