/*
 * Compares stroked and filled curves with coverage worked out from geometry, then checks that
 * clipped pieces add up to the same picture. The first two tests paint white on a blank bitmap, so
 * red shows coverage times alpha. Whole coordinates are pixel centres.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "gfx/drawer.h"

namespace {

using Curve = std::vector<ZVector2DT<double>>;
constexpr int Size = 40;
constexpr ZColor White(255, 255, 255);

/// Jumps about, also out of the picture.
Curve JaggedCurve(unsigned seed) {
  std::mt19937 random(seed);
  Curve curve;
  // One point stands on each column from -2 to 41, so column x is found at index x + 2. Heights
  // run from -10 to 49.9.
  for (int x = -2; x < Size + 2; ++x) curve.push_back({double(x), random() % 600 / 10.0 - 10});
  return curve;
}

double DistanceToCurve(const Curve& curve, int x, int y) {
  double least = INFINITY;
  for (size_t i = 1; i < curve.size(); ++i)
    for (double t = 0; t <= 1; t += 1.0 / 2048)
      least = std::min(least, std::hypot(std::lerp(curve[i - 1].x, curve[i].x, t) - x,
                                         std::lerp(curve[i - 1].y, curve[i].y, t) - y));
  return least;
}

TEST(StrokeCurve, CoverageFollowsTheDistanceAndIsBlendedOnce) {
  const Curve curves[] = {{{2, 5}, {9.5, 5}, {9.5, 30}, {10, 2}, {38, 20.3}}, {{-50, -20}, {90, 70}}, {{3, 3}, {3, 3}}};
  for (const Curve& curve : curves) {
    ZBitmap bitmap(Size, Size);
    ZDrawer(bitmap).StrokeCurve(curve, 2, ZColor(255, 255, 255, 127), ZColorOp::Alphablend);
    // A stroke 2 wide covers fully up to 0.5 from the curve and fades to nothing at 1.5. Joints
    // blended twice would exceed 127.
    for (int y = 0; y < Size; ++y)
      for (int x = 0; x < Size; ++x)
        ASSERT_NEAR(bitmap.GetRow(y)[x].red, 127 * std::clamp(1.5 - DistanceToCurve(curve, x, y), 0.0, 1.0), 6)
            << x << ", " << y;
  }
}

TEST(FillCurve, CoverageIsThePartOfEachPixelBetweenCurveAndBase) {
  for (const double base : {20.0, 7.25, -1e8, 39.0}) {
    const Curve curve = JaggedCurve(1);
    ZBitmap bitmap(Size, Size);
    ZDrawer(bitmap).FillCurve(curve, base, White, ZColorOp::Alphablend);
    for (int x = 0; x < Size; ++x) {
      const auto [top, bottom] = std::minmax(curve[x + 2].y, base);
      // A pixel spans y - 0.5 to y + 0.5. With base 20 and the curve at 7.2, pixel 7 is covered by
      // 7.5 - 7.2 = 0.3.
      for (int y = 0; y < Size; ++y)
        ASSERT_NEAR(bitmap.GetRow(y)[x].red, 255 * std::max(std::min(bottom, y + 0.5) - std::max(top, y - 0.5), 0.0), 3)
            << x << ", " << y << " over " << base;
    }
  }
}

TEST(Curves, PaintingInPartsEqualsPaintingAtOnce) {
  const Curve curve = JaggedCurve(2);
  const auto paint = [&](ZBitmap& bitmap, ZRect clip) {
    bitmap.SetClipRect(clip);
    ZDrawer drawer = ZDrawer(bitmap).At({1, 2});
    drawer.FillCurve(curve, 20, ZColor(200, 0, 0, 100), ZColorOp::Alphablend);
    drawer.StrokeCurve(curve, 2.8, ZColor(0, 200, 0, 200), ZColorOp::Alphablend);
  };
  ZBitmap whole(Size, Size), parts(Size, Size);
  paint(whole, whole.GetBounds());
  // The three clips tile the picture without overlap, which the translucent colours would reveal.
  for (const ZRect clip : {ZRect{0, 0, 16, 39}, ZRect{17, 0, 39, 10}, ZRect{17, 11, 39, 39}}) paint(parts, clip);
  EXPECT_EQ(whole.GetPixels(), parts.GetPixels());
}

}  // namespace
