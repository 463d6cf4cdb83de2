// Values for the controls of the modulators' windows.
#pragma once

#include <memory>

#include "core/values/value_units.h"

/// A value that edits `variable` and is reset to `defaultValue`. Making it leaves the variable as it is, also when that
/// lies outside of the range or off the value's grid.
template <class Value = ZValuePercents, class T, class... Range>
std::unique_ptr<Value> MakeBoundValue(T* variable, std::type_identity_t<T> defaultValue, Range... range) {
  auto value = std::make_unique<Value>(defaultValue, range...);
  value->Bind(variable);
  return value;
}
