/*
 * Builds the relief from two mirrored gradients that meet in a shade made from the brightest
 * channel.
 */
#include "gfx/shaded_fill.h"

void FillShaded(ZDrawer& drawer, const ZRect& rect, ZColor color, uint8_t step, ZColorOp op) {
  if (rect.IsEmpty()) return;
  const int value = std::max({color.red, color.green, color.blue});
  const auto target = static_cast<uint8_t>(value < 128 ? value + step : value - step);
  // Keeps the ratios of the channels: 100, 50, 0 with step 20 becomes 120, 60, 0. Black has no
  // ratios and becomes a grey of step.
  const auto scale = [&](int channel) { return static_cast<uint8_t>(value ? channel * target / value : target); };
  const ZColor shade(scale(color.red), scale(color.green), scale(color.blue), color.alpha);

  constexpr int TopToBottom = 2;
  const int middle = (rect.top + rect.bottom) / 2;
  drawer.FillRectangleGradient({rect.left, rect.top, rect.right, middle}, color, shade, TopToBottom, op);
  // Starts one row lower, so that the middle row is not painted twice.
  drawer.FillRectangleGradient({rect.left, middle + 1, rect.right, rect.bottom}, shade, color, TopToBottom, op);
}
