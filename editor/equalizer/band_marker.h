// How a band is told from the others, in the graph and wherever else it is named: a numbered disc in its colour.
#pragma once

#include "core/base/geometry.h"
#include "core/values/color.h"

class ZDrawer;

/// From the centre of a marker to its edge, in pixels at 100 %.
inline constexpr int BandMarkerRadius = 9;

/// The dark colour of a band's handles, by the band's index.
ZColor GetBandColor(int band);
/// Draws the marker at the drawer's scale, 2 x radius + 1 pixels wide. `alpha` fades it as a whole;
/// `lit` gives it the strong colour of what the pointer is on.
void DrawBandMarker(ZDrawer& drawer, ZPoint center, int band, uint8_t alpha = 255, bool lit = false);
