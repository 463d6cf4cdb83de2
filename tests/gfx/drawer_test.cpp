/*
 * Pins down what the drawer paints, mostly by exact pixel values. Small shapes are turned into
 * text that shows the coverage of the touched pixels. A large scene, repeated with the same random
 * numbers, is painted whole, in clipped pieces and through a moved origin, and the results are
 * compared. Other tests cover the colour operations, polygons, lines with extreme or invalid ends,
 * and the copying, stretching and tiling of pictures. Rectangles include their last row and
 * column, and new bitmaps are transparent black.
 */
#include "gfx/drawer.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>

#include "gfx/alpha_mask.h"
#include "gfx/font.h"

namespace {

// Not black, so that a pixel touched with coverage 0 still differs from an untouched one and shows
// up as 0 instead of "-".
constexpr ZColor Ink(1, 2, 3);

/// What one call paints with an opaque colour: the coverage of each pixel that it touches, and "-" for all others.
template <class Draw>
std::string CoverageOf(int width, int height, Draw&& draw) {
  ZBitmap bitmap(width, height);
  draw(ZDrawer(bitmap));
  std::string text;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const ZColor pixel = bitmap.GetRow(y)[x];
      if (x) text += ' ';
      text += pixel == ZColor(0, 0, 0, 0) ? "-" : std::to_string(pixel.alpha);
    }
    text += '\n';
  }
  return text;
}

std::vector<ZColor> Noise(size_t count, unsigned seed) {
  std::mt19937 random(seed);
  std::vector<ZColor> pixels(count);
  // About two pixels in three are opaque and the rest have a random alpha, so that blending meets
  // both kinds.
  for (ZColor& p : pixels) p = ZColor(random(), random(), random(), random() % 3 ? 255 : random() % 256);
  return pixels;
}

ZBitmap NoiseBitmap(int width, int height, unsigned seed) {
  ZBitmap bitmap(width, height);
  bitmap.GetPixels() = Noise(bitmap.GetPixels().size(), seed);
  return bitmap;
}

ZFont& TextFont() {
  static ZFont font;
  // A line height of 0 marks the font as not yet loaded, so a successful load is not repeated by
  // later calls.
  if (font.GetLineHeight() == 0) {
    font.LoadSystemFont("DejaVu Sans", false, false, false);
    font.SetSize(12);
  }
  return font;
}

/// Everything that can be drawn, much of it across the edges of the picture.
void DrawScene(ZDrawer drawer, ZColorOp op) {
  static const ZBitmap image = NoiseBitmap(13, 9, 2);
  static const ZAlphaMask mask = NoiseBitmap(20, 20, 3).ToAlphaMask();
  const ZColor color(200, 90, 30, 180), other(10, 220, 130);
  // The fixed seed restarts with each call, so two calls draw the same scene; without it the
  // comparisons below would mean nothing.
  std::mt19937 random(4);
  // Values run from -40 to 119, beyond a picture of 97 by 81 on both sides.
  const auto at = [&] { return int(random() % 160) - 40; };

  drawer.FillRectangle({3, 3, 70, 50}, color, op);
  drawer.FillRectangleGradient({20, 10, 200, 30}, color, other, 1, op);
  drawer.FillRectangleGradient({-5, 40, 30, 70}, color, other, 2, op);
  drawer.Rectangle({1, 5, 90, 78}, color, op);
  for (const int radius : {0, 1, 3, 8, 20}) {
    drawer.RoundRectangle({at(), at(), at() + 80, at() + 80}, radius, color, op);
    drawer.FillRoundRectangle({10 + radius, 7, 70, 40 + radius}, radius, color, op);
    drawer.Circle({at(), at()}, radius * 2, color, op);
    drawer.FillCircle({at(), at()}, radius, color, op);
  }
  for (int i = 0; i < 20; ++i) {
    drawer.MoveTo({at(), at()});
    drawer.LineTo({at(), at()}, color, op);
    drawer.MoveToF({at() * 1.1, at() * 0.9});
    drawer.LineToF({at() * 1.01, at() * 1.3}, color, op);
    // Scaled about a thousandfold, the end lies up to some 119,000 pixels away, where clipping
    // must not bend the visible part.
    drawer.LineToF({at() * 1000.7, at() * 999.3}, color, op);
  }
  const ZPoint star[] = {{50, -10}, {80, 90}, {-10, 30}, {110, 30}, {20, 90}};
  drawer.FillPolygon(star, color, op);
  drawer.PolyLine(star, color, op);
  drawer.DottedLine({5, 2}, {90, 33}, color, other);
  drawer.BitBlt({at(), 5, 200, 200}, image, {2, 1}, 200, op);
  drawer.PatBlt({-3, 20, 88, 44}, image, {1, 2, 6, 7}, 200, op);
  drawer.StretchBlt({-10, -20, 77, 60}, image, {0, 0, 12, 8}, 100, op);
  drawer.StretchBlt({30, 30, 60, 60}, image, {-3, -2, 15, 20}, 250, op);
  drawer.StretchBltH({-10, 3, 60, 66}, image, {2, 3, 9, 7}, 180, op);
  drawer.StretchBltV({20, -9, 95, 70}, image, {2, 3, 9, 7}, 180, op);
  drawer.AlignedBitBlt({40, 40, 90, 70}, image, image.GetBounds(), ZImageFlags::Right, 255, op);
  drawer.AlphaMask({60, 33, 100, 100}, mask, {3, -2}, color, op);
  drawer.SetTextShadowAlpha(150);
  drawer.AlignedTextOut(TextFont(), {-5, 30, 60, 70}, "Justified over some lines", ZTextFlags::Justify, color, op);
}

