#include "core/values/color.h"

#include <algorithm>
#include <cmath>

#include "core/base/rounding.h"
#include "core/text/formatter.h"
#include "core/text/number_text.h"

namespace {

/// Red, green and blue of a sixth of the colour circle. `rising` and `falling` are the channel that changes there.
template <class Channel>
ZColor Sextant(int sextant, Channel value, Channel lowest, Channel falling, Channel rising, uint8_t alpha) {
  const auto color = [alpha](Channel red, Channel green, Channel blue) {
    return ZColor(static_cast<uint8_t>(red), static_cast<uint8_t>(green), static_cast<uint8_t>(blue), alpha);
  };
  switch (sextant) {
    case 0:
      return color(value, rising, lowest);
    case 1:
      return color(falling, value, lowest);
    case 2:
      return color(lowest, value, rising);
    case 3:
      return color(lowest, falling, value);
    case 4:
      return color(rising, lowest, value);
    default:
      return color(value, lowest, falling);
  }
}

}  // namespace

ZString ToHexadecimal(ZColor color) {
  return Format("{0x;02}{1x;02}{2x;02}{3x;02}", color.red, color.green, color.blue, color.alpha);
}

ZColor ParseHexadecimal(const ZString& text) {
  auto value = static_cast<uint64_t>(StringToInteger(text, 16));
  if (text.Length() != 8) value = value << 8 | 0xFF;
  return {static_cast<uint8_t>(value >> 24), static_cast<uint8_t>(value >> 16), static_cast<uint8_t>(value >> 8),
          static_cast<uint8_t>(value)};
}

ZColorHSV ToHSV(ZColor color) {
  const int red = color.red, green = color.green, blue = color.blue;
  const int value = std::max({red, green, blue});
  const int range = value - std::min({red, green, blue});
  if (range == 0) return {0, 0, static_cast<uint8_t>(value)};
  const int hue = value == red     ? (green - blue) * 255 / (6 * range)
                  : value == green ? (blue - red) * 255 / (6 * range) + 85
                                   : (red - green) * 255 / (6 * range) - 86;
  return {static_cast<uint8_t>(hue), static_cast<uint8_t>(range * 255 / value), static_cast<uint8_t>(value)};
}

ZColor FromHSV(ZColorHSV color, uint8_t alpha) {
  const int saturation = color.saturation, value = color.value;
  if (saturation == 0) return {color.value, color.value, color.value, alpha};
  const int position = color.hue * 6 & 255;
  const auto weigh = [value](int weight) { return (255 - weight) * (value + 1) >> 8; };
  return Sextant(color.hue * 6 >> 8, value, weigh(saturation), weigh((saturation + 1) * position >> 8),
                 weigh((saturation + 1) * (255 - position) >> 8), alpha);
}

ZColor FromHSV(double hue, double saturation, double value, uint8_t alpha) {
  if (saturation == 0) {  // greys round down
    const auto grey = static_cast<uint8_t>(std::clamp(value, 0.0, 1.0) * 255);
    return {grey, grey, grey, alpha};
  }
  hue = std::clamp(hue, 0.0, 1.0) * 6;
  const int sextant = static_cast<int>(hue) % 6;  // the circle ends where it begins
  const double position = hue - std::floor(hue);
  const auto channel = [value](double weight) { return RoundHalfUp(std::clamp(value * (1 - weight), 0.0, 1.0) * 255); };
  return Sextant(sextant, channel(0), channel(saturation), channel(saturation * position),
                 channel(saturation * (1 - position)), alpha);
}

ZColor WithValue(ZColor color, uint8_t value) {
  ZColorHSV hsv = ToHSV(color);
  hsv.value = value;
  return FromHSV(hsv, color.alpha);
}
