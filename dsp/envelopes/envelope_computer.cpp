#include "dsp/envelopes/envelope_computer.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "core/base/exception.h"

// Building goes in three steps: one piece for each segment; then the segments that take their slopes from their
// neighbours; then a piece for each rounded corner, which shortens the segments beside it.
//
//     points           P0        P1         P2
//     pieces   level | segment 1 | segment 2 | level
//     rounded  level | segment 1 |corner| segment 2 | level

using ControlPoint = ZEnvelope::ControlPoint;
using ControlPointType = ZEnvelope::ControlPointType;

namespace {

constexpr double NoWidth = 1e-8;

ZEnvelopeItem::Point At(const ControlPoint& point) {
  return {point.X, point.Y};
}

bool IsSmooth(const ControlPoint& point) {
  return point.Type == ControlPointType::Smooth1 || point.Type == ControlPointType::Smooth2;
}

ZEnvelopeItem MakeSegment(const ControlPoint& left, const ControlPoint& right) {
  ZEnvelopeItem::Point from = At(left), to = At(right);
  double c = left.Curvature;
  if (right.X - left.X <= NoWidth) return ZEnvelopeItem::Constant(right.X, left.Y);
  switch (left.Type) {
    case ControlPointType::Stairs:
      if (ZEnvelopeItem::GetRepetitions(c) < 2) return ZEnvelopeItem::Constant(right.X, left.Y);
      return ZEnvelopeItem::Stairs(from, to, c);
    case ControlPointType::Pulses:
      return ZEnvelopeItem::Pulses(from, to, c);
    case ControlPointType::Saw:
      return ZEnvelopeItem::Saw(from, to, c);
    case ControlPointType::Triangles:
      return ZEnvelopeItem::Triangles(from, to, c);
    case ControlPointType::Sines:
      return ZEnvelopeItem::Sines(from, to, c);
    default:
      break;
  }
  if (std::abs(left.Y - right.Y) < 1e-20) return ZEnvelopeItem::Constant(right.X, left.Y);
  if (ZEnvelope::IsLinearSegment(left)) return ZEnvelopeItem::Linear(from, to);
  switch (left.Type) {
    case ControlPointType::Mode1:
      return ZEnvelopeItem::Quadratic(from, to, c);
    case ControlPointType::Mode2:
      return ZEnvelopeItem::FourthOrder(from, to, c);
    case ControlPointType::Mode3:
      return ZEnvelopeItem::Exponential(from, to, c);
    case ControlPointType::Free1:
      return ZEnvelopeItem::Bezier(
          from, {from.x + (to.x - from.x) * (left.CurvatureX + 1) / 2, from.y + (to.y - from.y) * (c + 1) / 2}, to);
    case ControlPointType::Double1:
      return ZEnvelopeItem::Double(from, to, c);
    default:
      throw ZException("Invalid control point type.");
  }
}

// The mean slope of the neighbouring chords; flat at a point that lies no higher than its lower neighbour.
double GetPointSlope(const ControlPoint& before, const ControlPoint& point, const ControlPoint& behind) {
  if (std::abs(before.X - point.X) < 1e-50 || std::abs(point.X - behind.X) < 1e-50) return 0;
  if (point.Y - 1e-20 <= std::min(before.Y, behind.Y)) return 0;
  return ((point.Y - before.Y) / (point.X - before.X) + (behind.Y - point.Y) / (behind.X - point.X)) / 2;
}

// The part of the y axis that the curve is made for.
double GetHeight(const ZEnvelope& envelope) {
  double lowest = envelope.MinY, highest = envelope.MaxY;
  for (const ControlPoint& point : envelope.Points) {
    lowest = std::min(lowest, point.Y);
    highest = std::max(highest, point.Y);
  }
  return highest - lowest;
}

// Some curves end upright, and what goes on with their slope would shoot up thousands of times as high. Slopes that
// lead out of the range by more than its height are limited.
ZEnvelopeItem ConnectSlopes(ZEnvelopeItem::Point from, double startSlope, ZEnvelopeItem::Point to, double endSlope,
                            double height) {
  const double steepest = 8 * height / (to.x - from.x);
  return ZEnvelopeItem::Cubic(from, std::clamp(startSlope, -steepest, steepest), to,
                              std::clamp(endSlope, -steepest, steepest));
}

bool IsCornerRounded(const ControlPoint& point) {
  return std::abs(point.SmoothX1) >= 1e-5 || std::abs(point.SmoothX2) >= 1e-5;
}

struct Corner {
  double start;
  ZEnvelopeItem item;
  double endValue;
};

// Nothing when the corner is flat already.
std::optional<Corner> RoundCorner(const ZEnvelope& envelope, int index, const ZEnvelopeItem& left,
                                  const ZEnvelopeItem& right, double height) {
  const ControlPoint& point = envelope.Points[index];
  ZEnvelope::Range range = envelope.GetSmoothingRange(index);
  double toRight = point.Has(ZEnvelope::LockSides) ? point.SmoothX1 : point.SmoothX2;
  ZEnvelopeItem::Point from, to;
  from.x = point.X + (range.left - point.X) * std::clamp(point.SmoothX1, 0.0, 1.0);
  to.x = point.X + (range.right - point.X) * std::clamp(toRight, 0.0, 1.0);
  from.y = left.GetValue(from.x);
  to.y = right.GetValue(to.x);
  if (std::abs(from.y - to.y) < 1e-50 && std::abs(from.y - point.Y) < 1e-50) return {};
  double width = to.x - from.x;
  if (width <= NoWidth) return {};

  double startSlope = left.GetSlopeLeft(from.x), endSlope = right.GetSlopeRight(to.x);
  if (point.SmoothingType == ZEnvelope::SmoothingType::Mode1 && std::abs(startSlope - endSlope) >= 1e-50) {
    const double meeting = (from.y - to.y + width * endSlope) / (endSlope - startSlope);
    const ZEnvelopeItem::Point control{from.x + meeting, from.y + meeting * startSlope};
    // Beside an upright curve the tangents may meet far outside.
    if (meeting >= 1e-10 && meeting <= width - 1e-10 && std::abs(control.y - point.Y) <= 2 * height)
      return Corner{from.x, ZEnvelopeItem::Bezier(from, control, to), to.y};
  }
  return Corner{from.x, ConnectSlopes(from, startSlope, to, endSlope, height), to.y};
}

}  // namespace

