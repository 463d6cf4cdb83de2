// The pictures by which lists and windows show a band and its type.
#pragma once

#include "gfx/content.h"

class ZControl;
struct FilterKindInfo;

/// A small response curve, at the scale of the control's style, light on a dark ground. Ask again for each use: the
/// picture stays in its place, but changes with the scale. `enlarged` is for where there is room. GUI thread.
const ZBitmap& GetBandTypePicture(const FilterKindInfo& type, const ZControl& control, bool enlarged = false);
/// The band's marker, as the graph draws it.
ZSharedContent BandMarkerContent(int band, uint8_t alpha);
