#pragma once

#include "gui/base/gui_timer.h"
#include "gui/base/unsteady_hand.h"

/// The notches of the wheel that follow each other while the pointer rests. What took the first one gets them all, since
/// scrolling or zooming may bring something else under the pointer. GUI thread.
class WheelTurn {
 public:
  explicit WheelTurn(const ZSystemEvent& notch) : point(notch.Pos()), time(GuiMilliseconds()) {}

  bool GoesOnWith(const ZSystemEvent& notch) const {
    constexpr uint32_t LongestPause = 500;
    return GuiMilliseconds() - time <= LongestPause && IsUnsteady(notch.Pos() - point);
  }

 private:
  ZPoint point;
  uint32_t time;
};