TEST(Drawer, ClippingOnlyRemovesPixels) {
  for (int op = 0; op <= 17; ++op) {
    const ZBitmap ground = NoiseBitmap(97, 81, 1);
    ZBitmap whole = ground, parts = ground;
    DrawScene(ZDrawer(whole), ZColorOp(op));
    for (int y = 0; y < 81; y += 7) {
      // The first 20 columns are painted one pixel wide, the rest in tiles of 23, and the rows in
      // strips of 7. The tiles meet without overlap, because a pixel painted twice would be
      // blended twice.
      for (int x = 0; x < 97; x += x < 20 ? 1 : 23) {
        parts.SetClipRect({x, y, x + (x < 20 ? 0 : 22), y + 6});
        DrawScene(ZDrawer(parts), ZColorOp(op));
      }
    }
    // Guards against a scene that paints nothing, for which the next check would hold trivially.
    EXPECT_EQ(whole.GetPixels() == ground.GetPixels(), false);
    EXPECT_EQ(whole.GetPixels() == parts.GetPixels(), true) << "operation " << op;
  }
}

TEST(Drawer, MovesEverythingByItsOrigin) {
  ZBitmap plain = NoiseBitmap(90, 70, 1), shifted(130, 90), part(90, 70);
  ZDrawer outer(shifted);
  outer.BitBlt({30, 16, 119, 85}, plain, {0, 0}, 255, ZColorOp::Copy);
  outer.SetClipRect({30, 16, 119, 85});
  // The origins add up to {30, 16}, the place where the noise was put. The size given with the
  // second one limits the area to 90 by 70; without a size it reaches the edge, 130 - 10 = 120.
  const ZDrawer inner = outer.At({10, 5}).At({20, 11}, {90, 70});
  EXPECT_EQ(inner.GetWidth(), 90);
  EXPECT_EQ(outer.At({10, 5}).GetWidth(), 120);
  EXPECT_EQ(inner.At({90, 0}).GetWidth(), 0);
  EXPECT_EQ(inner.GetClipRect(), (ZRect{0, 0, 89, 69}));
  EXPECT_EQ(inner.GetPixel({5, 6}), plain.GetRow(6)[5]);
  // The bitmap does have a pixel there, at {29, 22}, but it lies outside the clip rectangle and is
  // read as opaque black.
  EXPECT_EQ(inner.GetPixel({-1, 6}), ZColor(0, 0, 0));

  DrawScene(inner, ZColorOp::Overlay);
  DrawScene(ZDrawer(plain), ZColorOp::Overlay);
  ZDrawer(part).BitBlt({0, 0, 89, 69}, shifted, {30, 16}, 255, ZColorOp::Copy);
  // Points between pixels are rounded elsewhere, by a 255th of a pixel.
  int largest = 0;
  for (size_t i = 0; i < part.GetPixels().size(); ++i)
    largest = std::max(largest, std::abs(part.GetPixels()[i].red - plain.GetPixels()[i].red));
  EXPECT_LE(largest, 2);
}

