/*
 * Translates between the points of an envelope and the pixels of an editor. Hit tests turn points,
 * handles and the curve into pixels and answer an index. The edits take a pixel or a column,
 * change a target envelope and call ClampPoints, after which indexes taken earlier may be wrong.
 * Hit tests use the point count from construction, and those on a curve also the computer, so take
 * a new object for them after an edit.
 */
#include "editor/shapes/envelope_geometry.h"

#include <algorithm>
#include <cmath>

#include "core/base/rounding.h"
#include "gui/graphs/graph_editor.h"

namespace {

// Pixels at 100 %.
constexpr int PointTolerance = 5, HandleTolerance = 4, CurveTolerance = 2;
constexpr int ShortestSmoothingBar = 8;  // on each side of its point
constexpr int StrokeLead = 3;            // the pencil and the eraser reach this far ahead

}  // namespace

bool IsProtected(const ZEnvelope::ControlPoint& point) {
  return point.Has(ZEnvelope::XFixed) || point.Has(ZEnvelope::YFixed) || point.Has(ZEnvelope::Locked);
}

std::optional<int> ClampAndFollow(ZEnvelope& envelope, int index) {
  constexpr uint8_t Mark = 128;  // a bit that means nothing to envelopes
  // The search below stops at the first marked point, so no other may carry the mark.
  for (auto& point : envelope.Points) point.Flags &= ~Mark;
  envelope.Points[index].Flags |= Mark;
  envelope.ClampPoints();
  const auto marked = std::ranges::find_if(envelope.Points, [](const auto& point) { return point.Flags & Mark; });
  if (marked == envelope.Points.end()) return {};
  marked->Flags &= ~Mark;
  return static_cast<int>(marked - envelope.Points.begin());
}

EnvelopeGeometry::EnvelopeGeometry(const ZEnvelope& envelope, ZEnvelopeComputer& computer, const ZGraphEditor& editor)
    : mapping({envelope.MinX, envelope.MaxX, envelope.MinY, envelope.MaxY}, editor.GetView(), editor.GetGraphArea()),
      envelope(envelope),
      computer(computer),
      editor(editor),
      pointCount(static_cast<int>(envelope.Points.size())) {}

std::optional<ZPoint> EnvelopeGeometry::GetCurvatureHandle(int segment) const {
  const ControlPoint &from = envelope.Points[segment], &to = envelope.Points[segment + 1];
  const ZEnvelope::TypeInfo& type = ZEnvelope::GetTypeInfo(from.Type);
  if (!type.usesCurvature && !type.usesCurvatureX) return {};
  if (!type.handleOnCurve)
    return mapping.ToNearestPixel(
        {std::lerp(from.X, to.X, (1 + from.CurvatureX) / 2), std::lerp(from.Y, to.Y, (1 + from.Curvature) / 2)});
  // A nearly vertical segment has no useful value at its middle, so the handle stands at half its
  // height.
  if (std::abs(to.X - from.X) < 1e-5) return mapping.ToNearestPixel({from.X, (from.Y + to.Y) / 2});
  const double middle = (from.X + to.X) / 2;
  return mapping.ToNearestPixel({middle, computer.GetValueAt(middle)});
}

// The amounts are fractions of the way from the point to its limits: with the point at 2, a left
// limit of 1 and an amount of 0.5, the bar starts at 1.5. The shortest length keeps a bar of
// amount 0 wide enough to grab.
EnvelopeGeometry::Columns EnvelopeGeometry::GetSmoothingBar(int index) const {
  const ControlPoint& point = envelope.Points[index];
  const ZEnvelope::Range limits = envelope.GetSmoothingRange(index);
  const auto columnAt = [&](double limit, double amount) {
    return RoundHalfUp(mapping.ToPixelX(std::lerp(point.X, limit, amount)));
  };
  const int center = GetPixel(point).x, least = editor.ScaleX(ShortestSmoothingBar);
  const double rightAmount = point.Has(ZEnvelope::LockSides) ? point.SmoothX1 : point.SmoothX2;
  return {std::min(columnAt(limits.left, point.SmoothX1), center - least),
          std::max(columnAt(limits.right, rightAmount), center + least)};
}

