#pragma once

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "core/base/geometry.h"
#include "gui/base/system_event.h"

/// How far a hand that means to keep still may move the pointer, in pixels: between the presses of a double click, or
/// from the press of a click to its release.
constexpr int UnsteadyHand = 4;

inline bool IsUnsteady(ZPoint movement, int limit = UnsteadyHand) {
  return std::max(std::abs(movement.x), std::abs(movement.y)) <= limit;
}

/// What stood before the first half of a double click, which an unsteady hand may have dragged.
template <class T>
class BeforeClick {
 public:
  void Store(const ZSystemEvent& press, T state) {
    number = press.Press.number;
    before = std::move(state);
  }
  /// Null when the first half was for something else: it may have closed a menu.
  const T* Find(const ZSystemEvent& doubleClick) const {
    return before && doubleClick.Press.number == number ? &*before : nullptr;
  }

 private:
  uint64_t number = 0;
  std::optional<T> before;
};
