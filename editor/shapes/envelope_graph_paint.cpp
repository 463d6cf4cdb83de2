/*
 * Draws an envelope as a curve and, for an active graph, the handles to edit it with. Paint first
 * reads the envelope, then lets PaintCurve sample one value per pixel column and fill and stroke
 * the result, and finally lets PaintPoints lay the handles on top, followed by the text and
 * selection rectangle of a running drag. The parts convert values to pixels through mappings or
 * geometry made for the same editor, so handles and curve line up. DrawEnvelopePolyline is
 * independent of a graph and draws just the curve across a whole drawer.
 */
#include <algorithm>
#include <cmath>

#include "core/base/rounding.h"
#include "core/text/formatter.h"
#include "core/values/unit_text.h"
#include "editor/shapes/envelope_geometry.h"
#include "editor/shapes/envelope_graph.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"

namespace {

// 200 keeps about 78 % of the alpha and 100 about 39 %, so the fill stays fainter than the line.
constexpr int CurveWeight = 200, FillWeight = 100;  // 256ths of the graph's alpha
constexpr ZColor SelectedColor(0, 255, 0), LockedColor(255, 0, 0);

/// The curve's values at `count` equally spaced x.
std::vector<double> Sample(ZEnvelopeComputer& computer, double x, double step, int count) {
  std::vector<double> values(count);
  // The graph's computer is used again for each paint, so it is set to the first x before
  // rendering.
  computer.SeekBack(x);
  computer.Render(values.data(), x, step, count);
  return values;
}

/// Fills each column from `left` on between its row and `baseRow`, with a gradient that darkens from the column's own
/// top to its bottom. The pixels are blended row by row, which is several times faster than column by column.
void FillColumns(ZDrawer& drawer, int left, std::span<const int> rows, int baseRow, ZColor color) {
  // The brightness falls by 128 over the gradient but not below 0. A value of 200 runs from 200 at
  // shade 0 through 136 at shade 128 to 72 at shade 255; a value of 100 ends at 0.
  const int value = ToHSV(color).value, darkest = std::max(value - 128, 0);
  std::array<ZColor, 256> shades;
  for (int i = 0; i < 256; ++i) shades[i] = WithValue(color, static_cast<uint8_t>(value + (darkest - value) * i / 255));

  struct Column {
    int top;
    unsigned height;
    // Stretches the 256 shades over the column's own height: a height of 51 gives 5 per row, so
    // depth 10 takes shade 50. A column of height 0 still covers one row, and the divisor of at
    // least 1 keeps it from dividing by zero.
    float shadesPerRow;
  };
  std::vector<Column> columns;
  for (const int row : rows) {
    const int height = std::abs(row - baseRow);
    columns.push_back({std::min(row, baseRow), static_cast<unsigned>(height), 255.0f / std::max(height, 1)});
  }

  // Needs at least one row. Rows count downwards, so the smallest number is the highest place on
  // the screen.
  const auto [highest, lowest] = std::ranges::minmax(rows);
  const ZRect bounds{left, std::min(highest, baseRow), left + static_cast<int>(rows.size()) - 1,
                     std::max(lowest, baseRow)};
  const ZRect shown = bounds.Intersect(drawer.GetClipRect());
  if (shown.IsEmpty()) return;
  // One row of pixels, refilled and blended for each y.
  ZBitmap line(shown.Width(), 1);
  for (int y = shown.top; y <= shown.bottom; ++y) {
    ZColor* pixel = line.GetRow(0);
    // Skips the columns left of the visible part: with left at 10 and the visible part starting at
    // 14, the first four are passed over.
    for (const Column& column : std::span(columns).subspan(shown.left - left, shown.Width())) {
      const int depth = y - column.top;
      // As unsigned, a negative depth becomes a huge number, so one comparison rejects the rows
      // above the column as well as those below it.
      const bool inside = static_cast<unsigned>(depth) <= column.height;
      *pixel++ = inside ? shades[static_cast<uint8_t>(depth * column.shadesPerRow)] : ZColor();
    }
    drawer.BitBlt({shown.left, y, shown.right, y}, line, {0, 0}, 255, ZColorOp::Alphablend);
  }
}

}  // namespace