// The grid works on positions relative to the range, so snapping comes before scaling: a position
// snapped to 0.25 in a range of 0 to 4 gives 1. Nothing is clamped here.
ZGraphPoint EnvelopeGeometry::GetSnappedValue(ZPoint pixel) const {
  const ZGraphPoint position = editor.GetViewMapping().ToValue(pixel);
  return {std::lerp(envelope.MinX, envelope.MaxX, envelope.SnapToGridX ? editor.SnapX(position.x) : position.x),
          std::lerp(envelope.MinY, envelope.MaxY, envelope.SnapToGridY ? editor.SnapY(position.y) : position.y)};
}

template <class Matches>
std::optional<int> EnvelopeGeometry::FindPoint(int count, Matches&& matches) const {
  // A count of -1, which an empty envelope gives for its segments, ends the loop at once.
  for (int i = 0; i < count; ++i)
    if (matches(i)) return i;
  return {};
}

bool EnvelopeGeometry::IsNear(ZPoint a, ZPoint b, int tolerance) const {
  return std::abs(a.x - b.x) <= editor.ScaleX(tolerance) && std::abs(a.y - b.y) <= editor.ScaleY(tolerance);
}

bool EnvelopeGeometry::IsInView(ZPoint pixel) const {
  return editor.GetGraphArea().Contains(pixel.x, pixel.y);
}

std::optional<int> EnvelopeGeometry::HitTestPoint(ZPoint pixel) const {
  return FindPoint(pointCount, [&](int i) {
    const ZPoint point = GetPixel(envelope.Points[i]);
    return IsInView(point) && IsNear(point, pixel, PointTolerance);
  });
}

std::optional<int> EnvelopeGeometry::HitTestCurvatureHandle(ZPoint pixel) const {
  return FindPoint(pointCount - 1, [&](int i) {
    const auto handle = GetCurvatureHandle(i);
    return handle && IsInView(*handle) && IsNear(*handle, pixel, HandleTolerance);
  });
}

std::optional<int> EnvelopeGeometry::HitTestSmoothingHandle(ZPoint pixel) const {
  if (pointCount < 2) return {};
  return FindPoint(pointCount, [&](int i) {
    const Columns bar = GetSmoothingBar(i);
    return pixel.x >= bar.first && pixel.x <= bar.last &&
           std::abs(GetPixel(envelope.Points[i]).y - pixel.y) <= editor.ScaleY(PointTolerance);
  });
}

std::optional<int> EnvelopeGeometry::HitTestSegment(ZPoint pixel) const {
  const double x = mapping.ToValueX(pixel.x);
  // The column is the pointer's own, so this measures the vertical distance to the curve.
  if (!IsNear({pixel.x, RoundHalfUp(mapping.ToPixelY(computer.GetValueAt(x)))}, pixel, CurveTolerance)) return {};
  // The end is excluded, so a segment without width is not found, and a place where two meet
  // belongs to the right one.
  return FindPoint(pointCount - 1, [&](int i) { return envelope.Points[i].X <= x && x < envelope.Points[i + 1].X; });
}

std::optional<int> EnvelopeGeometry::AddPoint(ZEnvelope& target, ZPoint pixel) const {
  const ZGraphPoint value = GetSnappedValue(pixel);
  auto& points = target.Points;
  // A new point goes behind those with the same X: among 0, 1, 1, 2 a value of 1 gets index 3.
  const auto next = std::ranges::find_if(points, [&](const ControlPoint& point) { return point.X > value.x; });
  // Taken before the insertion, which invalidates `next`.
  const auto index = static_cast<int>(next - points.begin());

  ControlPoint point{.X = value.x, .Y = value.y};
  if (!points.empty()) {
    // The left neighbour is the model, or the first point when the new one goes in front of it.
    const ControlPoint& model = points[std::max(index - 1, 0)];
    point.Type = model.Type;
    point.SmoothingType = model.SmoothingType;
    point.Flags = model.Flags & (ZEnvelope::LockSides | ZEnvelope::Proportional);
  }
  points.insert(next, point);
  return ClampAndFollow(target, index);
}

bool EnvelopeGeometry::LiesIn(const ControlPoint& point, Columns columns) const {
  const int column = GetPixel(point).x;
  return column >= columns.first && column <= columns.last;
}

