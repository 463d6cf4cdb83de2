// The strip that shows a gradient of several colours.
#pragma once

#include <span>

#include "core/base/geometry.h"
#include "core/values/color.h"

class ZDrawer;

/// Fills `target` with a dotted transparency pattern and blends the gradient over it. Of n colours, colour i lies at
/// i / n of the width of `reference`. With fewer than two colours only the pattern is drawn.
void DrawGradient(ZDrawer& drawer, std::span<const ZColor> colors, const ZRect& reference, const ZRect& target);
