/*
 * Draws anti-aliased pictures from distance functions and glyph masks. A shape is a function that
 * tells how far a point lies from an edge, so shapes combine by plain arithmetic, and Fill turns
 * the distance at each pixel's centre into coverage. Icons and text bring their coverage as masks.
 * Both ways end in Blend, which clips to the bitmap and lays the colour over what is there, so
 * later calls cover earlier ones.
 */
#include "tools/assets/canvas.h"

#include <cmath>

#include "core/base/exception.h"
#include "gfx/font.h"

namespace {

double GetDistanceToLine(Point point, Point from, Point to) {
  const Point along = to - from, offset = point - from;
  // The clamp keeps the nearest point on the segment. From (0, 0) to (10, 0), the point (13, 4)
  // has share 1.3, cut to 1, and so distance 5. The ends must differ, as the squared length
  // divides.
  const double share =
      std::clamp((offset.x * along.x + offset.y * along.y) / (along.x * along.x + along.y * along.y), 0.0, 1.0);
  return std::hypot(offset.x - share * along.x, offset.y - share * along.y);
}

}  // namespace

Shape Disc(Point center, double radius) {
  return [=](Point point) { return std::hypot(point.x - center.x, point.y - center.y) - radius; };
}

Shape RoundBox(Point topLeft, Point bottomRight, double radius) {
  return [=](Point point) {
    // Both are measured from the box shrunk by the radius. Outside its corners hypot makes the
    // arc; inside, the larger, negative one counts: the middle of a 10 by 10 box gives -5 with any
    // radius up to 5.
    const double x = std::max(topLeft.x - point.x, point.x - bottomRight.x) + radius;
    const double y = std::max(topLeft.y - point.y, point.y - bottomRight.y) + radius;
    return std::hypot(std::max(x, 0.0), std::max(y, 0.0)) + std::min(std::max(x, y), 0.0) - radius;
  };
}

Shape Stroke(const std::vector<Point>& points, double width) {
  return [=](Point point) {
    double distance = HUGE_VAL;
    for (size_t i = 1; i < points.size(); ++i)
      distance = std::min(distance, GetDistanceToLine(point, points[i - 1], points[i]));
    return distance - width / 2;
  };
}

Shape Polygon(std::vector<Point> corners) {
  // Repeating the first corner closes the outline for both the edge distance and the crossing
  // test, so there must be a corner.
  corners.push_back(corners.front());
  return [corners, edge = Stroke(corners, 0)](Point point) {
    bool inside = false;
    for (size_t i = 1; i < corners.size(); ++i) {
      const Point a = corners[i - 1], b = corners[i];
      // Counts the edges to the right of the point; an odd number means inside. The half-open
      // comparison skips level edges, which would divide by zero, and counts a corner shared by a
      // rising pair once.
      if ((a.y > point.y) != (b.y > point.y) && point.x < a.x + (point.y - a.y) * (b.x - a.x) / (b.y - a.y))
        inside = !inside;
    }
    return inside ? -edge(point) : edge(point);
  };
}

Shape Grown(const Shape& shape, double distance) {
  return [=](Point point) { return shape(point) - distance; };
}

void Canvas::Blend(int x, int y, ZColor color, double coverage) {
  if (coverage <= 0 || !Bitmap.GetBounds().Contains(x, y)) return;
  ZColor& pixel = Bitmap.GetRow(y)[x];
  // Colours are stored unmultiplied, so mix divides by the joint alpha: half coverage of an opaque
  // colour on a transparent pixel keeps the pure colour, with alpha 128.
  const double over = coverage * color.alpha / 255, under = (1 - over) * pixel.alpha / 255;
  const auto mix = [&](int top, int bottom) {
    return static_cast<uint8_t>(std::lround((top * over + bottom * under) / (over + under)));
  };
  pixel = {mix(color.red, pixel.red), mix(color.green, pixel.green), mix(color.blue, pixel.blue),
           static_cast<uint8_t>(std::lround((over + under) * 255))};
}

Canvas& Canvas::Fill(const Shape& shape, ZColor color) {
  // Coverage falls from 1 to 0 across one stored pixel centred on the edge; Blend drops what is
  // negative.
  for (int y = 0; y < Bitmap.GetHeight(); ++y)
    for (int x = 0; x < Bitmap.GetWidth(); ++x)
      Blend(x, y, color, std::min(0.5 - shape({(x + 0.5) / Density, (y + 0.5) / Density}) * Density, 1.0));
  return *this;
}

Canvas& Canvas::FillOutlined(const Shape& shape, ZColor fill, ZColor outline) {
  return Fill(shape, outline).Fill(Grown(shape, -1), fill);
}

void Canvas::DrawMask(const ZAlphaMask& mask, ZPoint at, ZColor color) {
  for (int y = 0; y < mask.GetHeight(); ++y)
    for (int x = 0; x < mask.GetWidth(); ++x) Blend(at.x + x, at.y + y, color, mask.GetRow(y)[x] / 255.0);
}

Canvas& Canvas::DrawIcon(ZFont& font, char16_t code, Point topLeft, double size, ZColor color) {
  font.SetSize(size * Density);
  const ZGlyph& glyph = font.FindGlyph(code);
  if (glyph.mask.IsEmpty()) throw ZException("The icon font lacks a character.");
  const auto place = [&](double coordinate) { return static_cast<int>(std::lround(coordinate * Density)); };
  // The em square stands on the baseline.
  DrawMask(glyph.mask, {place(topLeft.x) + glyph.left, place(topLeft.y + size) - font.GetAscent() + glyph.top}, color);
  return *this;
}

Canvas& Canvas::DrawText(ZFont& font, const ZString& text, Point center, double height, ZColor color) {
  font.SetSize(height * Density);
  const ZGlyph &first = font.FindGlyph(text[0]), &last = font.FindGlyph(text[text.Length() - 1]);
  // The right end of the ink, measured from the pen's start: the last glyph counts with its mask,
  // not its advance. Advances are rounded as in the drawing loop, so that both agree.
  int right = last.left + last.mask.GetWidth();
  for (int i = 0; i < text.Length() - 1; ++i) right += static_cast<int>(std::lround(font.GetAdvance(text[i])));
  ZPoint pen = {static_cast<int>(std::lround(center.x * Density - (first.left + right) / 2.0)),
                static_cast<int>(std::lround(center.y * Density - first.top - first.mask.GetHeight() / 2.0))};
  for (int i = 0; i < text.Length(); ++i) {
    const ZGlyph& glyph = font.FindGlyph(text[i]);
    DrawMask(glyph.mask, pen + ZPoint{glyph.left, glyph.top}, color);
    pen.x += static_cast<int>(std::lround(font.GetAdvance(text[i])));
  }
  return *this;
}
