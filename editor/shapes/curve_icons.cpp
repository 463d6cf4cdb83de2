/*
 * Draws curve thumbnails from functions that map 0 to 1 onto 0 to 1, sampled anew at each paint
 * for the current scale. The public functions pick a formula, a real envelope segment or a stored
 * step shape, wrap it in a content object and return that as shared content. The icon with bars is
 * drawn from rectangles instead. Nothing is cached between paints, so whatever a curve refers to
 * must live as long as its icon.
 */
#include "editor/shapes/curve_icons.h"

#include <cmath>
#include <numbers>

#include "core/base/exception.h"
#include "dsp/envelopes/envelope_computer.h"
#include "dsp/generator/signal_shapes.h"
#include "gui/graphs/graph.h"
#include "gui/graphs/graph_drawing.h"

namespace {

/// A function over the unit square.
class CurveIcon final : public ZCustomContent {
 public:
  CurveIcon(int size, std::function<double(double)> curve) : size(size), curve(std::move(curve)) {}

  bool filled = false;
  std::optional<ZGraphPoint> handle;  // a dot where the curvature is dragged
  std::optional<ZContentData> caption;

  ZPoint ComputeSize(ZDrawer& drawer) const override {
    const ZPoint text = caption ? caption->ComputeSize(drawer) : ZPoint();
    // The caption widens the icon if needed and adds its height: a 48 x 48 curve over a text of 70
    // x 12 needs 70 x 60.
    return {std::max(drawer.ScaleX(size), text.x), drawer.ScaleY(size) + text.y};
  }

  void Draw(ZDrawer& drawer, const ZRect& rect) const override {
    const int width = drawer.ScaleX(size), height = drawer.ScaleY(size);
    const int left = rect.left + (rect.Width() - width) / 2;
    // Centres curve and caption as one block, whereas the line above centres the curve alone.
    const int top = rect.top + (rect.Height() - ComputeSize(drawer).y) / 2;
    // The margin leaves room for the stroke and for the handle, whose radius is 2, when they lie
    // on the edge.
    const ZRect area = ZRect::FromSize({left, top}, {width, height}).Grown(-drawer.ScaleX(3));
    const ZGraphMapping mapping({}, {}, area);
    std::vector<ZGraphPoint> points;
    // One point for each pixel column, both edges included. The clamp guards against rounding:
    // just above 1, the Mode3 formula would raise a negative number to a fractional power and give
    // NaN.
    for (int x = area.left; x <= area.right; x++)
      points.push_back({double(x), mapping.ToPixelY(curve(std::clamp(mapping.ToValueX(x), 0.0, 1.0)))});

    const ZColor color = drawer.GetStyleColor(ZStdColor::Shape);
    if (filled) drawer.FillCurve(points, area.bottom, Faded(color, 60), ZColorOp::Alphablend);
    drawer.StrokeCurve(points, GetCurveWidth(drawer), color, ZColorOp::Alphablend);
    if (handle) drawer.FillCircle(mapping.ToNearestPixel(*handle), drawer.ScaleX(2), color, ZColorOp::Alphablend);
    if (caption) caption->Draw(drawer, {rect.left, top + height, rect.right, rect.bottom});
  }

 private:
  const int size;  // at 100 %
  const std::function<double(double)> curve;
};

class HarmonicsIcon final : public ZCustomContent {
 public:
  ZPoint ComputeSize(ZDrawer& drawer) const override { return {drawer.ScaleX(20), drawer.ScaleY(20)}; }

