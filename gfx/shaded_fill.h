// The soft relief of style elements.
#pragma once

#include "gfx/drawer.h"

/// Fills with a vertical gradient from `color` to a shade of it in the middle, and back. The shade is `step` lighter
/// for a dark colour, and `step` darker for a light one.
void FillShaded(ZDrawer& drawer, const ZRect& rect, ZColor color, uint8_t step, ZColorOp op);
