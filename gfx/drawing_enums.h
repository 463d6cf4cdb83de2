// How things are placed and blended.
#pragma once

#include "core/values/enum_catalogue.h"

/// Bits: 1 left, 2 right, 4 top, 8 bottom; neither of a direction centers. Unknown names throw.
enum class ZAlignment : uint8_t {
  CenterCenter = 0,
  LeftCenter = 1,
  RightCenter = 2,
  CenterTop = 4,
  LeftTop = 5,
  RightTop = 6,
  CenterBottom = 8,
  LeftBottom = 9,
  RightBottom = 10
};
/// Unknown names throw.
enum class ZBitmapFill : uint8_t { Stretch, HPattern, VPattern, Pattern };
/// The color operation of every drawing primitive. An empty name gives Alphablend, unknown ones throw.
enum class ZColorOp {
  None,
  Alphablend,
  Modulate,
  Copy,
  Overlay,
  Color,
  Invert,
  Add,
  Subtract,
  Lighten,
  Darken,
  Difference,
  IncContrast,
  DecContrast,
  LightenByContrast,
  DarkenByContrast,
  AddAndOverflow
};

const ZEnumNames& NamesOf(ZBitmapFill);
const ZEnumNames& NamesOf(ZColorOp);
const ZEnumNames& NamesOf(ZAlignment);