  void Draw(ZDrawer& drawer, const ZRect& rect) const override {
    // Centres the tallest bar: in a height of 20 at 100 %, the bottom row is (20 + 14) / 2 - 1 =
    // 16 and that bar fills rows 3 to 16.
    const int width = drawer.ScaleX(2), bottom = rect.top + (rect.Height() + drawer.ScaleY(14)) / 2 - 1;
    // Four bars and three gaps of equal width make seven units.
    int left = rect.left + (rect.Width() - 7 * width) / 2;
    for (const int height : {14, 8, 10, 4}) {
      drawer.FillRectangle({left, bottom - drawer.ScaleY(height) + 1, left + width - 1, bottom},
                           drawer.GetStyleColor(ZStdColor::Shape), ZColorOp::Alphablend);
      left += 2 * width;
    }
  }
};

/// An envelope's own segment from (0, 0) to (1, 1).
std::function<double(double)> Segment(ZEnvelopePointType type, double curvature, double curvatureX = 0) {
  ZEnvelope envelope;
  envelope.Points = {{.CurvatureX = curvatureX, .Curvature = curvature, .Type = type}, {.X = 1, .Y = 1}};
  // std::function needs a copyable closure; the shared pointer provides that, and copies of the
  // function use the same computer.
  return [computer = std::make_shared<ZEnvelopeComputer>(envelope)](double x) { return computer->GetValueAt(x); };
}

std::function<double(double)> GetCurve(ZEnvelopePointType type) {
  using enum ZEnvelopePointType;
  switch (type) {
    case Mode1:
      return [](double x) { return x * x; };
    case Mode2:
      return [](double x) { return std::pow(x, 4); };
    case Mode3:
      // The power is about 14.9, so the curve stays near 0 for most of the way, reaches about
      // 0.016 at 0.9 and then climbs to exactly 1.
      return [power = std::exp(2.7)](double x) { return 1 - std::pow(1 - std::pow(x, power), 1 / power); };
    case Free1:
      return Segment(type, -0.6, 1);
    case Double1:
      return Segment(type, 0.9);
    case Smooth1:
    case Smooth2:
      return [](double x) { return x * x * (3 - 2 * x); };
    case Stairs:
      // Steps of 0, 0.33 and 0.66, each a quarter wide, then back to 0 from 0.75 on.
      return [](double x) { return x < 0.75 ? std::floor(4 * x) * 0.33 : 0; };
    case Pulses:
      // High up to 0.25 and from 0.5 to 0.75. Excluding x = 0 makes the picture start with a
      // rising edge; at x = 1 the remainder is 0 again, so it ends with one.
      return [](double x) { return x > 0 && std::fmod(2 * x, 1) < 0.5 ? 1.0 : 0.0; };
    case Saw:
      return [](double x) { return std::fmod(3 * x, 1); };
    case Triangles:
      // Peaks at 0.2, 0.6 and 1, with zeros at 0, 0.4 and 0.8.
      return [](double x) { return 1 - std::abs(std::fmod(5 * x, 2) - 1); };
    case Sines:
      break;
  }
  // Stands after the switch so that a type without a case also gets a curve.
  return Segment(Sines, 0.2);
}

}  // namespace

ZSharedContent GetCurveTypeIcon(ZEnvelopePointType type) {
  using enum ZEnvelopePointType;
  const auto curve = GetCurve(type);
  auto icon = std::make_shared<CurveIcon>(48, curve);
  if (const auto& info = ZEnvelope::GetTypeInfo(type); info.usesCurvature && info.handleOnCurve)
    icon->handle = {0.5, curve(0.5)};
  // Comes after the general rule to replace its result. This handle lies off the curve, which ends
  // at (1, 1).
  if (type == Free1) icon->handle = {1, 0.2};
  icon->caption = ZContentData{.text = Translate(EnumText(type)),
                               .textFlags = ZTextFlags::Middle | ZTextFlags::SingleLine,
                               .border = ZPoint(),
                               .alignment = ZAlignment::CenterCenter};
  return ZContentData{.custom = std::move(icon)};
}

ZSharedContent GetStepShapeIcon(int type) {
  // Takes the sample at or below x without interpolation: with 33 samples, 0.5 gives index 16 and
  // 1 gives the last, 32. The shape is held by reference and must not be empty, or size() - 1
  // would wrap around.
  auto icon = std::make_shared<CurveIcon>(
      32, [&shape = GetStepShape(type)](double x) { return shape[static_cast<size_t>(x * (shape.size() - 1))]; });
  icon->filled = true;
  return ZContentData{.custom = std::move(icon), .border = ZPoint()};
}

ZSharedContent GetWaveIcon() {
  const auto sine = [](double x) { return 0.5 + 0.5 * std::sin(2 * std::numbers::pi * x); };
  return ZContentData{.custom = std::make_shared<CurveIcon>(20, sine)};
}

ZSharedContent GetHarmonicsIcon() {
  return ZContentData{.custom = std::make_shared<HarmonicsIcon>()};
}
