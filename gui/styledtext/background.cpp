/*
 * Paints the box behind styled items and tracks reverse video: a solid fill in the text colour
 * flips the state, a fill colour of the item's own ends it, and no fill passes it on.
 */
#include "gui/styledtext/background.h"

#include "gfx/drawer.h"
#include "gfx/span_ops.h"

ZColor InvertBrightness(ZColor color) {
  // A strongest channel of 200 gives the value 55.
  return WithValue(color, static_cast<uint8_t>(255 - std::max({color.red, color.green, color.blue})));
}

bool DrawSTMLBackground(const ZSTMLItem& item, ZDrawer& drawer, ZRect rect, bool selected, const ZSTMLFrame& frame) {
  const ZColor text = InvertIf(selected, drawer.GetStyleColor(ZStdColor::Text));
  const auto fill = [&](ZColor color) { drawer.FillRectangle(rect, color, ZColorOp::Alphablend); };
  if (item.inverted) {
    fill(text);
    return !selected;
  }
  // The rectangle itself shrinks, so a later fill stays inside the border lines.
  for (int line = 0; line < frame.border && !rect.IsEmpty(); ++line, rect = rect.Grown(-1))
    drawer.Rectangle(rect, Faded(text, frame.borderAlpha), ZColorOp::Alphablend);
  if (item.fillAlpha != 0) {
    fill(Faded(text, item.fillAlpha));
    return selected;
  }
  if (item.fillColor.alpha == 0) return selected;
  fill(selected ? InvertBrightness(item.fillColor) : item.fillColor);
  return false;
}
