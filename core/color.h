#pragma once

#include <cstdint>

#include "core/string.h"

/// A colour as it lies in a bitmap: blue, green, red, alpha.
struct ZColor {
  uint8_t blue = 0, green = 0, red = 0, alpha = 0;

  constexpr ZColor() = default;
  constexpr ZColor(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha = 255)
      : blue(blue), green(green), red(red), alpha(alpha) {}
  friend constexpr bool operator==(const ZColor&, const ZColor&) = default;
};

/// Hue, saturation and value, each 0 to 1.
struct ZColorHSV {
  double hue = 0, saturation = 0, value = 0;
};

ZString ToHexadecimal(ZColor color);
ZColor ParseHexadecimal(const ZString& text);
ZColorHSV ToHSV(ZColor color);
ZColor FromHSV(const ZColorHSV& color, uint8_t alpha = 255);
/// The same hue and saturation with another value.
ZColor WithValue(ZColor color, double value);
