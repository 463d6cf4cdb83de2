#pragma once

#include <span>

#include "gfx/bitmap.h"
#include "gfx/drawing_enums.h"
#include "gfx/line_breaker.h"
#include "gfx/style_enums.h"

class ZAlphaMask;
class ZControl;
class ZFont;

/// What a drawer asks of the style for the control that it paints.
struct ZDrawerStyle {
  virtual ~ZDrawerStyle() = default;
  virtual const ZBitmap* GetIcon(ZStdIcon icon) = 0;
  /// The icon in the colour that suits the element's ground.
  virtual const ZBitmap* GetIconFor(ZStdIcon icon, const ZControl* element, uint8_t state) { return GetIcon(icon); }
  virtual const ZBitmap* GetBitmap(ZStdBitmap bitmap) = 0;
  /// Never null.
  virtual ZFont* GetFont(int font, const ZControl* element, uint8_t state) = 0;
  virtual ZColor GetColor(ZStdColor color, const ZControl* element, uint8_t state) = 0;
  virtual unsigned GetMetric(int metric) = 0;
  virtual int ScaleX(int size) = 0;
  virtual int ScaleY(int size) = 0;
};

/// Where AlignedBitBlt puts a picture. The values add up; without one for a direction it is centered there.
struct ZImageFlags {
  enum : uint8_t { Left = 1, Right = 2, StretchWidth = 4, Top = 8, Bottom = 16, StretchHeight = 32 };
};

/// Paints into a bitmap. Controls, styles, graphs and texts all draw with it.
///
///     ZDrawer drawer(bitmap);
///     drawer.FillRectangle({0, 0, 99, 49}, ZColor(255, 255, 255), ZColorOp::Copy);
///     drawer.MoveTo({0, 0});
///     drawer.LineTo({99, 49}, ZColor(0, 0, 0), ZColorOp::Alphablend);
///
/// Rectangles are inclusive; a point is the centre of its pixel. Nothing is written outside the bitmap's clip
/// rectangle, and what is written inside doesn't depend on it. Inverted rectangles, negative radii, empty pictures and
/// the operation None draw nothing. Nothing throws but "Out of memory.". A drawer is cheap to make and to copy; its
/// bitmap and its style must outlive it.
class ZDrawer {
 public:
  /// Without a style: there are no icons and fonts, colours and metrics are 0, sizes are not scaled.
  explicit ZDrawer(ZBitmap& target) : target(&target), size(target.GetSize()) {}
  /// For a control, or null, that has a font of its own and a drawing state; bit 0 of that is "enabled".
  ZDrawer(ZBitmap& target, ZDrawerStyle& style, const ZControl* element, int elementFont, uint8_t state)
      : target(&target),
        size(target.GetSize()),
        style(&style),
        element(element),
        elementFont(elementFont),
        state(state) {}

  /// The same drawer with (0, 0) moved to `origin`. A size of 0 reaches to the edge of this one.
  ZDrawer At(ZPoint origin, ZPoint size = {}) const;

  int GetWidth() const { return size.x; }
  int GetHeight() const { return size.y; }
  ZRect GetClipRect() const { return target->GetClipRect().Moved(-origin.x, -origin.y); }
  /// Replaces the clip rectangle, also for all other drawers of the bitmap. Who wants a part of it intersects with what
  /// was there, and puts that back.
  void SetClipRect(const ZRect& rect) { target->SetClipRect(Move(rect)); }

  const ZBitmap* GetStyleIcon(ZStdIcon icon) const { return style ? style->GetIconFor(icon, element, state) : nullptr; }
  const ZBitmap* GetStyleBitmap(ZStdBitmap bitmap) const { return style ? style->GetBitmap(bitmap) : nullptr; }
  /// -1 is the element's own font.
  ZFont* GetStyleFont(int font) const {
    return style ? style->GetFont(font == -1 ? elementFont : font, element, state) : nullptr;
  }
  ZColor GetStyleColor(ZStdColor color) const { return style ? style->GetColor(color, element, state) : ZColor(); }
  unsigned GetStyleMetric(int metric) const { return style ? style->GetMetric(metric) : 0; }
  /// The style's alpha for enabled or disabled elements.
  unsigned GetStateAlpha() const {
    return GetStyleMetric(static_cast<int>(state & 1 ? ZStyleMetric::AlphaEnabled : ZStyleMetric::AlphaDisabled));
  }
  int ScaleX(int size) const { return style ? style->ScaleX(size) : size; }
  int ScaleY(int size) const { return style ? style->ScaleY(size) : size; }
  /// The drawing state.
  uint8_t GetEnabled() const { return state; }
  void SetEnabled(uint8_t newState) { state = newState; }
  /// 0, as at first, draws no shadow.
  void SetTextShadowAlpha(uint8_t alpha) { textShadowAlpha = alpha; }

  // Pictures. The drawing alpha holds back every pixel's own.

