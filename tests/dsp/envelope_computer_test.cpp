/*
 * Checks the level of a curve on, between and outside its control points. MakeCurve gives all
 * points one type and curvature, and some tests then change single points; a segment takes its
 * shape from the point at its left end. GetValueAt answers for any x, GetValue of a
 * ZEnvelopeComputer for x that does not go back, and Render fills a whole block. Their results are
 * held against numbers worked out by hand and against each other.
 */
#include "dsp/envelopes/envelope_computer.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/base/exception.h"

namespace {

using Type = ZEnvelopePointType;

ZEnvelope MakeCurve(std::initializer_list<std::array<double, 2>> points, Type type = Type::Mode2,
                    double curvature = 0) {
  ZEnvelope curve;
  for (auto [x, y] : points) {
    ZEnvelope::ControlPoint point;
    point.X = x;
    point.Y = y;
    point.Type = type;
    point.Curvature = curvature;
    curve.Points.push_back(point);
  }
  return curve;
}

TEST(EnvelopeComputer, LevelOutsideThePoints) {
  EXPECT_EQ(MakeCurve({}).GetValueAt(0.3), 0.5);
  EXPECT_EQ(MakeCurve({{0.5, 0.2}}).GetValueAt(0.9), 0.2);
  ZEnvelope curve = MakeCurve({{0.2, 0.1}, {0.6, 0.9}});
  EXPECT_EQ(curve.GetValueAt(-5), 0.1);
  EXPECT_DOUBLE_EQ(curve.GetValueAt(0.4), 0.5);
  EXPECT_EQ(curve.GetValueAt(7), 0.9);
  EXPECT_EQ(curve.GetValueAt(NAN), 0.1);
}

TEST(EnvelopeComputer, ValuesOfAllTypes) {
  // From (0, 0) to (1, 1).
  struct {
    Type type;
    double curvature, curvatureX, x, value;
  } cases[] = {
      {Type::Mode1, 0, 0, 0.3, 0.3},
      {Type::Mode1, 1, 0, 0.5, 0.25},
      {Type::Mode1, -1, 0, 0.5, 0.75},
      {Type::Mode2, 1, 0, 0.5, 0.0625},
      {Type::Mode2, -1, 0, 0.5, 0.9375},
      {Type::Mode2, 0.5, 0, 0.5, 0.28125},
      {Type::Mode3, 0.5, 0, 0.5, 1 - std::pow(1 - std::pow(0.5, std::exp(1.5)), std::exp(-1.5))},
      {Type::Mode3, -1, 0, 1e-12, 1 - std::pow(1 - std::pow(1e-12, std::exp(-3)), std::exp(3))},
      {Type::Free1, 0.5, 0, 0.5, 0.625},
      {Type::Free1, 0, -1, 0, 0},
      {Type::Free1, 0, -1, 0.25, 0.5},
      {Type::Free1, 0, -1, 0.81, 0.9},
      {Type::Free1, 0, 1e-9, 0.25, 0.25},
      {Type::Double1, 1, 0, 0.25, 0.03125},
      {Type::Double1, 1, 0, 0.5, 0.5},
      {Type::Double1, 1, 0, 0.75, 0.96875},
      {Type::Smooth1, 0, 0, 0.5, 0.5},
      {Type::Smooth2, 0, 0, 0.25, 0.15625},
      {Type::Stairs, std::sqrt(3 / 64.0), 0, 0.2, 0},
      {Type::Stairs, std::sqrt(3 / 64.0), 0, 0.5, 1.0 / 3},
      {Type::Stairs, std::sqrt(3 / 64.0), 0, 0.999, 2.0 / 3},
      {Type::Stairs, 0.1, 0, 0.999, 0},
      {Type::Pulses, 0.5, 0, 0.01, 1},
      {Type::Pulses, -0.5, 0, 0.01, 0},
      {Type::Pulses, -0.5, 0, 0.04, 1},
      {Type::Saw, 0.25, 0, 0.125, 0.5},
      {Type::Saw, -0.25, 0, 0.3, 0.8},
      {Type::Triangles, 0, 0, 0.3, 0.3},
      {Type::Triangles, std::sqrt(2 / 64.0), 0, 0.5, 0.5},
      {Type::Triangles, std::sqrt(2 / 64.0), 0, 1.0 / 3, 1},
      {Type::Sines, 0, 0, 0.25, 0.5 - std::sqrt(0.125)},
  };
  for (auto& c : cases) {
    ZEnvelope curve = MakeCurve({{0, 0}, {1, 1}}, c.type, c.curvature);
    curve.Points[0].CurvatureX = c.curvatureX;
    EXPECT_NEAR(curve.GetValueAt(c.x), c.value, 1e-9)
        << "type " << int(c.type) << " curvature " << c.curvature << " at " << c.x;
  }
  EXPECT_THROW(MakeCurve({{0, 0}, {1, 1}}, Type(12), 0.5).GetValueAt(0), ZException);
}

TEST(EnvelopeComputer, KeepsItsShapeFarFromZero) {
  // A minute into an envelope counted in samples the shape is that of its start.
  for (Type type : {Type::Mode1, Type::Mode2, Type::Mode3, Type::Free1, Type::Double1, Type::Smooth2, Type::Saw}) {
    // At this distance a float has steps of 1, so the half samples below would be lost wherever
    // single precision crept in.
    const double begin = 192000 * 60;
    ZEnvelope near = MakeCurve({{0, 0}, {192, 1}, {384, 0.25}}, type, 0.5);
    for (auto& point : near.Points) point.SmoothX1 = 0.5;
    ZEnvelope far = near;
    OffsetCurve(far, begin, 0, true);
    ZEnvelopeComputer a(near), b(far);
    for (double x = 0; x < 384; x += 0.5)
      EXPECT_NEAR(a.GetValue(x), b.GetValue(begin + x), 1e-5) << "type " << int(type) << " at " << x;
  }
}

TEST(EnvelopeComputer, Steps) {
  // Two points at the same x make a jump, and the later one rules at that x itself.
  ZEnvelopeComputer computer(MakeCurve({{0, 0.2}, {0.5, 0.2}, {0.5, 0.8}, {1, 0.8}}));
  EXPECT_EQ(computer.GetValue(0.4999), 0.2);
  EXPECT_EQ(computer.GetValue(0.5), 0.8);
  // GetValue keeps its place from call to call and stays behind the jump, while GetValueAt
  // searches afresh.
  EXPECT_EQ(computer.GetValue(0.1), 0.8) << "x may not go back";
  EXPECT_EQ(computer.GetValueAt(0.1), 0.2);
}

TEST(EnvelopeComputer, RendersWhatSingleValuesGive) {
  ZEnvelope curve;
  // The 25 segments go twice through the twelve types, while the other settings cycle at their own
  // lengths; the flags run over 0, 4, 8 and 12.
  for (int i = 0; i < 26; i++) {
    ZEnvelope::ControlPoint point;
    point.X = i / 25.0;
    point.Y = i % 3 * 0.5;
    point.Type = Type(i % 12);
    point.Curvature = i % 2 ? 0.3 : -0.4;
    point.SmoothX1 = i % 5 * 0.2;
    point.Flags = i % 4 * 4;
    point.SmoothingType = i % 2 ? ZEnvelopeSmoothingType::Mode1 : ZEnvelopeSmoothingType::Mode2;
    curve.Points.push_back(point);
  }
  for (int count : {0, 1, 7, 1000, 1003}) {
    ZEnvelopeComputer computer(curve);
    std::vector<double> values(count);
    std::vector<float> floats(count);
    // Starts before the first point, and 1003 values reach about 1.2, behind the last one.
    const double start = -0.1, step = 1.3 / 1001.7;
    computer.Render(values.data(), start, step, count);
    // Render moves the computer on to the end of the block, so it has to go back before the same
    // stretch is rendered again.
    computer.SeekBack(start);
    computer.Render(floats.data(), start, step, count);
    for (int i = 0; i < count; i++) {
      ASSERT_NEAR(values[i], computer.GetValueAt(start + i * step), 1e-9) << i << " of " << count;
      ASSERT_NEAR(floats[i], values[i], 1e-6);
      ASSERT_LE(std::abs(values[i] - 0.5), 2) << i;
    }
  }
}

TEST(EnvelopeComputer, RoundedCorners) {
  // A roof: up to 1 in the middle, down to 0.
  auto roof = [](double left, double right, int flags, ZEnvelopeSmoothingType type = ZEnvelopeSmoothingType::Mode1) {
    // A smoothing of 1 reaches half a segment: the chord from (0.25, 0.5) to (0.75, 0.5) lies at
    // 0.5, the tip at 1, the curve at 0.75. LockSides makes SmoothX1 count for the right side too,
    // so callers that set it can leave right at 0.
    ZEnvelope curve = MakeCurve({{0, 0}, {0.5, 1}, {1, 0}});
    auto& top = curve.Points[1];
    top.SmoothX1 = left;
    top.SmoothX2 = right;
    top.Flags = flags;
    top.SmoothingType = type;
    return curve;
  };
  EXPECT_DOUBLE_EQ(roof(0, 0, 0).GetValueAt(0.45), 0.9);
  // Rounded on both sides, the parabola lies halfway between the tip and the chord.
  for (auto type : {ZEnvelopeSmoothingType::Mode1, ZEnvelopeSmoothingType::Mode2})
    EXPECT_NEAR(roof(1, 0, ZEnvelope::LockSides, type).GetValueAt(0.5), 0.75, 1e-9);
  // Only the left side: right of the point the line is as before.
  EXPECT_GT(std::abs(roof(0.5, 0, 0).GetValueAt(0.45) - 0.9), 0.01);
  EXPECT_DOUBLE_EQ(roof(0.5, 0, 0).GetValueAt(0.55), 0.9);

  // Between a steep and a long segment the corner still leaves both along their lines: its middle lies halfway between
  // the tip and the chord.
  ZEnvelope steep = MakeCurve({{0, 0}, {0.01, 1}, {1, 0}});
  steep.Points[1].Flags = ZEnvelope::LockSides;
  steep.Points[1].SmoothX1 = 0.5;
  // The corner begins at (0.0075, 0.75) and ends at (0.2575, 0.75). The middle of the parabola
  // takes a quarter of each end and half of the tip: x = 0.001875 + 0.064375 + 0.005 = 0.07125, y
  // = 0.375 + 0.5.
  EXPECT_NEAR(steep.GetValueAt(0.07125), 0.875, 1e-9);

  // Symmetric corners stay exact however late they come.
  for (double delay : {0.0, 960000.0}) {
    ZEnvelope late = roof(1, 0, ZEnvelope::LockSides);
    ScaleCurveX(late, 960);
    OffsetCurve(late, delay, 0, true);
    EXPECT_NEAR(late.GetValueAt(delay + 480), 0.75, 1e-6) << delay;
  }
}

TEST(EnvelopeComputer, SmoothSegmentsGoOnWithTheirNeighbours) {
  ZEnvelope curve = MakeCurve({{0, 0}, {0.25, 0.25}, {0.75, 0.25}, {1, 0}});
  curve.Points[1].Type = Type::Smooth1;
  // A cubic with these slopes over a width of 0.5 lies (1 + 1) * 0.5 / 8 = 0.125 above 0.25 in its
  // middle.
  EXPECT_NEAR(curve.GetValueAt(0.5), 0.375, 1e-9);  // rises by 1, falls by 1
  // Behind a saw it goes on with the rise of the last tooth, not with its fall.
  curve.Points[0].Type = Type::Saw;
  EXPECT_NEAR(curve.GetValueAt(0.5), 0.375, 1e-9);
  // Behind a curve that ends upright it stays near the range.
  curve.Points[0].Type = Type::Mode3;
  curve.Points[0].Curvature = 1;
  for (double x = 0.25; x < 0.75; x += 0.01) EXPECT_NEAR(curve.GetValueAt(x), 0.5, 1.5) << x;
}

TEST(EnvelopeComputer, Silence) {
  // The zero at the start does not count, as the curve rises again after it; from 0.6 on it stays
  // at 0.
  EXPECT_EQ(ZEnvelopeComputer(MakeCurve({{0, 0}, {0.3, 1}, {0.6, 0}, {1, 0}})).GetSilenceStart(), 0.6);
  EXPECT_EQ(ZEnvelopeComputer(MakeCurve({{0, 0}, {1, 1}})).GetSilenceStart(), ZEnvelopeItem::Endless);
}

}  // namespace
