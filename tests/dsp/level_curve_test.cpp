/*
 * Reads gains from drawn curves and multiplies them by the level again, because the drawn points
 * hold output levels. A pair falls back on its first curve when the second envelope has no points.
 */
#include "dsp/levels/level_curve.h"

#include <gtest/gtest.h>

namespace {

TEST(LevelCurve, GainBetweenThePointsFollowsTheScale) {
  // A compressor: levels from 0.01 to 1 come out between 0.1 and 1.
  ZEnvelope curve;
  for (auto [x, y] : {std::pair(0.01, 0.1), std::pair(1.0, 1.0)}) {
    ZEnvelope::ControlPoint& point = curve.Points.emplace_back();
    point.X = x;
    point.Y = y;
  }
  using Scale = ZLevelCurve::Scale;
  // Halfway on the SquareRoot scale: 0.3025 has the root 0.55, midway between 0.1 and 1, so the
  // output's root is (0.316228 + 1) / 2 = 0.658114, squared 0.433114.
  struct {
    Scale scale;
    double level, output;
  } cases[] = {
      {Scale::Linear, 1, 1},
      {Scale::Linear, 0.505, 0.55},
      {Scale::SquareRoot, 0.01, 0.1},
      {Scale::SquareRoot, 0.3025, 0.433114},
      {Scale::Logarithmic, 0.1, 0.316228},
      {Scale::Logarithmic, 1e-11, 1e-11},
  };
  for (auto& c : cases)
    EXPECT_NEAR(ZLevelCurve(curve, c.scale).GetGain(c.level) * c.level, c.output, c.output * 1e-5) << c.level;
}

TEST(LevelCurve, SecondOfAPairIsTheFirstUnlessItIsDrawn) {
  ZEnvelope half, full;
  half.AddEndPoints(0, 0.5);
  full.AddEndPoints(0, 1);
  EXPECT_NEAR(ZLevelCurvePair(half, {}, ZLevelCurve::Scale::Linear).Second.GetGain(0.3), 0.5, 1e-9);
  EXPECT_NEAR(ZLevelCurvePair(half, full, ZLevelCurve::Scale::Linear).Second.GetGain(0.3), 1, 1e-9);
}

}  // namespace