TEST(Drawer, RoundsCornersSoftly) {
  EXPECT_EQ(CoverageOf(8, 5,
                       [](ZDrawer d) {
                         // The bitmap holds just the upper left quarter of the 16 by 10 shape,
                         // whose straight sides are one pixel wide with full coverage.
                         d.RoundRectangle({0, 0, 15, 9}, 3, Ink, ZColorOp::Copy);
                       }),
            "- 60 211 255 255 255 255 255\n"
            "60 195 44 - - - - -\n"
            "211 44 - - - - - -\n"
            "255 - - - - - - -\n"
            "255 - - - - - - -\n");
  EXPECT_EQ(CoverageOf(6, 6,
                       [](ZDrawer d) {
                         // The zeros are pixels that the corner visits without covering them; with
                         // Copy they are written nonetheless.
                         d.RoundRectangle({0, 0, 15, 11}, 5, Ink, ZColorOp::Copy);
                       }),
            "- - 0 148 229 255\n"
            "- 0 255 107 26 -\n"
            "0 255 - - - -\n"
            "148 107 - - - -\n"
            "229 26 - - - -\n"
            "255 - - - - -\n");
  EXPECT_EQ(CoverageOf(7, 7,
                       [](ZDrawer d) {
                         d.FillRoundRectangle({0, 0, 6, 6}, 3, Ink, ZColorOp::Copy);
                       }),
            "- 100 213 255 213 100 -\n"
            "100 255 255 255 255 255 100\n"
            "213 255 255 255 255 255 213\n"
            "255 255 255 255 255 255 255\n"
            "213 255 255 255 255 255 213\n"
            "100 255 255 255 255 255 100\n"
            "- 100 213 255 213 100 -\n");
  EXPECT_EQ(CoverageOf(10, 7,
                       [](ZDrawer d) {
                         d.FillRoundRectangle({0, 0, 9, 6}, 2, Ink, ZColorOp::Copy);
                       }),
            "43 194 255 255 255 255 255 255 194 43\n"
            "194 255 255 255 255 255 255 255 255 194\n"
            "255 255 255 255 255 255 255 255 255 255\n"
            "255 255 255 255 255 255 255 255 255 255\n"
            "255 255 255 255 255 255 255 255 255 255\n"
            "194 255 255 255 255 255 255 255 255 194\n"
            "43 194 255 255 255 255 255 255 194 43\n");
  // A radius that doesn't fit is held to what does.
  EXPECT_EQ(CoverageOf(4, 4,
                       [](ZDrawer d) {
                         // Four pixels leave room for a radius of 1, hence the corner value 149
                         // that a filled circle of radius 1 has too.
                         d.FillRoundRectangle({0, 0, 3, 3}, 5, Ink, ZColorOp::Copy);
                       }),
            "149 255 255 149\n255 255 255 255\n255 255 255 255\n149 255 255 149\n");
}

TEST(Drawer, ActsByOperationAndCoverage) {
  using enum ZColorOp;
  const struct {
    ZColorOp op;
    // Four kinds of pixel are told apart: one fully covered, one on the soft edge, one touched
    // with coverage 0, and one fully covered by a colour with alpha 128.
    ZColor inside, edge, uncovered, translucent;
  } cases[] = {
      {Alphablend, {179, 119, 59, 77}, {188, 133, 78, 77}, {199, 149, 99, 77}, {189, 134, 79, 77}},
      {Modulate, {140, 69, 22, 77}, {168, 107, 59, 77}, {199, 149, 99, 77}, {169, 109, 61, 77}},
      {Copy, {180, 120, 60, 255}, {180, 120, 60, 134}, {180, 120, 60, 0}, {180, 120, 60, 128}},
      {Overlay, {179, 119, 59, 255}, {188, 133, 78, 211}, {199, 149, 99, 77}, {189, 134, 79, 205}},
      {Color, {199, 148, 99, 77}, {199, 148, 99, 77}, {199, 149, 99, 77}, {199, 148, 99, 77}},
      {Invert, {54, 104, 154, 77}, {123, 125, 128, 77}, {199, 149, 99, 77}, {126, 126, 127, 77}},
      {Add, {255, 255, 160, 77}, {255, 213, 131, 77}, {200, 150, 100, 77}, {255, 210, 130, 77}},
      {Subtract, {20, 30, 40, 77}, {106, 87, 69, 77}, {200, 150, 100, 77}, {110, 90, 70, 77}},
      {Lighten, {255, 191, 127, 77}, {255, 191, 127, 77}, {200, 150, 100, 77}, {255, 191, 127, 77}},
      {Darken, {125, 93, 62, 77}, {161, 120, 80, 77}, {200, 150, 100, 77}, {162, 121, 81, 77}},
      {Difference, {0, 0, 0, 77}, {94, 70, 47, 77}, {199, 149, 99, 77}, {99, 74, 49, 77}},
      {IncContrast, {254, 254, 0, 77}, {228, 204, 47, 77}, {199, 149, 99, 77}, {226, 201, 49, 77}},
      {DecContrast, {177, 136, 120, 77}, {187, 142, 110, 77}, {199, 149, 99, 77}, {188, 142, 110, 77}},
      {LightenByContrast, {255, 255, 130, 77}, {255, 199, 113, 77}, {200, 150, 100, 77}, {255, 196, 113, 77}},
      {DarkenByContrast, {177, 31, 0, 77}, {190, 109, 0, 77}, {200, 150, 100, 77}, {190, 111, 3, 77}},
      {AddAndOverflow, {124, 14, 160, 77}, {124, 14, 160, 77}, {124, 14, 160, 77}, {124, 14, 160, 77}},
  };
  const ZColor ground(200, 150, 100, 77);
  ZBitmap bitmap(12, 10);
  // AddAndOverflow ignores coverage and wraps at 256: red is 200 + 180 - 256 = 124 in all four
  // columns. Overlay adds the alphas up to 255, so the edge, covered by 134, gets 77 + 134 = 211.
  // Alphablend leaves alpha at 77 and takes 1 from each colour even at coverage 0.
  for (const auto& c : cases) {
    const auto draw = [&](uint8_t alpha) {
      bitmap.Fill(ground);
      ZDrawer drawer(bitmap);
      drawer.FillRoundRectangle({0, 0, 11, 9}, 4, ZColor(180, 120, 60, alpha), c.op);
      return drawer;
    };
    // The returned drawer refers to the shared bitmap, which the next draw refills, so these reads
    // must come before draw(128).
    const ZDrawer opaque = draw(255);
    EXPECT_EQ(opaque.GetPixel({5, 5}), c.inside) << int(c.op);
    EXPECT_EQ(opaque.GetPixel({2, 0}), c.edge) << int(c.op);
    EXPECT_EQ(opaque.GetPixel({0, 1}), c.uncovered) << int(c.op);  // a part of the shape all the same
    EXPECT_EQ(opaque.GetPixel({1, 0}), ground) << int(c.op);
    EXPECT_EQ(draw(128).GetPixel({5, 5}), c.translucent) << int(c.op);
  }
}

