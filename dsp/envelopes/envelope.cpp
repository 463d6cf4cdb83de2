/*
 * Edits, orders and queries the control points of a curve, while ZEnvelopeComputer works out the
 * values between them. Adding, moving and scaling points neither sorts nor clamps, so after a
 * change that breaks the order or leaves the ranges, SortPoints and then ClampPoints have to run
 * before the curve is evaluated. The order matters because the type and curvature of a point
 * describe the segment up to the next point in the list.
 */
#include "dsp/envelopes/envelope.h"

#include <algorithm>
#include <cmath>

#include "dsp/envelopes/envelope_computer.h"

namespace {

// Below the 1e-8 up to which ZEnvelopeComputer gives a segment no width, so two points this close
// draw a jump.
constexpr double PointDistance = 1e-10;  // between free points that would fall together

constexpr const char* Smooth = "Fast, no curvature, provides smooth connection between neighboring segments.";

// Indexed by the value of ZEnvelopePointType, so the rows must follow the order of that enum.
constexpr ZEnvelope::TypeInfo Types[ZEnvelope::ControlPointTypeCount] = {
    {"Fastest, minimal curvature freedom.", false, true, true},
    {"Fast, average curvature freedom.", false, true, true},
    {"Very slow, very high curvature freedom.", false, true, true},
    {"Normal speed, curvature adjustable in both axes.", true, true, false},
    {"Double curved shape.", false, true, true},
    {Smooth, false, false, true},
    {Smooth, false, false, true},
    {"Stairs-like image, curvature controls number of stairs.", false, true, false},
    {"Pulses, curvature controls number of pulses.", false, true, false},
    {"Saw, curvature controls number of saw teeth.", false, true, false},
    {"Triangles, curvature controls number of triangles.", false, true, false},
    {"Sines, curvature controls number of waves.", false, true, false},
};

bool IsFixed(const ZEnvelope::ControlPoint& point) {
  return point.Has(ZEnvelope::XFixed) && point.Has(ZEnvelope::YFixed);
}

}  // namespace

const ZEnvelope::TypeInfo& ZEnvelope::GetTypeInfo(ControlPointType type) {
  // A value outside the enum gets the first row instead of reading past the table.
  int index = static_cast<int>(type);
  return Types[index >= 0 && index < ControlPointTypeCount ? index : 0];
}

bool ZEnvelope::IsLinearSegment(const ControlPoint& point) {
  const TypeInfo& type = GetTypeInfo(point.Type);
  // Free1 needs both curvatures at 0, which puts its control point in the middle of the chord.
  if (type.usesCurvatureX && std::abs(point.CurvatureX) >= 1e-20) return false;
  return !type.usesCurvature || std::abs(point.Curvature) < 1e-20;
}

void ZEnvelope::ClampPoints() {
  bool ordered = true;
  double previous = MinX;
  for (ControlPoint& point : Points) {
    point.X = std::min(std::max(point.X, MinX), MaxX);
    point.Y = std::min(std::max(point.Y, MinY), MaxY);
    if (point.X < previous) ordered = false;
    previous = point.X;
  }

  // Compacts in place: Points[kept - 1] is the last accepted point at its final x, while Points[i
  // + 1] has so far only been clamped.
  size_t kept = 0;
  for (size_t i = 0; i < Points.size(); i++) {
    ControlPoint point = Points[i];
    bool fits = true;
    if (!point.Has(XFixed) && !point.Has(Locked)) {
      if (kept > 0 && Points[kept - 1].X >= point.X) {
        point.X = Points[kept - 1].X + PointDistance;
        // Behind a point at MaxX there is no room left, so the free point is dropped.
        fits = point.X <= MaxX;
      }
      if (fits && i + 1 < Points.size() && point.X >= Points[i + 1].X) {
        // A free point dragged to 0.7, past a neighbour at 0.5, comes back to 0.5 - 1e-10.
        point.X = Points[i + 1].X - PointDistance;
        fits = point.X >= MinX;
      }
    }
    if (fits) Points[kept++] = point;
  }
  Points.resize(kept);
  if (!ordered) SortPoints();
}

// Stable, because points at the same x form a jump and their order in the list is its direction.
void ZEnvelope::SortPoints() {
  std::stable_sort(Points.begin(), Points.end(), [](const ControlPoint& a, const ControlPoint& b) {
    if (a.X != b.X) return a.X < b.X;
    return IsFixed(a) && !IsFixed(b);
  });
}