void ZEnvelopeGraph::Paint(ZGraphEditor& editor, ZDrawer& drawer) {
  Read();
  // The curve code takes the first point without asking, so an empty envelope must end here.
  if (envelope.Points.empty()) return;
  const ZColor color = GetColor(drawer);
  PaintCurve(editor, drawer, color);
  if (!Active || envelope.DrawingMode) return;
  PaintPoints(editor, drawer, Faded(color, CurveWeight));

  if (!drag) return;
  editor.SetMessage(GetDragText(editor));
  if (drag->kind != DragKind::Rectangle) return;
  const ZClipScope clip(drawer, editor.GetGraphArea().Grown(1));
  const ZGraphMapping mapping = GetMapping(editor);
  DrawSelectionRectangle(drawer, RectBetween(mapping.ToNearestPixel(drag->start), mapping.ToNearestPixel(drag->end)),
                         ZStdColor::Green);
}

void ZEnvelopeGraph::PaintCurve(const ZGraphEditor& editor, ZDrawer& drawer, ZColor color) {
  const ZRect& area = editor.GetGraphArea();
  const ZClipScope clip(drawer, area);
  const ZGraphMapping mapping = GetMapping(editor);
  // The step is the width of one pixel in x, so values[n] belongs to column area.left + n. The
  // loops below index by this.
  const double firstX = mapping.ToValueX(area.left);
  const std::vector<double> values = Sample(computer, firstX, mapping.ToValueX(area.left + 1) - firstX, area.Width());

  if (Filled) {
    std::vector<int> rows;
    // Only the fill is limited to the envelope's range; the stroked curve uses the samples as they
    // are and is cut by the clip.
    for (const double value : values)
      rows.push_back(RoundHalfUp(mapping.ToPixelY(std::max(std::min(value, envelope.MaxY), envelope.MinY))));
    FillColumns(drawer, area.left, rows, RoundHalfUp(mapping.ToPixelY(BaseValue)), Faded(color, FillWeight));
  }

  // An editable curve runs through its very points, and through the samples between them.
  std::vector<ZGraphPoint> curve;
  // An active curve skips the first point's own column, because the exact point is added instead.
  // With points at pixels 20.3 and 25.4 it runs through 20.3, the columns 21 to 25, and 25.4. An
  // inactive curve consists of samples alone.
  int column = std::max(area.left, RoundHalfUp(mapping.ToPixelX(envelope.Points.front().X)) + (Active ? 1 : 0));
  for (const ControlPoint& point : envelope.Points) {
    const ZGraphPoint exact = mapping.ToPixel({point.X, point.Y});
    const int last = Active ? ToInteger<int>(std::ceil(exact.x)) - 1 : RoundHalfUp(exact.x);
    // The column carries on from point to point, and the limit at area.right keeps the index
    // within the samples.
    for (; column <= std::min(last, area.right); ++column)
      curve.push_back({double(column), mapping.ToPixelY(values[column - area.left])});
    // Points less than a pixel outside the area still count, so the line reaches its edge.
    if (Active && exact.x > area.left - 1 && exact.x < area.right + 1) curve.push_back(exact);
  }
  drawer.StrokeCurve(curve, GetCurveWidth(drawer), Faded(color, CurveWeight), ZColorOp::Alphablend);
}