TEST(Drawer, DrawsCirclesAroundAPixel) {
  EXPECT_EQ(CoverageOf(7, 7,
                       [](ZDrawer d) {
                         // Radius 3 around a centre pixel is 7 pixels across, and its quarter has
                         // the same numbers as the radius 3 corner of RoundRectangle.
                         d.Circle({3, 3}, 3, Ink, ZColorOp::Copy);
                       }),
            "- 60 211 255 211 60 -\n"
            "60 195 44 - 44 195 60\n"
            "211 44 - - - 44 211\n"
            "255 - - - - - 255\n"
            "211 44 - - - 44 211\n"
            "60 195 44 - 44 195 60\n"
            "- 60 211 255 211 60 -\n");
  EXPECT_EQ(CoverageOf(5, 5,
                       [](ZDrawer d) {
                         d.FillCircle({2, 2}, 2, Ink, ZColorOp::Copy);
                       }),
            "- 194 255 194 -\n"
            "194 255 255 255 194\n"
            "255 255 255 255 255\n"
            "194 255 255 255 194\n"
            "- 194 255 194 -\n");
  EXPECT_EQ(CoverageOf(3, 3,
                       [](ZDrawer d) {
                         d.FillCircle({1, 1}, 1, Ink, ZColorOp::Copy);
                       }),
            "149 255 149\n255 255 255\n149 255 149\n");
  // At radius 0 the filled circle vanishes, but the outline is still its centre pixel.
  EXPECT_EQ(CoverageOf(3, 1, [](ZDrawer d) { d.FillCircle({1, 0}, 0, Ink, ZColorOp::Copy); }), "- - -\n");
  EXPECT_EQ(CoverageOf(3, 1, [](ZDrawer d) { d.Circle({1, 0}, 0, Ink, ZColorOp::Copy); }), "- 255 -\n");
}

