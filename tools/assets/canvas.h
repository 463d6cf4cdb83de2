// Anti-aliased drawing of the built-in pictures.
#pragma once

#include <functional>
#include <vector>

#include "gfx/bitmap.h"

class ZFont;

using Point = ZVector2DT<double>;
/// The signed distance of a point from a shape's edge: negative inside.
using Shape = std::function<double(Point)>;

Shape Disc(Point center, double radius);
Shape RoundBox(Point topLeft, Point bottomRight, double radius);
/// A line through the points, with round ends and joints.
Shape Stroke(const std::vector<Point>& points, double width);
Shape Polygon(std::vector<Point> corners);
/// Larger by `distance` on all sides; smaller when it is negative.
Shape Grown(const Shape& shape, double distance);

constexpr ZColor Rgb(uint32_t value) {
  return {static_cast<uint8_t>(value >> 16), static_cast<uint8_t>(value >> 8), static_cast<uint8_t>(value)};
}

/// A transparent picture. Coordinates are pixels at 100 %, (0, 0) being its top left corner; it is stored `density`
/// times as large.
class Canvas {
 public:
  Canvas(ZPoint size, int density) : Density(density), Bitmap(size.x * density, size.y * density) {}

  Canvas& Fill(const Shape& shape, ZColor color);
  /// The shape with an outline one pixel wide inside its edge.
  Canvas& FillOutlined(const Shape& shape, ZColor fill, ZColor outline);
  /// A character of an icon font, whose em square is `size` large and begins at `topLeft`.
  Canvas& DrawIcon(ZFont& font, char16_t code, Point topLeft, double size, ZColor color);
  /// What the text covers is centred on `center`.
  Canvas& DrawText(ZFont& font, const ZString& text, Point center, double height, ZColor color);

  int Density;
  ZBitmap Bitmap;

 private:
  void Blend(int x, int y, ZColor color, double coverage);
  void DrawMask(const ZAlphaMask& mask, ZPoint at, ZColor color);
};