void ZEnvelopeGraph::PaintPoints(const ZGraphEditor& editor, ZDrawer& drawer, ZColor color) {
  const EnvelopeGeometry geometry = GetGeometry(editor);
  const auto count = static_cast<int>(envelope.Points.size());
  const auto fill = [&](const ZRect& rect) { drawer.FillRectangle(rect, color, ZColorOp::Alphablend); };

  // What stands on the very edge of the area is shown whole, except that only the inner half of a smoothing bar fits on
  // the left, and therefore on the right. Nothing out of view reaches beyond the area.
  const ZRect& area = editor.GetGraphArea();
  ZRect edges = editor.GetOverlayRect();
  // Allows no more overhang on the right than on the left: for an area from 10 to 110 and a left
  // edge of 7, the right edge is at most 113.
  edges.right = std::min(edges.right, area.right + area.left - edges.left);
  const auto getClip = [&](ZPoint at) { return area.Contains(at.x, at.y) ? edges : area; };
  const int half = GetLineWidth(drawer), halfTick = drawer.ScaleY(5);
  for (int i = 0; i < count; ++i) {
    const ControlPoint& point = envelope.Points[i];
    const ZPoint at = geometry.GetPixel(point);
    const ZClipScope clip(drawer, getClip(at));
    if (count > 1) {
      const auto [left, right] = geometry.GetSmoothingBar(i);
      fill({left + half + 1, at.y - half, right - half - 1, at.y + half});
      for (const int end : {left, right}) fill({end - half, at.y - halfTick, end + half, at.y + halfTick});
    }
    // Points that the running drag encloses look selected before their flag is set. Selected wins
    // over locked in the colour below.
    const bool selected = point.Has(ZEnvelope::Selected) || (drag && drag->Encloses(point));
    drawer.FillCircle(at, drawer.ScaleX(2),
                      selected                       ? SelectedColor
                      : point.Has(ZEnvelope::Locked) ? LockedColor
                                                     : color,
                      ZColorOp::Alphablend);
  }

  // The opposite brightness sets the face off from its outline: 200 becomes 55.
  const ZColor face = WithValue(color, 255 - ToHSV(color).value);
  // A curvature handle belongs to the segment from point i to the next, so the last point has
  // none.
  for (int i = 0; i + 1 < count; ++i) {
    const auto handle = geometry.GetCurvatureHandle(i);
    if (!handle) continue;
    const ZClipScope clip(drawer, getClip(*handle));
    drawer.FillCircle(*handle, drawer.ScaleX(3), face, ZColorOp::Alphablend);
    drawer.Circle(*handle, drawer.ScaleX(3), color, ZColorOp::Alphablend);
  }
}

// Requires a running drag, which Paint checks before calling.
ZString ZEnvelopeGraph::GetDragText(const ZGraphEditor& editor) const {
  if (drag->kind == DragKind::Rectangle)
    return Format("{0}, {1}\n{2}, {3}", editor.FormatValueX(drag->start.x), editor.FormatValueY(drag->start.y),
                  editor.FormatValueX(drag->end.x), editor.FormatValueY(drag->end.y));

  const auto textOf = [&](const ControlPoint& point) {
    return PointText ? PointText(point) : editor.FormatPoint({point.X, point.Y});
  };
  // For a segment this is its left point, and the one after it must exist.
  const ControlPoint& point = envelope.Points[drag->index];
  switch (drag->kind) {
    case DragKind::Curvature:
      return FormatEnvelopePointShape(point.Type, point.Curvature, point.CurvatureX);
    case DragKind::Segment:
      return Format("A = {0}\nB = {1}", textOf(point), textOf(envelope.Points[drag->index + 1]));
    case DragKind::SmoothingLeft:
      return FormatPercents(point.SmoothX1);
    case DragKind::SmoothingRight:
      return FormatPercents(point.SmoothX2);
    default:
      return textOf(point);
  }
}

void DrawEnvelopePolyline(const ZEnvelope& envelope, ZDrawer& drawer, ZColor color) {
  const int width = drawer.GetWidth() - 2, height = drawer.GetHeight() - 2;
  // One pixel is left free on either side, and a drawer too small for that gets nothing, which
  // also keeps the width from being zero in the division below.
  if (width < 1 || height < 1) return;
  ZEnvelopeComputer computer(envelope);
  const ZGraphMapping mapping({0, 1, envelope.MinY, envelope.MaxY}, {}, {1, 0, width, height});
  std::vector<ZGraphPoint> curve;
  for (const double value : Sample(computer, envelope.MinX, (envelope.MaxX - envelope.MinX) / width, width))
    curve.push_back({curve.size() + 1.0, mapping.ToPixelY(value)});
  drawer.StrokeCurve(curve, GetCurveWidth(drawer), color, ZColorOp::Alphablend);
}