TEST(Drawer, SoftensTheSidesOfLines) {
  const auto line = [](ZPoint from, ZPoint to) {
    return CoverageOf(5, 3, [=](ZDrawer d) {
      d.MoveTo(from);
      d.LineTo(to, Ink, ZColorOp::Copy);
    });
  };
  const std::string slope = "255 128 - - -\n- 127 255 128 -\n- - - 127 255\n";
  // At x = 1 the line passes through y = 0.5, halfway between two rows, which share the 255 as 128
  // and 127. Drawing it backwards must give the same pixels.
  EXPECT_EQ(line({0, 0}, {4, 2}), slope);
  EXPECT_EQ(line({4, 2}, {0, 0}), slope);
  EXPECT_EQ(line({4, 0}, {0, 2}), "- - - 127 255\n- 127 255 128 -\n255 128 - - -\n");
  EXPECT_EQ(line({1, 0}, {1, 2}), "- 255 - - -\n- 255 - - -\n- 255 - - -\n");
  EXPECT_EQ(line({3, 2}, {1, 0}), "- 255 - - -\n- - 255 - -\n- - - 255 -\n");
  EXPECT_EQ(line({2, 1}, {2, 1}), "- - - - -\n- - - - -\n- - - - -\n");
  // Far beyond the picture, in both directions.
  EXPECT_EQ(line({-2000000000, 1}, {2000000000, 1}), "- - - - -\n255 255 255 255 255\n- - - - -\n");
  // The distance of 4,000,000,000 doesn't fit a signed 32-bit integer, yet x = y + 1 must still
  // hold to the pixel within the picture.
  EXPECT_EQ(line({-1999999999, -2000000000}, {2000000001, 2000000000}), "- 255 - - -\n- - 255 - -\n- - - 255 -\n");
}

TEST(Drawer, DrawsLinesBetweenPixels) {
  const auto line = [](ZVector2DT<double> from, ZVector2DT<double> to) {
    return CoverageOf(5, 3, [=](ZDrawer d) {
      d.MoveToF(from);
      d.LineToF(to, Ink, ZColorOp::Overlay);
    });
  };
  // Whole coordinates are pixel centres and a line extends half a pixel beyond its ends, so 1 to 3
  // fills three pixels. From 1.5 to 3.5 it covers 1 to 4, which includes half of pixel 1 and half
  // of pixel 4.
  EXPECT_EQ(line({1, 1}, {3, 1}), "- - - - -\n- 255 255 255 -\n- - - - -\n");
  EXPECT_EQ(line({1, 0.5}, {2, 0.5}), "- 128 128 - -\n- 127 127 - -\n- - - - -\n");
  EXPECT_EQ(line({1.5, 1}, {3.5, 1}), "- - - - -\n- 128 255 255 127\n- - - - -\n");
  // Too short to have a usable direction, it is treated like a point and paints nothing.
  EXPECT_EQ(line({1.25, 0.75}, {1.25, 0.75 + 1e-60}), "- - - - -\n- - - - -\n- - - - -\n");
  EXPECT_EQ(line({2, 2}, {2.001, 0}), line({2.001, 0}, {2, 2}));

  const double nan = std::numeric_limits<double>::quiet_NaN(), infinity = std::numeric_limits<double>::infinity();
  // Ends that are not finite, or as far away as 1e200, make the line vanish just like one without
  // length.
  for (const double bad : {nan, infinity, -infinity, 1e200}) {
    EXPECT_EQ(line({1, 1}, {bad, 1}), line({1, 1}, {1, 1}));
    ZBitmap bitmap(5, 3);
    ZDrawer drawer(bitmap);
    drawer.MoveToF({1, bad});
    drawer.LineToF({1, 1}, Ink, ZColorOp::Copy);
    EXPECT_EQ(drawer.GetPixel({1, 1}), ZColor(0, 0, 0, 0));
    drawer.LineToF({3, 1}, Ink, ZColorOp::Copy);  // the pen has moved all the same
    EXPECT_EQ(drawer.GetPixel({2, 1}), Ink);
  }
}

