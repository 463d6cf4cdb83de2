// Small drawing routines that the graph editor and its graphs share.
#pragma once

#include "gfx/clip_scope.h"
#include "gfx/span_ops.h"

/// The rectangle with these opposite corners.
constexpr ZRect RectBetween(ZPoint a, ZPoint b) {
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

bool HasDarkGround(const ZDrawer& drawer);

/// What code or the user has chosen for light grounds: on a dark one, a light colour of the same hue.
ZColor AdaptToGround(const ZDrawer& drawer, ZColor color);

/// Of the style's "Light" and "Dark" the one that can be read on `color`. In a dark style they may be swapped.
ZColor GetContrastColor(const ZDrawer& drawer, ZColor color);

/// The colour lighter by `step` when it is dark, else darker.
ZColor GetShade(ZColor color, int step);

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