void ZEnvelope::AddEndPoints(double y0, double y1) {
  ControlPoint end;
  // Added to the default flags, so that ClampPoints leaves the ends in place and DeleteSelected
  // spares them.
  end.Flags |= XFixed;
  end.X = MinX;
  end.Y = y0;
  Points.push_back(end);
  end.X = MaxX;
  end.Y = y1;
  Points.push_back(end);
}

// Goes half way to each neighbour, so the ranges of adjacent corners can't overlap. With points at
// 0, 0.2 and 1, the middle one gets 0.1 to 0.6, or 0.1 to 0.3 when Proportional. An end point
// mirrors its one side and reaches beyond the curve, where the level is held.
ZEnvelope::Range ZEnvelope::GetSmoothingRange(int index) const {
  const ControlPoint& point = Points.at(index);
  bool first = index == 0;
  bool last = index + 1 == static_cast<int>(Points.size());
  double x = point.X;
  double toLeft = first ? 0 : (x - Points[index - 1].X) / 2;
  double toRight = last ? 0 : (Points[index + 1].X - x) / 2;
  if (first) toLeft = toRight;
  if (last) toRight = toLeft;
  if (point.Has(Proportional)) toLeft = toRight = std::min(toLeft, toRight);
  return {x - toLeft, x + toRight};
}

double ZEnvelope::GetValueAt(double x) const {
  return ZEnvelopeComputer(*this).GetValue(x);
}

// True for every value when there are no points.
bool ZEnvelope::IsConstant(double value) const {
  return std::all_of(Points.begin(), Points.end(),
                     [&](const ControlPoint& point) { return std::abs(point.Y - value) < 1e-50; });
}

int ZEnvelope::CountSelected() const {
  return static_cast<int>(
      std::count_if(Points.begin(), Points.end(), [](const ControlPoint& point) { return point.Has(Selected); }));
}

void ZEnvelope::SelectAll() {
  for (ControlPoint& point : Points) point.Flags |= Selected;
}

void ZEnvelope::DeselectAll() {
  for (ControlPoint& point : Points) point.Flags &= ~Selected;
}

void ZEnvelope::DeleteSelected() {
  std::erase_if(Points, [](const ControlPoint& point) {
    return point.Has(Selected) && !point.Has(XFixed) && !point.Has(YFixed);
  });
}

void ZEnvelope::NormalizeValues() {
  if (Points.empty()) return;
  auto [lowest, highest] = std::minmax_element(Points.begin(), Points.end(),
                                               [](const ControlPoint& a, const ControlPoint& b) { return a.Y < b.Y; });
  // Copied first, because the iterators refer to points that the loop overwrites.
  double minimum = lowest->Y, maximum = highest->Y;
  // A flat curve stays as it is; its spread of 0 would be the divisor below.
  if (maximum - 1e-20 <= minimum) return;
  for (size_t i = 1; i < Points.size(); i++)
    Points[i].Y = (Points[i].Y - minimum + MinY) * (MaxY - MinY) / (maximum - minimum);
}

void ResetCurveToLine(ZEnvelope& curve, double y0, double y1) {
  curve.Points.clear();
  curve.AddEndPoints(y0, y1);
}

void ResetCurveToDefault(ZEnvelope& curve) {
  curve.MaxY = 4;
  ResetCurveToLine(curve, 1, 1);
}

void ScaleCurveY(ZEnvelope& curve, double factor, bool range) {
  for (ZEnvelope::ControlPoint& point : curve.Points) point.Y *= factor;
  if (!range) return;
  curve.MinY *= factor;
  curve.MaxY *= factor;
}

void OffsetCurve(ZEnvelope& curve, double dx, double dy, bool range) {
  for (ZEnvelope::ControlPoint& point : curve.Points) {
    point.X += dx;
    point.Y += dy;
  }
  if (!range) return;
  curve.MinX += dx;
  curve.MaxX += dx;
  curve.MinY += dy;
  curve.MaxY += dy;
}

// Needs a positive factor: a negative one would reverse the order of the points and swap MinX with
// MaxX. Curvature and smoothing are relative to the segments and need no scaling.
void ScaleCurveX(ZEnvelope& curve, double factor) {
  for (ZEnvelope::ControlPoint& point : curve.Points) point.X *= factor;
  curve.MinX *= factor;
  curve.MaxX *= factor;
}