TEST(Drawer, FillsPolygonsWithTheirOutline) {
  const auto polygon = [](std::vector<ZPoint> points) {
    return CoverageOf(6, 5, [&](ZDrawer d) { d.FillPolygon(points, Ink, ZColorOp::Copy); });
  };
  const std::string diamond =
      "- - 255 - - -\n- 255 255 255 - -\n255 255 255 255 255 -\n- 255 255 255 - -\n- - 255 - - -\n";
  EXPECT_EQ(polygon({{2, 0}, {4, 2}, {2, 4}, {0, 2}}), diamond);
  EXPECT_EQ(polygon({{2, 0}, {0, 2}, {2, 4}, {4, 2}}), diamond);
  EXPECT_EQ(polygon({{0, 0}, {2, 2}, {0, 2}}),
            "255 - - - - -\n255 255 - - - -\n255 255 255 - - -\n- - - - - -\n- - - - - -\n");
  // A step in the outline, and two arms beside each other.
  EXPECT_EQ(
      polygon({{0, 0}, {1, 0}, {1, 2}, {4, 2}, {4, 0}, {5, 0}, {5, 3}, {0, 3}}),
      "255 255 - - 255 255\n255 255 - - 255 255\n255 255 255 255 255 255\n255 255 255 255 255 255\n- - - - - -\n");
  EXPECT_EQ(polygon({{1, 1}, {1, 3}}), "- - - - - -\n- 255 - - - -\n- 255 - - - -\n- 255 - - - -\n- - - - - -\n");
  // Without height there is nothing to fill, so a horizontal pair of points paints as little as no
  // points at all, unlike the vertical pair above.
  EXPECT_EQ(polygon({{1, 1}, {4, 1}}), polygon({}));

  // Nothing is blended twice.
  ZBitmap bitmap(30, 30);
  const ZPoint star[] = {{15, 0}, {24, 29}, {0, 11}, {29, 11}, {5, 29}};
  // AddAndOverflow adds 5 per visit whatever the coverage, so a pixel painted twice would read 10.
  // The centre, which the star's outline winds around twice, has to be filled as well.
  ZDrawer(bitmap).FillPolygon(star, ZColor(5, 5, 5), ZColorOp::AddAndOverflow);
  for (const ZColor pixel : bitmap.GetPixels()) EXPECT_TRUE(pixel.red == 0 || pixel.red == 5);
  EXPECT_EQ(bitmap.GetRow(15)[15].red, 5);
}

TEST(Drawer, PaintsOpaqueColorsExactly) {
  ZBitmap bitmap(6, 4);
  ZDrawer drawer(bitmap);
  const ZColor white(255, 255, 255);
  drawer.FillRectangle({0, 0, 1, 1}, white, ZColorOp::Alphablend);
  // The corners are given in reverse and alpha is 240, yet the outline must come out as full
  // opaque white, not as 240.
  drawer.Rectangle({5, 3, 2, 1}, ZColor(255, 255, 255, 240), ZColorOp::Alphablend);
  drawer.FillCircle({0, 3}, 1, white, ZColorOp::Alphablend);
  EXPECT_EQ(drawer.GetPixel({1, 1}), white);
  EXPECT_EQ(drawer.GetPixel({2, 1}), white);
  EXPECT_EQ(drawer.GetPixel({5, 3}), white);
  EXPECT_EQ(drawer.GetPixel({3, 2}), ZColor(0, 0, 0, 0));
  EXPECT_EQ(drawer.GetPixel({0, 3}), ZColor(254, 254, 254, 0));
  // The outline of a small rectangle is painted once.
  for (const ZRect rect : {ZRect{0, 0, 0, 0}, ZRect{0, 0, 3, 0}, ZRect{0, 0, 0, 3}, ZRect{0, 0, 3, 1}}) {
    bitmap.Fill({});
    // A side drawn twice would show as 10, which is easily done when the rectangle is one pixel
    // high or wide.
    drawer.Rectangle(rect, ZColor(5, 5, 5), ZColorOp::AddAndOverflow);
    for (int y = 0; y < 4; ++y)
      for (int x = 0; x < 6; ++x) EXPECT_EQ(bitmap.GetRow(y)[x].red, rect.Contains(x, y) ? 5 : 0);
  }
}

TEST(Drawer, PaintsColorsThatChangeFromPixelToPixel) {
  const ZColor black(0, 0, 0), white(255, 255, 255);
  ZBitmap bitmap(3, 3);
  const auto redOf = [&](auto&& draw) {
    draw(ZDrawer(bitmap));
    std::vector<int> values;
    for (const ZColor pixel : bitmap.GetPixels()) values.push_back(pixel.red);
    return values;
  };
  EXPECT_EQ(redOf([&](ZDrawer d) {
              // The last pixel gets 254, one short of the end colour. Direction 1 runs to the
              // right, 2 downwards.
              d.FillRectangleGradient({0, 0, 2, 2}, black, white, 1, ZColorOp::Copy);
            }),
            (std::vector{0, 126, 254, 0, 126, 254, 0, 126, 254}));
  EXPECT_EQ(redOf([&](ZDrawer d) {
              d.FillRectangleGradient({0, 0, 2, 2}, white, black, 2, ZColorOp::Copy);
            }),
            (std::vector{254, 254, 254, 127, 127, 127, 0, 0, 0}));
  bitmap.Fill(ZColor(99, 0, 0));
  // It is as wide as a soft line, but without its shades.
  EXPECT_EQ(redOf([&](ZDrawer d) {
              d.DottedLine({0, 0}, {2, 1}, black, white);
            }),
            (std::vector{0, 254, 99, 99, 0, 254, 99, 99, 99}));
}

