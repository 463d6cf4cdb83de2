// Small drawing routines that the graph editor and its graphs share.
#pragma once

#include "gfx/bitmap_adjust.h"
#include "gfx/clip_scope.h"
#include "gfx/span_ops.h"

/// The complementary colour, with the same alpha.
constexpr ZColor Inverted(ZColor color) {
  return ZColor(255 - color.red, 255 - color.green, 255 - color.blue, color.alpha);
}

/// White for a dark colour and black for a light one, with the same alpha.
constexpr ZColor GetContrastColor(ZColor color) {
  return IsLight(color) ? ZColor(0, 0, 0, color.alpha) : ZColor(255, 255, 255, color.alpha);
}

/// The rectangle with these opposite corners.
constexpr ZRect RectBetween(ZPoint a, ZPoint b) {
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

/// Larger by `pixels` on every side.
constexpr ZRect Grown(const ZRect& rect, int pixels) {
  return {rect.left - pixels, rect.top - pixels, rect.right + pixels, rect.bottom + pixels};
}

/// The width of curves in pixels, at the drawer's scale.
inline double GetCurveWidth(const ZDrawer& drawer) {
  return drawer.ScaleX(1400) / 1000.0;
}

/// The width of straight lines: whole pixels, so that they stay sharp.
inline int GetLineWidth(const ZDrawer& drawer) {
  return std::max(drawer.ScaleX(100) / 100, 1);
}

inline ZFont& GetSmallFont(const ZDrawer& drawer) {
  return *drawer.GetStyleFont(static_cast<int>(ZStdFont::Small));
}

/// From the edges of a label box to its text.
inline ZPoint GetLabelBoxPadding(const ZDrawer& drawer) {
  return {drawer.ScaleX(4), drawer.ScaleY(2)};
}
/// A text in an outlined, translucent box.
void DrawLabelBox(ZDrawer& drawer, const ZString& text, ZColor textColor, ZColor boxColor, ZFont& font,
                  const ZRect& rect);
/// The rubber band of a selection or a zoom.
void DrawSelectionRectangle(ZDrawer& drawer, const ZRect& rect, ZStdColor color);