  /// Unscaled, from `from` on. Copy takes the pixels as they are, whatever the drawing alpha.
  void BitBlt(const ZRect& to, const ZBitmap& image, ZPoint from, uint8_t alpha, ZColorOp op);
  /// Repeats a part of `image`, beginning in the corner of `to`.
  void PatBlt(const ZRect& to, const ZBitmap& image, const ZRect& part, uint8_t alpha, ZColorOp op);
  void StretchBlt(const ZRect& to, const ZBitmap& image, const ZRect& part, uint8_t alpha, ZColorOp op);
  /// Stretches across and repeats the rows downwards.
  void StretchBltH(const ZRect& to, const ZBitmap& image, const ZRect& part, uint8_t alpha, ZColorOp op);
  /// Stretches downwards and repeats the columns across.
  void StretchBltV(const ZRect& to, const ZBitmap& image, const ZRect& part, uint8_t alpha, ZColorOp op);
  /// Shrinks what is too large, keeping its proportions, and aligns it by ZImageFlags. A part one pixel wide or high,
  /// and such a place, draws nothing.
  void AlignedBitBlt(const ZRect& to, const ZBitmap& image, const ZRect& part, uint8_t flags, uint8_t alpha,
                     ZColorOp op);
  /// Colours what the mask covers; `from` is the pixel of the mask that falls on the corner of `to`.
  void AlphaMask(const ZRect& to, const ZAlphaMask& mask, ZPoint from, ZColor color, ZColorOp op);

  /// Lays out the text by ZTextFlags. The rectangle doesn't clip: a line that begins inside is drawn whole.
  void AlignedTextOut(ZFont& font, const ZRect& rect, const ZString& text, uint8_t flags, ZColor color, ZColorOp op);

  /// One character with its pen at `x`, to a quarter of a pixel, in a line of text that begins at `top`.
  void DrawCharacter(ZFont& font, char32_t character, double x, int top, ZColor color, ZColorOp op);

  // Lines, soft at their sides. Each draws from the pen, both ends included, and moves the pen.

  void MoveTo(ZPoint point) { pen = point + origin; }
  void LineTo(ZPoint point, ZColor color, ZColorOp op);
  /// The pen of these two is another one. Points that are not finite draw nothing.
  void MoveToF(ZVector2DT<double> point) { penF = MoveF(point); }
  void LineToF(ZVector2DT<double> point, ZColor color, ZColorOp op);
  /// The pen of LineTo ends at the last point.
  void PolyLine(std::span<const ZPoint> points, ZColor color, ZColorOp op);
  /// Alternates between two colours from pixel to pixel.
  void DottedLine(ZPoint from, ZPoint to, ZColor even, ZColor odd);

  // Curves of functions, with anti-aliased edges. Their points are finite, and no point lies left of the one before.

  /// A line of `width` pixels through all points. Every pixel is blended once, so a translucent curve has no knots.
  void StrokeCurve(std::span<const ZVector2DT<double>> points, double width, ZColor color, ZColorOp op);
  /// The area between the curve and the row `base`. The points stand in adjacent pixel columns.
  void FillCurve(std::span<const ZVector2DT<double>> points, double base, ZColor color, ZColorOp op);

  // Shapes.

  /// The outline. The corners may come in any order.
  void Rectangle(const ZRect& rect, ZColor color, ZColorOp op);
  void FillRectangle(const ZRect& rect, ZColor color, ZColorOp op);
  /// From left to right when `direction` is 1, else from top to bottom.
  void FillRectangleGradient(const ZRect& rect, ZColor first, ZColor last, int direction, ZColorOp op);
  /// The radius is held to half the smaller side.
  void RoundRectangle(const ZRect& rect, int radius, ZColor color, ZColorOp op);
  void FillRoundRectangle(const ZRect& rect, int radius, ZColor color, ZColorOp op);
  /// 2 x radius + 1 pixels wide.
  void Circle(ZPoint center, int radius, ZColor color, ZColorOp op);
  void FillCircle(ZPoint center, int radius, ZColor color, ZColorOp op);
  /// A part of a ring with round ends and soft edges. Angles are in radians, clockwise from straight down, `to` no less
  /// than `from` and within one turn.
  void Arc(ZVector2DT<double> center, double radius, double width, double from, double to, ZColor color, ZColorOp op);
  /// The last point joins the first. The outline belongs to the shape; it is not softened.
  void FillPolygon(std::span<const ZPoint> points, ZColor color, ZColorOp op);

  /// Opaque black outside the clip rectangle.
  ZColor GetPixel(ZPoint point) const;
  /// As it is, without blending.
  void SetPixel(ZPoint point, ZColor color);

 private:
  ZRect Move(const ZRect& rect) const { return rect.Moved(origin.x, origin.y); }
  ZVector2DT<double> MoveF(ZVector2DT<double> point) const { return {point.x + origin.x, point.y + origin.y}; }
  void DrawText(ZFont& font, const ZRect& rect, const ZString& text, uint8_t flags, ZColor color, ZColorOp op);

  ZBitmap* target;
  ZPoint origin, size;
  ZDrawerStyle* style = nullptr;
  const ZControl* element = nullptr;
  int elementFont = 0;
  uint8_t state = 1;
  uint8_t textShadowAlpha = 0;
  ZPoint pen;  // both pens in the target's coordinates
  ZVector2DT<double> penF;
};