// The previous column is left out, which spares the point just drawn there. With a lead of 3,
// going from 10 to 20 sweeps 11 to 23, and going back sweeps 7 to 19.
EnvelopeGeometry::Columns EnvelopeGeometry::GetSweptColumns(int column, int previous) const {
  const int lead = editor.ScaleX(StrokeLead);
  return {previous < column ? previous + 1 : column - lead, previous > column ? previous - 1 : column + lead};
}

void EnvelopeGeometry::EraseColumns(ZEnvelope& target, int column, int previous) const {
  Columns swept = GetSweptColumns(column, previous);
  // Without horizontal movement the lead reaches to the right alone: 10 to 13, not 7 to 13.
  if (column == previous) swept.first = column;
  std::erase_if(target.Points, [&](const ControlPoint& point) { return LiesIn(point, swept) && !IsProtected(point); });
  target.ClampPoints();
}

void EnvelopeGeometry::DrawColumns(ZEnvelope& target, ZPoint pixel, int previous, int maximumPointCount) const {
  // Beyond the ends of the envelope the pencil draws at the end.
  const int leftmost = RoundHalfUp(mapping.ToPixelX(target.MinX)),
            rightmost = RoundHalfUp(mapping.ToPixelX(target.MaxX));
  const auto inRange = [=](int column) { return std::max(std::min(column, rightmost), leftmost); };
  const Columns reached = GetSweptColumns(pixel.x, previous);
  Columns swept{inRange(reached.first), inRange(reached.last)}, pointer = swept;

  auto& points = target.Points;
  if (target.SnapToGridX) {
    // Every point belongs to a line of the grid. It keeps what was drawn while that was the nearest to the pointer.
    const auto snapped = [&](int x) { return RoundHalfUp(mapping.ToPixelX(GetSnappedValue({inRange(x), 0}).x)); };
    const int from = snapped(previous), to = snapped(pixel.x);
    pointer = {to - 1, to + 1};
    // Leaves out the line where the pointer came from, with a pixel on both sides for rounding:
    // from 100 to 140 this is 102 to 141.
    swept = {from < to ? from + 2 : to - 1, from > to ? from - 2 : to + 1};
  } else {
    std::erase_if(points, [&](const ControlPoint& point) { return LiesIn(point, swept) && !IsProtected(point); });
  }
  // Set when a point near the pointer has taken the new value, so that none needs to be added.
  bool moved = false;
  for (ControlPoint& point : points) {
    if (!LiesIn(point, swept) || point.Has(ZEnvelope::YFixed)) continue;
    point.Y = GetSnappedValue(pixel).y;
    moved = moved || LiesIn(point, pointer);
  }
  target.ClampPoints();
  const auto coincide = [](const ControlPoint& a, const ControlPoint& b) { return a.X == b.X && a.Y == b.Y; };
  // Clamping can put neighbours on the same spot; one of them is enough.
  points.erase(std::unique(points.begin(), points.end(), coincide), points.end());

  if (moved || std::ssize(points) >= maximumPointCount) return;
  const std::optional<int> added = AddPoint(target, pixel);
  if (added && previous != pixel.x) RemoveCollinearPoint(target, *added, previous < pixel.x ? -1 : 1, pixel);
}

// A straight stroke leaves two points, not one for every move of the mouse. `side` points back along the stroke.
void EnvelopeGeometry::RemoveCollinearPoint(ZEnvelope& target, int added, int side, ZPoint pixel) const {
  auto& points = target.Points;
  const int middle = added + side, far = middle + side;
  // `middle` lies between `added` and `far`, so checking `far` covers both.
  if (far < 0 || far >= std::ssize(points) || IsProtected(points[middle])) return;
  const ZGraphPoint from = mapping.ToPixel({points[far].X, points[far].Y});
  const ZGraphPoint between = mapping.ToPixel({points[middle].X, points[middle].Y});
  // With `far` at (0, 0) and the pointer at (20, 10), the line passes (10, 5). A middle point at
  // (10, 5.2) is within half a pixel and goes.
  const double onLine = std::lerp(from.y, pixel.y, (between.x - from.x) / (pixel.x - from.x));
  if (std::abs(between.y - onLine) < 0.5) points.erase(points.begin() + middle);
}
