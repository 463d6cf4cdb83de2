#include "gui/styledtext/background.h"

#include "gfx/drawer.h"
#include "gfx/span_ops.h"

namespace {

int GetBrightness(ZColor color) {
  return std::max({color.red, color.green, color.blue});
}

ZColor GetShade(ZColor color) {
  const int brightness = GetBrightness(color);
  const int shade = brightness < 128 ? brightness + 16 : brightness - 16;
  const auto scale = [&](int channel) {
    return static_cast<uint8_t>(brightness ? channel * shade / brightness : shade);
  };
  return {scale(color.red), scale(color.green), scale(color.blue), color.alpha};
}

}  // namespace

ZColor InvertChannels(ZColor color, bool invert) {
  return invert ? ZColor(255 - color.red, 255 - color.green, 255 - color.blue, color.alpha) : color;
}

ZColor InvertBrightness(ZColor color) {
  return WithValue(color, static_cast<uint8_t>(255 - GetBrightness(color)));
}

void FillShaded(ZDrawer& drawer, const ZRect& rect, ZColor color) {
  if (rect.IsEmpty()) return;
  constexpr int Vertical = 2;
  const int middle = (rect.top + rect.bottom) / 2;
  const ZColor shade = GetShade(color);
  drawer.FillRectangleGradient({rect.left, rect.top, rect.right, middle}, color, shade, Vertical, ZColorOp::Alphablend);
  drawer.FillRectangleGradient({rect.left, middle + 1, rect.right, rect.bottom}, shade, color, Vertical,
                               ZColorOp::Alphablend);
}

bool DrawSTMLBackground(const ZSTMLItem& item, ZDrawer& drawer, ZRect rect, bool selected, const ZSTMLFrame& frame) {
  const ZColor text = InvertChannels(drawer.GetStyleColor(ZStdColor::Text), selected);
  if (item.inverted) {
    FillShaded(drawer, rect, text);
    return !selected;
  }
  for (int line = 0; line < frame.border && !rect.IsEmpty(); ++line, rect = Inset(rect, 1))
    drawer.Rectangle(rect, Faded(text, frame.borderAlpha), ZColorOp::Alphablend);
  if (item.fillAlpha != 0) {
    FillShaded(drawer, rect, Faded(text, item.fillAlpha));
    return selected;
  }
  if (item.fillColor.alpha == 0) return selected;
  FillShaded(drawer, rect, selected ? InvertBrightness(item.fillColor) : item.fillColor);
  return false;
}
