/*
 * Picks colours that stay readable on light and dark styles, and paints label boxes and selection
 * rectangles. The style's text colour alone tells whether the ground is dark. No state is kept, so
 * a change of style shows at the next paint.
 */
#include "gui/graphs/graph_drawing.h"

#include "gfx/bitmap_adjust.h"

bool HasDarkGround(const ZDrawer& drawer) {
  return IsLight(drawer.GetStyleColor(ZStdColor::Text));
}

ZColor AdaptToGround(const ZDrawer& drawer, ZColor color) {
  constexpr int White = 64;  // 256ths; just light enough for text, thin lines would still be dim
  if (!HasDarkGround(drawer) || IsLight(color)) return color;
  return Mix(MakeLight(color), ZColor(255, 255, 255, color.alpha), White);
}

ZColor GetContrastColor(const ZDrawer& drawer, ZColor color) {
  // Ordered by luminance, not by name, so a swapped pair still gives the right one.
  const auto [dark, light] = std::ranges::minmax(
      {drawer.GetStyleColor(ZStdColor::Light), drawer.GetStyleColor(ZStdColor::Dark)}, {}, GetLuminance);
  return IsLight(color) ? dark : light;
}

ZColor GetShade(ZColor color, int step) {
  const int value = ToHSV(color).value;
  // Clamped before the narrowing: 100 with a step of 200 gives 300, which would wrap to 44 instead
  // of stopping at 255.
  return WithValue(color, static_cast<uint8_t>(std::clamp(value < 128 ? value + step : value - step, 0, 255)));
}

void DrawLabelBox(ZDrawer& drawer, const ZString& text, ZColor textColor, ZColor boxColor, ZFont& font,
                  const ZRect& rect) {
  constexpr int GroundWeight = 230;  // enough to read the text over curves
  drawer.Rectangle(rect, boxColor, ZColorOp::Alphablend);
  // One pixel smaller on each side, so that the translucent fill doesn't blend over the outline.
  drawer.FillRectangle(rect.Grown(-1), Faded(boxColor, GroundWeight), ZColorOp::Alphablend);
  const ZPoint padding = GetLabelBoxPadding(drawer);
  drawer.AlignedTextOut(font, {rect.left + padding.x, rect.top + padding.y, rect.right, rect.bottom}, text,
                        ZTextFlags::Left, textColor, ZColorOp::Alphablend);
}

void DrawSelectionRectangle(ZDrawer& drawer, const ZRect& rect, ZStdColor color) {
  drawer.FillRectangle(rect, Faded(drawer.GetStyleColor(color), 50), ZColorOp::Alphablend);
  drawer.Rectangle(rect, drawer.GetStyleColor(ZStdColor::Text), ZColorOp::Alphablend);
}
