/*
 * Checks the pixel operations that GetSpanOps returns for each ZColorOp. An operation has two
 * functions: `fill` applies one colour to a row, `image` applies a row of pixels. The first test
 * pins results by fixed values, the second compares long rows with single pixels, and the third
 * checks image blending against floating-point arithmetic.
 */
#include "gfx/span_ops.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// Takes blue first, whereas the constructor of ZColor takes red first.
ZColor Pixel(int blue, int green, int red, int alpha = 200) {
  return ZColor(red, green, blue, alpha);
}

TEST(SpanOps, ActOnAPixelByTheirRule) {
  using enum ZColorOp;
  // Most operations leave the alpha of 200 alone; Copy stores the weight there. Alphablend rounds
  // down and so loses a little even at weight 0: 100 * 255 / 256 gives 99. Add stops at 255,
  // whereas AddAndOverflow wraps, 200 + 100 - 256 = 44, and adds in full at weight 0.
  const struct {
    ZColorOp op;
    ZColor pixel, color;
    int weight;
    ZColor expected;
  } cases[] = {
      {Alphablend, Pixel(7, 0, 99), Pixel(255, 255, 255), 255, Pixel(254, 254, 254)},
      {Alphablend, Pixel(100, 0, 1), Pixel(9, 9, 9), 0, Pixel(99, 0, 0)},
      {Alphablend, Pixel(100, 50, 200), Pixel(0, 0, 0), 128, Pixel(49, 24, 99)},
      {Modulate, Pixel(200, 100, 255), Pixel(128, 255, 0), 255, Pixel(99, 99, 0)},
      {Copy, Pixel(1, 2, 3), Pixel(10, 20, 30), 128, Pixel(10, 20, 30, 128)},
      {Overlay, Pixel(10, 20, 30), Pixel(200, 100, 50), 128, Pixel(104, 59, 39, 255)},
      {Overlay, Pixel(10, 20, 30, 0), Pixel(200, 100, 50), 128, Pixel(200, 100, 50, 128)},
      {Color, Pixel(50, 100, 200), Pixel(0, 0, 255), 255, Pixel(49, 49, 199)},
      {Color, Pixel(50, 100, 200), Pixel(0, 0, 255), 128, Pixel(49, 74, 199)},
      {Color, Pixel(100, 100, 100), Pixel(0, 200, 10), 77, Pixel(99, 99, 99)},
      {Invert, Pixel(0, 100, 255), Pixel(1, 2, 3), 255, Pixel(254, 154, 0)},
      {Add, Pixel(200, 0, 250), Pixel(100, 0, 255), 255, Pixel(255, 0, 255)},
      {Subtract, Pixel(200, 0, 250), Pixel(100, 0, 255), 255, Pixel(100, 0, 0)},
      {Lighten, Pixel(100, 50, 0), Pixel(0, 0, 100), 255, Pixel(200, 100, 0)},
      {Lighten, Pixel(0, 0, 0), Pixel(0, 0, 100), 255, Pixel(100, 100, 100)},
      {Lighten, Pixel(100, 50, 3), Pixel(0, 0, 100), 0, Pixel(100, 50, 3)},
      {Darken, Pixel(100, 50, 0), Pixel(0, 0, 0), 255, Pixel(0, 0, 0)},
      {Darken, Pixel(100, 50, 3), Pixel(0, 255, 0), 255, Pixel(100, 50, 3)},
      {Difference, Pixel(100, 200, 50), Pixel(150, 100, 50), 255, Pixel(49, 0, 0)},
      {IncContrast, Pixel(128, 140, 100), Pixel(0, 0, 0), 255, Pixel(143, 254, 0)},
      {IncContrast, Pixel(128, 140, 100), Pixel(255, 255, 255), 255, Pixel(127, 139, 99)},
      {DecContrast, Pixel(0, 255, 200), Pixel(0, 0, 128), 255, Pixel(126, 126, 162)},
      {LightenByContrast, Pixel(100, 100, 100), Pixel(255, 0, 128), 255, Pixel(255, 100, 200)},
      {DarkenByContrast, Pixel(100, 100, 100), Pixel(0, 255, 128), 255, Pixel(0, 100, 0)},
      {AddAndOverflow, Pixel(200, 10, 0), Pixel(100, 10, 255), 0, Pixel(44, 20, 255)},
  };
  for (const auto& c : cases) {
    ZColor pixel = c.pixel;
    GetSpanOps(c.op)->fill(&pixel, 1, c.color, c.weight);
    EXPECT_EQ(pixel, c.expected) << "operation " << int(c.op);
  }
  EXPECT_EQ(GetSpanOps(None), nullptr);
  // Operations are numbered 1 to 16; a number beyond them gives null, as None does.
  EXPECT_EQ(GetSpanOps(ZColorOp(17)), nullptr);
}

