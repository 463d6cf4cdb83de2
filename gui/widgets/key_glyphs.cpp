/*
 * Draws the keyboard's pictures from tables of line segments, so they stay sharp at any scale.
 * MakeGlyphContent picks a Shape by the glyph's number, Render turns its strokes into a white
 * bitmap whose alpha is the coverage, and the owner adopts that bitmap, because the returned
 * content holds only a pointer to it.
 */
#include "gui/widgets/key_glyphs.h"

#include <cmath>
#include <span>

#include "gfx/bitmap.h"
#include "gfx/line_breaker.h"
#include "gui/base/control.h"

namespace {

/// A line of one pixel's width with round ends, between the centres of two pixels at 100 %.
struct Stroke {
  float x0, y0, x1, y1;

  float GetDistance(float x, float y) const {
    const float dx = x1 - x0, dy = y1 - y0;
    // Both ends of a stroke must differ, since its squared length is the divisor. The clamp makes
    // the ends round.
    const float along = std::clamp(((x - x0) * dx + (y - y0) * dy) / (dx * dx + dy * dy), 0.f, 1.f);
    return std::hypot(x - x0 - along * dx, y - y0 - along * dy);
  }
};

struct Shape {
  ZPoint size;
  std::span<const Stroke> strokes;
};

constexpr Stroke KeyboardStrokes[] = {{1, 0, 17, 0}, {18, 1, 18, 9}, {1, 10, 17, 10}, {0, 1, 0, 9}, {3, 3, 4, 3},
                                      {7, 3, 8, 3},  {10, 3, 11, 3}, {14, 3, 15, 3},  {5, 7, 13, 7}};
constexpr Stroke EnterStrokes[] = {{20, 1, 20, 7}, {20, 7, 3, 7}, {3, 7, 7, 3}, {3, 7, 7, 11}};
constexpr Stroke BackspaceStrokes[] = {{1, 2, 18, 2}, {1, 2, 4, 0}, {1, 2, 4, 4}};
// Indexed by ZKeyGlyph, so the order must match the enum.
constexpr Shape Shapes[] = {{{19, 11}, KeyboardStrokes}, {{24, 12}, EnterStrokes}, {{20, 5}, BackspaceStrokes}};

std::unique_ptr<ZBitmap> Render(const Shape& shape, float scale) {
  // Rounded up so that no edge is cut: 19 x 11 at 1.5 gives 29 x 17.
  auto image = std::make_unique<ZBitmap>(std::ceil(shape.size.x * scale), std::ceil(shape.size.y * scale));
  for (int y = 0; y < image->GetHeight(); y++) {
    for (int x = 0; x < image->GetWidth(); x++) {
      float distance = INFINITY;
      for (const Stroke& stroke : shape.strokes)
        distance = std::min(distance, stroke.GetDistance((x + 0.5f) / scale - 0.5f, (y + 0.5f) / scale - 0.5f));
      ZColor& pixel = image->GetRow(y)[x] = ZColor(255, 255, 255);
      // A ramp one target pixel wide: at scale 1, distance 0 gives 255, 0.5 gives 127 and 1 gives
      // 0.
      pixel.alpha = static_cast<uint8_t>(255 * std::clamp((0.5f - distance) * scale + 0.5f, 0.f, 1.f));
    }
  }
  return image;
}

}  // namespace

ZSharedContent MakeGlyphContent(ZControl& owner, ZKeyGlyph glyph, std::optional<ZString> text) {
  const ZBitmap& image = owner.AdoptObject(Render(Shapes[static_cast<int>(glyph)], owner.ScaleY(100) / 100.f));
  return ZContentData{.text = std::move(text),
                      .textFlags = ZTextFlags::Middle | ZTextFlags::SingleLine,
                      .image = ZContentData::TintedImage{&image}};
}