TEST(Drawer, PlacesPicturesAndMasksByOneOfTheirPixels) {
  ZBitmap image(4, 1);
  // Alpha values 1 to 4 number the source columns, so a 0 in the expected rows means that no
  // source pixel landed there.
  for (int x = 0; x < 4; ++x) image.GetRow(0)[x].alpha = static_cast<uint8_t>(x + 1);
  const ZAlphaMask mask = image.ToAlphaMask();
  const struct {
    ZRect to;
    // The source column that lands on the left edge of the target. With -2 and a target starting
    // at 1, column 0 lands on 1 + 2 = 3. With 1 and a target starting at -2, x = 0 shows column 1
    // + 2 = 3, whose alpha is 4.
    int from;
    std::vector<int> expected;
  } cases[] = {
      {{1, 0, 9, 0}, 0, {0, 1, 2, 3, 4, 0}},  {{1, 0, 2, 0}, 1, {0, 2, 3, 0, 0, 0}},
      {{1, 0, 9, 0}, -2, {0, 0, 0, 1, 2, 3}}, {{-2, 0, 9, 0}, 1, {4, 0, 0, 0, 0, 0}},
      {{1, 0, 9, 0}, 4, {0, 0, 0, 0, 0, 0}},  {{3, 0, 1, 0}, 0, {0, 0, 0, 0, 0, 0}},
  };
  for (const auto& c : cases) {
    ZBitmap copied(6, 1), covered(6, 1);
    // Copy disregards the opacity, which is 0 here.
    ZDrawer(copied).BitBlt(c.to, image, {c.from, 0}, 0, ZColorOp::Copy);
    ZDrawer(covered).AlphaMask(c.to, mask, {c.from, 0}, ZColor(0, 0, 0), ZColorOp::Copy);
    for (int x = 0; x < 6; ++x) {
      EXPECT_EQ(copied.GetRow(0)[x].alpha, c.expected[x]) << c.to.left << ' ' << c.from;
      EXPECT_EQ(covered.GetRow(0)[x].alpha, c.expected[x]) << c.to.left << ' ' << c.from;
    }
  }
}

TEST(Drawer, StretchesCornerOnCorner) {
  ZBitmap image(2, 1);
  image.GetRow(0)[0] = ZColor(0, 0, 0);
  image.GetRow(0)[1] = ZColor(255, 255, 255);
  const auto stretched = [&](ZRect to, ZRect part, ZColorOp op) {
    ZBitmap bitmap(5, 1);
    ZDrawer(bitmap).StretchBlt(to, image, part, 255, op);
    std::vector<int> values;
    // -1 marks pixels that were not painted, as opposed to painted black.
    for (const ZColor pixel : bitmap.GetPixels()) values.push_back(pixel.alpha ? pixel.red : -1);
    return values;
  };
  EXPECT_EQ(stretched({0, 0, 4, 0}, {0, 0, 1, 0}, ZColorOp::Copy), (std::vector{0, 61, 125, 189, 253}));
  EXPECT_EQ(stretched({0, 0, 4, 0}, {0, 0, 1, 0}, ZColorOp::Alphablend), (std::vector{0, 64, 128, 191, 255}));
  // The source corners still belong to -4 and 4, so the first visible pixel lies halfway, at
  // 127.5, and shows 128.
  EXPECT_EQ(stretched({-4, 0, 4, 0}, {0, 0, 1, 0}, ZColorOp::Alphablend), (std::vector{128, 159, 191, 223, 255}));
  // What lies outside the source is left out.
  EXPECT_EQ(stretched({0, 0, 4, 0}, {-1, 0, 3, 0}, ZColorOp::Alphablend), (std::vector{-1, 0, 255, -1, -1}));
  EXPECT_EQ(stretched({0, 0, 4, 0}, {1, 0, 0, 0}, ZColorOp::Alphablend), (std::vector{-1, -1, -1, -1, -1}));
  EXPECT_EQ(stretched({0, 0, 4, 0}, {7, 0, 9, 0}, ZColorOp::Alphablend), (std::vector{-1, -1, -1, -1, -1}));
}

