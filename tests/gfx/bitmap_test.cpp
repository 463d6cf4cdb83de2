/*
 * Checks how bitmaps guard their size and clip rectangle, how colour changes and resizing round,
 * and how samples become a waveform picture. Rectangles include their last row and column, so a 4
 * by 3 bitmap spans {0, 0, 3, 2}. The waveform test relies on a helper that paints black on
 * transparent white and counts the dark pixels.
 */
#include "gfx/bitmap.h"

#include <gtest/gtest.h>

#include <climits>

#include "core/base/exception.h"
#include "gfx/bitmap_adjust.h"
#include "gfx/waveform.h"

namespace {

TEST(Bitmap, KeepsItsClipRectangleInside) {
  ZBitmap bitmap(4, 3);
  bitmap.SetClipRect({-5, 1, 99, 99});
  EXPECT_EQ(bitmap.GetClipRect(), (ZRect{0, 1, 3, 2}));
  bitmap.SetClipRect({INT_MAX, 0, INT_MAX, 2});
  EXPECT_EQ(bitmap.GetClipRect(), ZRect()) << "drawers would overflow, and walk through billions of lines";
  bitmap.SetClipRect({0, 1, 3, 2});
  bitmap.Fill(ZColor(1, 2, 3));
  bitmap.Create({4, 3});  // the same size: nothing changes
  EXPECT_EQ(bitmap.GetRow(0)[0], ZColor(1, 2, 3));
  ZBitmap copy = bitmap;
  EXPECT_EQ(copy.GetClipRect(), copy.GetBounds());
  copy = std::move(bitmap);
  EXPECT_TRUE(bitmap.IsEmpty());
  EXPECT_EQ(bitmap.GetClipRect(), (ZRect{0, 0, -1, -1}));
  copy.Create({0, 5});
  EXPECT_EQ(copy.GetSize(), ZPoint());
  // The product, 4 * 10^18 pixels, must be refused with an exception and not wrap round to a small
  // size.
  EXPECT_THROW(copy.Create({2000000000, 2000000000}), ZException);
  EXPECT_TRUE(copy.IsEmpty());
}

TEST(Bitmap, ChangesItsColors) {
  ZBitmap bitmap(2, 1);
  const auto change = [&](ZColor from, auto&& action) {
    bitmap.Fill(from);
    action();
    return bitmap.GetRow(0)[1];
  };
  // 127 is the fixed point of the contrast, so there the brightness alone counts: 127 + 25 = 152.
  // 100 lies 27 below it, which grows to about 40.4 at 382 / 255, giving 127 - 40.4 + 25, or 112.
  EXPECT_EQ(change(ZColor(200, 100, 127, 9), [&] { ChangeContrastBrightness(bitmap, 382, 25); }),
            ZColor(255, 112, 152, 9));
  EXPECT_EQ(change(ZColor(200, 100, 50, 9), [&] { Colorize(bitmap, ZColor(0, 0, 255)); }), ZColor(49, 50, 199, 9));
  EXPECT_EQ(change(ZColor(200, 100, 50, 9), [&] { ChangeSaturation(bitmap, -255, 1); }), ZColor(200, 200, 200, 9));
  EXPECT_EQ(change(ZColor(200, 200, 200), [&] { ColorizeWithSaturation(bitmap, ZColor(255, 0, 0)); }),
            ZColor(199, 0, 0));
}

TEST(Bitmap, IsResizedWithoutLoss) {
  ZBitmap bitmap(10, 20);
  bitmap.Fill(ZColor(255, 128, 1));
  Resize(bitmap, {15, 30});
  EXPECT_EQ(bitmap.GetSize(), (ZPoint{15, 30}));
  for (const ZColor pixel : bitmap.GetPixels()) ASSERT_EQ(pixel, ZColor(255, 128, 1));
  Resize(bitmap, {0, 2});
  EXPECT_EQ(bitmap.GetSize(), (ZPoint{1, 2}));

  // What is transparent has no colour to give.
  ZBitmap edge(2, 1);
  edge.GetRow(0)[1] = ZColor(200, 100, 0);
  // The new middle pixel is half of each neighbour, so its alpha is 128; an unweighted mean would
  // also darken red to 100.
  Resize(edge, {3, 1});
  EXPECT_EQ(edge.GetRow(0)[1], ZColor(200, 100, 0, 128));
}

/// The rows (or columns) that a picture 100 high shows in each column (or row), before they are softened.
std::vector<int> HeightsOf(std::vector<float> samples, int width, ZWaveformView view) {
  const std::span<const float> channel[] = {samples};
  ZBitmap bitmap(view.vertical ? 100 : width, view.vertical ? width : 100);
  bitmap.Fill(ZColor(255, 255, 255, 0));
  RenderAudioImage(channel, bitmap, view, {}, ZColor(0, 0, 0));
  std::vector<int> heights(width);
  // A vertical view runs from the bottom row upwards, hence width - 1 - i.
  for (int i = 0; i < width; ++i)
    for (int k = 0; k < 100; ++k)
      heights[i] += (view.vertical ? bitmap.GetRow(width - 1 - i)[k] : bitmap.GetRow(k)[i]).red < 128;
  return heights;
}

TEST(Waveform, DrawsEachPixelFromItsLowestToItsHighestSample) {
  std::vector<float> samples(100);
  std::fill(samples.begin() + 50, samples.end(), 0.5f);
  samples[70] = -0.5f;
  ZWaveformView view{.first = -5, .last = 1000};
  // Ten samples a pixel. The middle is row 50, 0.5 is row 25 and -0.5 row 75.
  const std::vector<int> expected = {1, 1, 1, 1, 1, 26, 1, 51, 1, 1};
  // Pixel 5 starts with sample 50 but is joined to the zero before it, so it covers rows 25 to 50,
  // which is 26. Pixel 7 holds both 0.5 and -0.5: rows 25 to 75, or 51.
  EXPECT_EQ(HeightsOf(samples, 10, view), expected);
  view.vertical = true;
  EXPECT_EQ(HeightsOf(samples, 10, view), expected);

  view = {.last = 99, .minimum = 0, .scale = ZWaveformScale::Absolute};
  EXPECT_EQ(HeightsOf(samples, 10, view)[7], 50);  // down to the last row
  view.scale = ZWaveformScale::Other;
  view.height = [](double sample) { return sample * sample; };
  EXPECT_EQ(HeightsOf(samples, 10, view)[7], 25);
  // A value range without extent paints nothing.
  view.minimum = view.maximum;
  EXPECT_EQ(HeightsOf(samples, 10, view), std::vector<int>(10));
  EXPECT_EQ(HeightsOf({0.25f}, 10, {}), std::vector<int>(10, 1));
  EXPECT_EQ(HeightsOf({}, 10, {}), std::vector<int>(10));
  ZBitmap empty;
  EXPECT_THROW(RenderAudioImage({}, empty, {}, {}, {}), ZException);
}

}  // namespace
