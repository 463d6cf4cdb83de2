#pragma once

#include <algorithm>
#include <cstdlib>

#include "core/base/geometry.h"

/// How far a hand that means to keep still may move the pointer, in pixels: between the presses of a double click, or
/// from the press of a click to its release.
constexpr int UnsteadyHand = 4;

inline bool IsUnsteady(ZPoint movement, int limit = UnsteadyHand) {
  return std::max(std::abs(movement.x), std::abs(movement.y)) <= limit;
}