/// Styles cut their pictures by numbers from a file.
TEST(Drawer, ReadsNothingOutsidePictures) {
  const ZBitmap images[] = {ZBitmap(), NoiseBitmap(5, 4, 1), NoiseBitmap(1, 1, 2)};
  const int ends[] = {INT32_MIN, -7, 0, 3, 8, INT32_MAX};
  for (const ZBitmap& image : images) {
    ZBitmap bitmap(6, 6);
    ZDrawer drawer(bitmap);
    // The 72 rounds pair the six ends in all 36 ways, first with an ordinary target, then with one
    // four billion pixels wide.
    for (int i = 0; i < 72; ++i) {
      const int first = ends[i % 6], last = ends[i / 6 % 6];
      const ZRect to = i < 36 ? ZRect{0, 0, 5, 5} : ZRect{-2000000000, 0, 2000000000, 1},
                  part{first, first, last, last};
      drawer.BitBlt(to, image, {first, last}, 255, ZColorOp::Copy);
      drawer.AlphaMask(to, image.ToAlphaMask(), {first, last}, Ink, ZColorOp::Copy);
      for (const ZColorOp op : {ZColorOp::Alphablend, ZColorOp::Copy}) {
        drawer.PatBlt(to, image, part, 255, op);
        drawer.StretchBlt(to, image, part, 255, op);
        drawer.StretchBltH(to, image, part, 255, op);
        drawer.StretchBltV(to, image, part, 255, op);
      }
    }
    // An empty image must leave the picture blank, while the other two must have painted something
    // in these rounds.
    EXPECT_EQ(bitmap.GetPixels() == std::vector<ZColor>(36), image.IsEmpty());
  }
}

TEST(Drawer, RepeatsPartsOfPictures) {
  const ZBitmap image = NoiseBitmap(8, 8, 5);
  ZBitmap bitmap(20, 20);
  ZDrawer drawer(bitmap);
  // Rows 8 and 9 don't exist, so the tile is cut to rows 1 to 7 and repeats after 7. It is laid
  // from {-3, -3}, so pixel {0, 0} shows column 2 and row 1 + 3 = 4.
  drawer.PatBlt({-3, -3, 19, 19}, image, {2, 1, 4, 9}, 255, ZColorOp::Copy);
  for (int y = 0; y < 20; ++y)
    for (int x = 0; x < 20; ++x) ASSERT_EQ(bitmap.GetRow(y)[x], image.GetRow(1 + (y + 3) % 7)[2 + (x + 3) % 3]);

  // Rows 2 to 4 downwards, whole columns across.
  const ZBitmap opaque = [&] {
    ZBitmap copy = image;
    // Alphablend would let the ground shine through translucent noise, so comparing exact pixels
    // needs opaque ones.
    for (ZColor& pixel : copy.GetPixels()) pixel.alpha = 255;
    return copy;
  }();
  // Columns map one to one here, 8 on 8, so no interpolation blurs the values. The tile starts at
  // row -1, so row 0 shows source row 3.
  drawer.StretchBltH({0, -1, 7, 19}, opaque, {0, 2, 7, 4}, 255, ZColorOp::Alphablend);
  drawer.StretchBltV({8, 0, 19, 7}, opaque, {2, 0, 4, 7}, 255, ZColorOp::Alphablend);
  for (int i = 0; i < 8; ++i) {
    for (int k = 0; k < 12; ++k) {
      EXPECT_EQ(bitmap.GetRow(k)[i], opaque.GetRow(2 + (k + 1) % 3)[i]);
      EXPECT_EQ(bitmap.GetRow(i)[8 + k], opaque.GetRow(i)[2 + k % 3]);
    }
  }
}

TEST(Drawer, AlignsPictures) {
  ZBitmap image(10, 10);
  image.Fill(ZColor(9, 9, 9));
  const struct {
    // Without flags the picture is centred and keeps its proportions: in a place 5 by 10 it
    // shrinks to 5 by 5, starting at row (10 - 5) / 2 = 2. The last place, one pixel wide, shows
    // nothing.
    ZRect place;
    int flags;
    ZRect expected;
  } cases[] = {
      {{0, 0, 19, 19}, 0, {5, 5, 14, 14}},
      {{0, 0, 4, 9}, 0, {0, 2, 4, 6}},
      {{0, 0, 19, 19}, ZImageFlags::Left | ZImageFlags::Bottom, {0, 10, 9, 19}},
      {{0, 0, 19, 19}, ZImageFlags::Right | ZImageFlags::StretchHeight, {10, 0, 19, 19}},
      {{3, 3, 3, 19}, 0, {}},
  };
  for (const auto& c : cases) {
    ZBitmap bitmap(20, 20);
    ZDrawer(bitmap).AlignedBitBlt(c.place, image, image.GetBounds(), c.flags, 255, ZColorOp::Alphablend);
    for (int y = 0; y < 20; ++y)
      for (int x = 0; x < 20; ++x)
        ASSERT_EQ(bitmap.GetRow(y)[x].alpha, c.expected.Contains(x, y) ? 255 : 0) << x << ' ' << y;
  }
}

}  // namespace
