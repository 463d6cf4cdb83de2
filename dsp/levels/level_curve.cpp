/*
 * Converts the curve's points to the chosen scale once; GetGain then converts the level, looks it
 * up, converts back and divides by the level.
 */
#include "dsp/levels/level_curve.h"

#include <algorithm>
#include <cmath>

ZLevelCurve::ZLevelCurve(ZEnvelope curve, Scale scale) : scale(scale) {
  auto toScale = [scale](double level) {
    if (scale == Scale::SquareRoot) return std::sqrt(std::max(level, 0.0));
    // Zero has no logarithm, so it counts as 1e-30 and lands at -30.
    return scale == Scale::Logarithmic ? std::log10(std::max(level, 1e-30)) : level;
  };
  for (ZEnvelope::ControlPoint& point : curve.Points) {
    point.X = toScale(point.X);
    point.Y = toScale(point.Y);
  }
  if (scale == Scale::Logarithmic) {
    curve.MinX = curve.MinY = -300;
    curve.MaxX = curve.MaxY = 300;
    curve.ClampPoints();
  }
  computer.Build(curve);
}

double ZLevelCurve::GetGain(double level) {
  if (scale == Scale::Linear) return computer.GetValueAt(level) / level;
  if (scale == Scale::SquareRoot) return std::pow(computer.GetValueAt(std::sqrt(level)), 2) / level;
  // Near silence the gain is 1, which avoids dividing by zero.
  return level <= 1e-10 ? 1 : std::pow(10, computer.GetValueAt(std::log10(level))) / level;
}
