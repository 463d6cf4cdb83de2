/*
 * Rescales pictures and shifts their colours, contrast and sharpness in memory. ScaleDown builds a
 * new picture from precomputed shares of source pixels, and Resize replaces the old one by samples
 * taken between its pixels. The colour changes go pixel by pixel in place, mostly through HSV, and
 * Tint blends the result in without touching the alpha.
 */
#include "gfx/bitmap_adjust.h"

#include <algorithm>

#include "gfx/sampling.h"

namespace {

/// Moves the pixel towards `color` by the weight, 0 to 255, and leaves its alpha.
void Tint(ZColor& pixel, ZColor color, int weight) {
  const uint8_t alpha = pixel.alpha;
  pixel = Mix(pixel, color, weight);
  pixel.alpha = alpha;
}

/// The pixels of a source row or column that one pixel of the target covers, and the share of each.
struct Footprint {
  int first;
  std::vector<float> weights;
};

// Splits the source evenly among the target pixels; the shares of each add up to 1, but for
// rounding. From 5 to 2 the step is 2.5: the first pixel takes 0.4, 0.4 and 0.2 of sources 0 to 2,
// the second 0.2, 0.4 and 0.4 of sources 2 to 4.
std::vector<Footprint> GetFootprints(int sourceSize, int targetSize) {
  std::vector<Footprint> footprints;
  const double step = static_cast<double>(sourceSize) / targetSize;
  for (int i = 0; i < targetSize; ++i) {
    // Rounding could carry the last end past the source, and ScaleDown would then read beyond the
    // row.
    const double begin = i * step, end = std::min<double>(begin + step, sourceSize);
    Footprint& footprint = footprints.emplace_back(Footprint{static_cast<int>(begin)});
    for (int source = footprint.first; source < end; ++source)
      footprint.weights.push_back(
          static_cast<float>((std::min<double>(source + 1, end) - std::max<double>(source, begin)) / step));
  }
  return footprints;
}

}  // namespace

ZBitmap ScaleDown(const ZBitmap& bitmap, ZPoint size) {
  if (bitmap.IsEmpty()) return {};
  ZBitmap scaled(std::max(size.x, 1), std::max(size.y, 1));
  const auto columns = GetFootprints(bitmap.GetWidth(), scaled.GetWidth());
  const auto rows = GetFootprints(bitmap.GetHeight(), scaled.GetHeight());
  for (int y = 0; y < scaled.GetHeight(); ++y) {
    for (int x = 0; x < scaled.GetWidth(); ++x) {
      float red = 0, green = 0, blue = 0, alpha = 0;  // colours are weighted by their alpha
      int sourceY = rows[y].first;
      for (const float rowWeight : rows[y].weights) {
        const ZColor* pixel = bitmap.GetRow(sourceY++) + columns[x].first;
        for (const float columnWeight : columns[x].weights) {
          // Weighting by alpha keeps the colour of transparent pixels out of the mean. Half opaque
          // red and half transparent gives an alpha sum of 127.5 and a red sum of 127.5 * 255, so
          // red stays 255 and alpha becomes 128.
          const float weight = rowWeight * columnWeight * pixel->alpha;
          red += weight * pixel->red;
          green += weight * pixel->green;
          blue += weight * pixel->blue;
          alpha += weight;
          ++pixel;
        }
      }
      const auto round = [](float channel) { return static_cast<uint8_t>(std::min(channel + 0.5f, 255.0f)); };
      // Where all sources are transparent there is nothing to divide by, and the pixel keeps the 0
      // it was created with.
      if (alpha > 0)
        scaled.GetRow(y)[x] = {round(red / alpha), round(green / alpha), round(blue / alpha), round(alpha)};
    }
  }
  return scaled;
}

void Resize(ZBitmap& bitmap, ZPoint size) {
  size = {std::max(size.x, 1), std::max(size.y, 1)};
  if (bitmap.IsEmpty() || size == bitmap.GetSize()) return;
  ZBitmap resized(size.x, size.y);
  const StretchedAxis columns(0, size.x - 1, 0, bitmap.GetWidth() - 1, bitmap.GetWidth());
  const StretchedAxis rows(0, size.y - 1, 0, bitmap.GetHeight() - 1, bitmap.GetHeight());
  // The source place of each column is the same in every row, so it is computed once.
  std::vector<float> places(static_cast<size_t>(size.x));
  for (int x = 0; x < size.x; ++x) places[x] = columns.At(x);
  LosslessSampler sampler(bitmap, places);
  for (int y = 0; y < size.y; ++y) {
    sampler.SetRow(rows.At(y));
    sampler.Fetch(resized.GetRow(y), 0, size.x);
  }
  // The clip rectangle goes with the old pixels; the new one is the whole picture.
  bitmap = std::move(resized);
}

