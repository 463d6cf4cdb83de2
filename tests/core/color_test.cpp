/*
 * Checks colours as hexadecimal text and as hue, saturation and value. Tables give fixed pairs for
 * the conversions, and a walk through the colour cube goes there and back. No test depends on
 * another.
 */
#include "core/values/color.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST(Color, Hexadecimal) {
  // Short text fills from the right, so 80 is blue alone. Eight digits end with alpha.
  struct {
    const char* text;
    ZColor color;
  } cases[] = {{"FF8000", {255, 128, 0}}, {"ff800040", {255, 128, 0, 0x40}}, {"80", {0, 0, 0x80}}, {"", {0, 0, 0}}};
  for (auto& c : cases) EXPECT_EQ(ParseHexadecimal(c.text), c.color) << c.text;
  EXPECT_EQ(ToHexadecimal({0, 0, 255}), "0000FFFF");
  EXPECT_EQ(ToHexadecimal({0x12, 0xAB, 5, 0}), "12AB0500");
}

TEST(Color, HueSaturationValue) {
  // The numbers fit a hue circle of 256 steps in six sectors: 170 * 6 = 1020 lies 252 into the
  // fourth, which leaves 3 of green. So 255 is not quite red again.
  struct {
    ZColorHSV hsv;
    ZColor color;
  } cases[] = {{{0, 255, 255}, {255, 0, 0}},
               {{85, 255, 255}, {1, 255, 0}},
               {{170, 255, 255}, {0, 3, 255}},
               {{255, 255, 255}, {255, 0, 5}},
               {{99, 0, 70}, {70, 70, 70}}};
  for (auto& c : cases) EXPECT_EQ(FromHSV(c.hsv), c.color) << int{c.hsv.hue};

  // There and back changes a colour by no more than the eye can tell.
  for (int red = 0; red < 256; red += 15)
    for (int green = 0; green < 256; green += 15)
      for (int blue = 0; blue < 256; blue += 15) {
        const ZColor color(red, green, blue, 7), again = FromHSV(ToHSV(color), 7);
        EXPECT_EQ(again.alpha, 7);
        for (const int difference : {again.red - red, again.green - green, again.blue - blue})
          EXPECT_LE(std::abs(difference), 10) << red << " " << green << " " << blue;
      }
  EXPECT_EQ(WithValue({200, 200, 200, 9}, 50), ZColor(50, 50, 50, 9));
}

TEST(Color, PreciseHue) {
  EXPECT_EQ(FromHSV(0.0, 1, 0.5), ZColor(128, 0, 0));
  EXPECT_EQ(FromHSV(0.4, 1, 0.5), ZColor(0, 128, 51));
  EXPECT_EQ(FromHSV(0.8, 1, 0.5), ZColor(102, 0, 128));
  EXPECT_EQ(FromHSV(1.0, 1, 1), ZColor(255, 0, 0));
  // Grey cuts 127.5 down to 127, while the coloured cases above round it up to 128.
  EXPECT_EQ(FromHSV(0.3, 0, 0.5), ZColor(127, 127, 127));
}
