#pragma once

#include "gfx/bitmap.h"

/// Every widget (rows) in every state (columns), in the built-in style. A scale of 2 is 200 %. Needs no display.
ZBitmap DrawWidgetSheet(double scale);