void ZEnvelopeComputer::Build(const ZEnvelope& envelope) {
  const auto& points = envelope.Points;
  current = 0;
  silenceStart = ZEnvelopeItem::Endless;
  items.clear();
  if (points.size() < 2) {
    double value = points.empty() ? (envelope.MinY + envelope.MaxY) / 2 : points[0].Y;
    items.push_back(ZEnvelopeItem::Constant(ZEnvelopeItem::Endless, value));
    return;
  }
  items.reserve(2 * points.size() + 1);
  items.push_back(ZEnvelopeItem::Constant(points[0].X, points[0].Y));
  // An invalid type must not leave a curve without its end.
  try {
    for (size_t i = 1; i < points.size(); i++) items.push_back(MakeSegment(points[i - 1], points[i]));
  } catch (...) {
    items.assign(1, ZEnvelopeItem());
    throw;
  }
  items.push_back(ZEnvelopeItem::Constant(ZEnvelopeItem::Endless, points.back().Y));
  const double height = GetHeight(envelope);
  BuildSmoothSegments(points, height);
  RoundCorners(envelope, height);
}

void ZEnvelopeComputer::BuildSmoothSegments(const std::vector<ControlPoint>& points, double height) {
  int last = static_cast<int>(points.size()) - 1;
  auto isWaiting = [&](int segment) {
    return segment <= last && IsSmooth(points[segment - 1]) && points[segment].X - points[segment - 1].X > NoWidth;
  };
  for (int i = 1; i <= last; i++) {
    if (!isWaiting(i)) continue;
    const ControlPoint &left = points[i - 1], &right = points[i];
    double startSlope, endSlope;
    if (left.Type == ControlPointType::Smooth1) {
      startSlope = items[i - 1].GetSlopeLeft(left.X);
      endSlope = isWaiting(i + 1) ? 0 : items[i + 1].GetSlopeRight(right.X);
    } else {
      startSlope = GetPointSlope(points[std::max(i - 2, 0)], left, right);
      endSlope = GetPointSlope(left, right, points[std::min(i + 1, last)]);
    }
    items[i] = ConnectSlopes(At(left), startSlope, At(right), endSlope, height);
  }
}

void ZEnvelopeComputer::RoundCorners(const ZEnvelope& envelope, double height) {
  const auto& points = envelope.Points;
  int count = static_cast<int>(points.size());
  size_t corners = std::count_if(points.begin(), points.end(), IsCornerRounded);

  // From the last piece to the first, each goes to its final place; room for corners that stay as they are is left over
  // at the front.
  size_t place = items.size() + corners;
  items.resize(place);
  ZEnvelopeItem right = items[count];
  items[--place] = right;
  bool sounding = false;
  auto noteValue = [&](double x, double y) {
    if (std::abs(y) >= 1e-50)
      sounding = true;
    else if (!sounding)
      silenceStart = x;
  };
  for (int i = count - 1; i >= 0; i--) {
    const ControlPoint& point = points[i];
    ZEnvelopeItem left = items[i];
    bool hasRoom =
        (i + 1 == count || points[i + 1].X - point.X > NoWidth) && (i == 0 || point.X - points[i - 1].X > NoWidth);
    ZEnvelopeItem shortened = left;
    if (hasRoom) {
      noteValue(point.X, point.Y);
      if (IsCornerRounded(point)) {
        if (std::optional<Corner> corner = RoundCorner(envelope, i, left, right, height)) {
          items[--place] = corner->item;
          shortened.End = corner->start;
          noteValue(corner->item.End, corner->endValue);
        }
      }
    }
    items[--place] = shortened;
    right = left;
  }
  items.erase(items.begin(), items.begin() + place);
}

void ZEnvelopeComputer::Map(float* values, int count) {
  for (int i = 0; i < count; i++) values[i] = static_cast<float>(GetValueAt(values[i]));
}

template <class T>
void ZEnvelopeComputer::RenderValues(T* values, double x, double step, int count) {
  while (x >= items[current].End && current + 1 < items.size()) current++;
  while (count > 0) {
    const ZEnvelopeItem& item = items[current];
    double run = current + 1 < items.size() && step > 0 ? std::ceil((item.End - x) / step) : count;
    if (run >= count) {
      item.Render(values, x, step, count);
      return;
    }
    int samples = std::max(static_cast<int>(run), 0);
    item.Render(values, x, step, samples);
    values += samples;
    count -= samples;
    // Rounding must not start the next piece before its own begin.
    x = std::max(x + samples * step, item.End);
    current++;
  }
}

void ZEnvelopeComputer::Render(float* values, double x, double step, int count) {
  RenderValues(values, x, step, count);
}
void ZEnvelopeComputer::Render(double* values, double x, double step, int count) {
  RenderValues(values, x, step, count);
}
