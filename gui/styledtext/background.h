// Backgrounds and reverse-video colours of styled text.
#pragma once

#include "gui/styledtext/items.h"

/// `rect` narrowed by `pixels` on all sides.
constexpr ZRect Inset(const ZRect& rect, int pixels) {
  return {rect.left + pixels, rect.top + pixels, rect.right - pixels, rect.bottom - pixels};
}

/// Red, green and blue replaced by their complements when `invert` is set.
ZColor InvertChannels(ZColor color, bool invert);
/// The same hue and saturation, light for dark and dark for light.
ZColor InvertBrightness(ZColor color);

/// Draws an item's border and fill. Returns whether its content lies on a reverse-video background.
bool DrawSTMLBackground(const ZSTMLItem& item, ZDrawer& drawer, ZRect rect, bool selected,
                        const ZSTMLFrame& frame = {});