void ChangeContrastBrightness(ZBitmap& bitmap, int contrast, int brightness) {
  const auto change = [=](uint8_t& channel) {
    // Contrast spreads the channel around 127, then brightness shifts it: 200 with a contrast of
    // 510 and a brightness of 10 gives 146 + 10 + 127 = 283, cut to 255. In 64 bits no contrast
    // can overflow the product.
    const int64_t changed = (channel - 127) * int64_t{contrast} / 255 + brightness + 127;
    channel = static_cast<uint8_t>(std::clamp<int64_t>(changed, 0, 255));
  };
  const ZRect& clip = bitmap.GetClipRect();
  for (int y = clip.top; y <= clip.bottom; ++y) {
    for (int x = clip.left; x <= clip.right; ++x) {
      ZColor& pixel = bitmap.GetRow(y)[x];
      change(pixel.blue);
      change(pixel.green);
      change(pixel.red);
    }
  }
}

void Colorize(ZBitmap& bitmap, ZColor color) {
  ZColorHSV changed = ToHSV(color);
  for (ZColor& pixel : bitmap.GetPixels()) {
    const ZColorHSV hsv = ToHSV(pixel);
    Tint(pixel, FromHSV({changed.hue, hsv.saturation, hsv.value}), color.alpha);
  }
}

void ColorizeWithSaturation(ZBitmap& bitmap, ZColor color) {
  for (ZColor& pixel : bitmap.GetPixels()) Tint(pixel, WithValue(color, ToHSV(pixel).value), color.alpha);
}

// Lowers the saturation until the hue is a light one.
ZColor MakeLight(ZColor color) {
  color = WithValue(color, 255);
  // Each round lifts a channel by an eighth of its distance to 255, from 0 to 31 and then to 59.
  // High channels move less than low ones, which makes the colour paler.
  while (!IsLight(color))
    for (auto channel : {&ZColor::red, &ZColor::green, &ZColor::blue})
      color.*channel = static_cast<uint8_t>(color.*channel + (255 - color.*channel) / 8);
  return color;
}

void ChangeSaturation(ZBitmap& bitmap, int add, float factor) {
  for (ZColor& pixel : bitmap.GetPixels()) {
    ZColorHSV hsv = ToHSV(pixel);
    const float changed = std::clamp(static_cast<float>(hsv.saturation) * factor, -1e6f, 1e6f);  // then it fits an int
    // The sum is cut to a byte only at the end, so a saturation of 200 with factor 2 and -150 to
    // add gives 250, not 105.
    hsv.saturation = static_cast<uint8_t>(std::clamp<int64_t>(static_cast<int64_t>(changed) + add, 0, 255));
    pixel = FromHSV(hsv, pixel.alpha);
  }
}

void Soften(ZBitmap& bitmap, float amount) {
  const int weight = static_cast<int>(amount * 255) & 255;
  // The picture is changed in place: the neighbours above and to the left are already softened
  // when they are read, those below and to the right are not.
  for (int y = 1; y < bitmap.GetHeight() - 1; ++y) {
    const ZColor *above = bitmap.GetRow(y - 1), *below = bitmap.GetRow(y + 1);
    ZColor* row = bitmap.GetRow(y);
    for (int x = 1; x < bitmap.GetWidth() - 1; ++x) {
      for (auto byte : {&ZColor::blue, &ZColor::green, &ZColor::red, &ZColor::alpha}) {
        // Each neighbour is quartered before adding, so the sum is 252 at most.
        const int mean =
            (above[x].*byte >> 2) + (below[x].*byte >> 2) + (row[x - 1].*byte >> 2) + (row[x + 1].*byte >> 2);
        row[x].*byte = static_cast<uint8_t>((mean * weight + row[x].*byte * (255 - weight)) >> 8);
      }
    }
  }
}
