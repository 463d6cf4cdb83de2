#pragma once

#include <cmath>

/// How a position from 0 to 1, of a control or a host's parameter, becomes a value. The powers give its low end more
/// resolution.
enum class ZValueCurve { Linear, Square, FourthPower };

inline double ApplyCurve(ZValueCurve curve, double position) {
  switch (curve) {
    case ZValueCurve::Square:
      return position * position;
    case ZValueCurve::FourthPower:
      return position * position * position * position;
    default:
      return position;
  }
}

inline double UndoCurve(ZValueCurve curve, double value) {
  switch (curve) {
    case ZValueCurve::Square:
      return std::sqrt(value);
    case ZValueCurve::FourthPower:
      return std::sqrt(std::sqrt(value));
    default:
      return value;
  }
}
