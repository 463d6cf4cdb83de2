// Backgrounds and reverse-video colours of styled text.
#pragma once

#include "gui/styledtext/items.h"

/// The complementary colour when `invert` is set.
constexpr ZColor InvertIf(bool invert, ZColor color) {
  return invert ? Inverted(color) : color;
}
/// The same hue and saturation, light for dark and dark for light.
ZColor InvertBrightness(ZColor color);

/// Draws an item's border and fill. Returns whether its content lies on a reverse-video background.
bool DrawSTMLBackground(const ZSTMLItem& item, ZDrawer& drawer, ZRect rect, bool selected,
                        const ZSTMLFrame& frame = {});
