/*
 * Times the software drawer on a 1920 by 1080 bitmap: fills, images, patterns, stretching, lines
 * and text. Each benchmark prepares its source and passes a drawing call to Measure, which repeats
 * it on one target. Where pixman is found, MeasurePixman does the same for its fill, image and
 * stretch, with Wrap lending it the bitmaps' pixels.
 */
#include <benchmark/benchmark.h>

#include <random>

#include "gfx/drawer.h"
#include "gfx/font.h"

#if __has_include(<pixman.h>)
#include <pixman.h>
#endif

namespace {

constexpr int Width = 1920, Height = 1080;
// The right and bottom edges are the last pixels inside, hence the - 1.
constexpr ZRect Whole = {0, 0, Width - 1, Height - 1};
constexpr ZColor Color(200, 90, 30, 180);

/// Soft-edged, as icons and frames are: half of the pixels are opaque.
ZBitmap Picture(int width = Width, int height = Height) {
  // The fixed seed repeats the same pixels at each call, so benchmarks that use one size share one
  // picture.
  std::mt19937 random(1);
  ZBitmap bitmap(width, height);
  for (ZColor& p : bitmap.GetPixels()) p = ZColor(random(), random(), random(), random() % 2 ? 255 : random());
  return bitmap;
}

// The target is never reset, so each round draws over the result of the last. ClobberMemory makes
// the compiler treat the pixels as read, which keeps the writes.
template <class Draw>
void Measure(benchmark::State& state, Draw&& draw) {
  ZBitmap target = Picture();
  ZDrawer drawer(target);
  for (auto _ : state) {
    draw(drawer);
    benchmark::ClobberMemory();
  }
}

void Fill(benchmark::State& state) {
  Measure(state, [&](ZDrawer& d) { d.FillRectangle(Whole, Color, ZColorOp(state.range(0))); });
}
BENCHMARK(Fill)->DenseRange(1, 16)->Unit(benchmark::kMillisecond);

void Image(benchmark::State& state) {
  const ZBitmap image = Picture();
  Measure(state, [&](ZDrawer& d) { d.BitBlt(Whole, image, {0, 0}, 255, ZColorOp(state.range(0))); });
}
BENCHMARK(Image)->DenseRange(1, 16)->Unit(benchmark::kMillisecond);

void OpaqueImage(benchmark::State& state) {
  ZBitmap image = Picture();
  // Same colors as in Image but without transparency, so the difference to its Alphablend case
  // comes from the alpha values alone.
  for (ZColor& pixel : image.GetPixels()) pixel.alpha = 255;
  Measure(state, [&](ZDrawer& d) { d.BitBlt(Whole, image, {0, 0}, 255, ZColorOp::Alphablend); });
}
BENCHMARK(OpaqueImage)->Unit(benchmark::kMillisecond);

void Pattern(benchmark::State& state) {
  const ZBitmap image = Picture(50, 40);
  // 50 by 40 goes 38.4 times into the width and 27 times into the height, so the repeats do not
  // end evenly at the right edge.
  Measure(state, [&](ZDrawer& d) { d.PatBlt(Whole, image, image.GetBounds(), 255, ZColorOp::Alphablend); });
}
BENCHMARK(Pattern)->Unit(benchmark::kMillisecond);

void Stretch(benchmark::State& state) {
  const ZBitmap image = Picture(300, 200);
  Measure(state, [&](ZDrawer& d) { d.StretchBlt(Whole, image, image.GetBounds(), 255, ZColorOp::Alphablend); });
}
BENCHMARK(Stretch)->Unit(benchmark::kMillisecond);

/// A curve as graphs draw it: a line for every pixel across.
void Curve(benchmark::State& state) {
  Measure(state, [&](ZDrawer& d) {
    d.MoveToF({0, 500});
    // Draws 1919 short lines, each from the end of the last. The height stays between 200 and 800,
    // inside the bitmap.
    for (int x = 1; x < Width; ++x) d.LineToF({double(x), 500 + 300 * std::sin(x * 0.01)}, Color, ZColorOp::Alphablend);
  });
}
BENCHMARK(Curve)->Unit(benchmark::kMicrosecond);

void Text(benchmark::State& state) {
  ZFont font;
  font.LoadSystemFont("sans-serif", false, false, true);
  font.SetSize(12);
  const ZString text = "A text of some length, as buttons and menus have them";
  Measure(state, [&](ZDrawer& d) { d.AlignedTextOut(font, Whole, text, 24, Color, ZColorOp::Alphablend); });
}
BENCHMARK(Text)->Unit(benchmark::kMicrosecond);

#ifdef PIXMAN_VERSION
struct Unref {
  void operator()(pixman_image_t* image) const { pixman_image_unref(image); }
};
using PixmanImage = std::unique_ptr<pixman_image_t, Unref>;

// Copies no pixels: the image points into the bitmap, which must outlive it. The row length of
// width * 4 bytes relies on rows that follow each other without padding.
PixmanImage Wrap(ZBitmap& bitmap) {
  return PixmanImage(pixman_image_create_bits(PIXMAN_a8r8g8b8, bitmap.GetWidth(), bitmap.GetHeight(),
                                              reinterpret_cast<uint32_t*>(bitmap.GetRow(0)), bitmap.GetWidth() * 4));
}

void MeasurePixman(benchmark::State& state, pixman_image_t* source) {
  ZBitmap target = Picture();
  // Declared after target, so it is released before the pixels it points to.
  const PixmanImage to = Wrap(target);
  for (auto _ : state) {
    pixman_image_composite32(PIXMAN_OP_OVER, source, nullptr, to.get(), 0, 0, 0, 0, 0, 0, Width, Height);
    benchmark::ClobberMemory();
  }
}

void FillPixman(benchmark::State& state) {
  // Pixman takes 16 bits per channel, with the color already multiplied by alpha. 0xB4B4 is 180 *
  // 257, the alpha of Color.
  const pixman_color_t color = {0x8000, 0x4000, 0x1000, 0xB4B4};
  // The temporary image lives until the end of the full expression, and so through the whole
  // measurement.
  MeasurePixman(state, PixmanImage(pixman_image_create_solid_fill(&color)).get());
}
BENCHMARK(FillPixman)->Unit(benchmark::kMillisecond);

void ImagePixman(benchmark::State& state) {
  ZBitmap image = Picture();
  MeasurePixman(state, Wrap(image).get());
}
BENCHMARK(ImagePixman)->Unit(benchmark::kMillisecond);

void StretchPixman(benchmark::State& state) {
  ZBitmap image = Picture(300, 200);
  const PixmanImage source = Wrap(image);
  pixman_transform_t scale;
  // Pixman's transform leads from target to source, so the factors are below 1: 300 / 1920 =
  // 0.15625 takes target column 960 to source column 150.
  pixman_transform_init_scale(&scale, pixman_double_to_fixed(300.0 / Width), pixman_double_to_fixed(200.0 / Height));
  pixman_image_set_transform(source.get(), &scale);
  pixman_image_set_filter(source.get(), PIXMAN_FILTER_BILINEAR, nullptr, 0);
  MeasurePixman(state, source.get());
}
BENCHMARK(StretchPixman)->Unit(benchmark::kMillisecond);
#endif

}  // namespace