/// Long rows are computed in batches, short ones pixel by pixel.
TEST(SpanOps, GiveTheSameBytesForRowsOfAnyLength) {
  // The fixed seed makes a failure repeatable.
  std::mt19937 random(1);
  const auto noise = [&](size_t count) {
    std::vector<ZColor> pixels(count);
    // About a third of the pixels get an alpha of exactly 0 or 255, values that plain chance would
    // seldom hit.
    for (ZColor& p : pixels) p = ZColor(random(), random(), random(), random() % 3 ? random() : random() % 2 * 255);
    return pixels;
  };
  for (int op = 1; op <= 16; ++op) {
    const SpanOps& ops = *GetSpanOps(ZColorOp(op));
    // Lengths just below, at and above 16, and one that leaves a rest after several batches of 16.
    for (const int count : {1, 15, 16, 17, 100}) {
      const std::vector<ZColor> ground = noise(count), image = noise(count);
      const ZColor color = noise(1)[0];
      const int alpha = random() % 2 ? 255 : random() % 256;
      std::vector<ZColor> filled = ground, drawn = ground;
      ops.fill(filled.data(), count, color, alpha);
      ops.image(drawn.data(), image.data(), count, alpha);
      for (int i = 0; i < count; ++i) {
        ZColor one = ground[i];
        ops.fill(&one, 1, color, alpha);
        EXPECT_EQ(one, filled[i]) << op;
        one = ground[i];
        ops.image(&one, &image[i], 1, alpha);
        EXPECT_EQ(one, drawn[i]) << op;
        // An image pixel acts like a fill with its colour and the combined weight. Alphablend is
        // the exception, as its image function rounds to the nearest value and its fill rounds
        // down.
        if (op == int(ZColorOp::Alphablend)) continue;
        one = ground[i];
        ops.fill(&one, 1, image[i], GetWeight(image[i].alpha, alpha));
        EXPECT_EQ(one, drawn[i]) << op;
      }
    }
  }
}

TEST(SpanOps, BlendPicturesExactly) {
  const SpanOps& ops = *GetSpanOps(ZColorOp::Alphablend);
  for (int alpha = 0; alpha < 256; ++alpha) {
    for (int drawing : {0, 1, 128, 254, 255}) {
      const ZColor image = Pixel(255, 0, 99, alpha);
      ZColor pixel = Pixel(0, 255, 200, 31);
      ops.image(&pixel, &image, 1, drawing);
      // For alpha 128 and drawing 128 the weight is 64.25, rounded to 64. Green then goes from 255
      // to 191, and the alpha moves from 31 towards 255, to 87.
      const double weight = std::floor(alpha * drawing / 255.0 + 0.5);
      const auto mix = [&](int from, int to) {
        return int(std::floor((to * weight + from * (255 - weight)) / 255 + 0.5));
      };
      EXPECT_EQ(pixel, Pixel(mix(0, 255), mix(255, 0), mix(200, 99), mix(31, 255))) << alpha << " " << drawing;
    }
  }
}

}  // namespace
