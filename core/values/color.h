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

/// From `from` at a weight of 0 to `to` at 255, alpha included.
constexpr ZColor Mix(ZColor from, ZColor to, int weight) {
  const auto mix = [weight](int a, int b) { return static_cast<uint8_t>((a * (255 - weight) + b * weight) >> 8); };
  return {mix(from.red, to.red), mix(from.green, to.green), mix(from.blue, to.blue), mix(from.alpha, to.alpha)};
}
/// The complementary colour, with the same alpha.
constexpr ZColor Inverted(ZColor color) {
  return ZColor(255 - color.red, 255 - color.green, 255 - color.blue, color.alpha);
}
/// The perceived brightness, 0 to 255.
constexpr int GetLuminance(ZColor color) {
  return (color.red * 19595 + color.green * 38469 + color.blue * 7471) >> 16;
}
/// Dark text can be read on the colour.
constexpr bool IsLight(ZColor color) {
  return GetLuminance(color) >= 128;
}
/// White for a dark colour and black for a light one, with the same alpha.
constexpr ZColor GetContrastColor(ZColor color) {
  return IsLight(color) ? ZColor(0, 0, 0, color.alpha) : ZColor(255, 255, 255, color.alpha);
}
