#include "core/values/value_scale.h"

#include <algorithm>
#include <cmath>

ZString ZValueScale::GetTextOf(double position) const {
  return value.GetTextOf(std::pow(position, power));
}

double ZValueScale::GetNormalized() const {
  return std::pow(value.GetNormalized(), 1.0 / power);
}

bool ZValueScale::SetNormalized(double position) {
  return value.SetNormalized(std::pow(position, power));
}

bool ZValueScale::Increment(int notches) {
  return SetNormalized(std::clamp(GetNormalized() + notches * 0.001, 0.0, 1.0));
}
