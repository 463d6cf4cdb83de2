#pragma once

#include <cstdint>

#include "core/base/string.h"

/// A colour in the byte order of bitmaps: BGRA.
struct ZColor {
  uint8_t blue = 0, green = 0, red = 0, alpha = 0;

  constexpr ZColor() = default;
  constexpr ZColor(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha = 255)
      : blue(blue), green(green), red(red), alpha(alpha) {}
  friend constexpr bool operator==(const ZColor&, const ZColor&) = default;
};

/// Hue, saturation and value of 8 bits each, as pictures and colour editors use them. The hue runs once round the
/// circle: 0 is red, 85 green, 170 blue.
struct ZColorHSV {
  uint8_t hue = 0, saturation = 0, value = 0;
};

/// "RRGGBBAA": how files hold a colour.
ZString ToHexadecimal(ZColor color);
/// Eight characters give red, green, blue and alpha; any other length gives an opaque colour.
ZColor ParseHexadecimal(const ZString& text);

ZColorHSV ToHSV(ZColor color);
ZColor FromHSV(ZColorHSV color, uint8_t alpha = 255);
/// The precise form, for scales of colours: each from 0 to 1.
ZColor FromHSV(double hue, double saturation, double value, uint8_t alpha = 255);
/// The same hue, saturation and alpha with another value.
ZColor WithValue(ZColor color, uint8_t value);
