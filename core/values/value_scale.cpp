/*
 * Converts positions between a control and the wrapped value: ApplyCurve on the way to the value,
 * UndoCurve on the way back.
 */
#include "core/values/value_scale.h"

#include <algorithm>

ZString ZValueScale::GetTextOf(double position) const {
  return value.GetTextOf(ApplyCurve(curve, position));
}

double ZValueScale::GetNormalized() const {
  return UndoCurve(curve, value.GetNormalized());
}

double ZValueScale::GetNeutralPosition() const {
  const double position = value.GetNeutralPosition();
  // A neutral position of 0 stays 0 and skips the curve.
  return position > 0 ? UndoCurve(curve, position) : 0;
}

bool ZValueScale::SetNormalized(double position) {
  return value.SetNormalized(ApplyCurve(curve, position));
}

bool ZValueScale::Increment(int notches) {
  return SetNormalized(std::clamp(GetNormalized() + notches * 0.001, 0.0, 1.0));
}
