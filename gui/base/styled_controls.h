// What a style reads of controls whose picture depends on their values. A control of such a type derives from the
// matching interface, beside ZControl; without it the style paints it as empty.
#pragma once

#include <cstdint>

#include "gui/base/control_enums.h"

class ZBitmap;

/// Trackers, progress bars, rotators and knobs.
class ZStyledValue {
 public:
  /// Normalized, 0 to 1.
  struct Range {
    double start = 0, end = 0;
    double neutral = 0;  // where the value is neutral, if that lies inside its range
  };
  /// The filled part of a track: {0, position} for a single value. Rotators and knobs point at `end`.
  virtual Range GetStyledRange() const = 0;
  /// Whether a tracker wants the box for its text at its right end.
  virtual bool ShowsValueButton() const { return false; }
  /// The text names two values, so the box is twice as wide.
  virtual bool ShowsInterval() const { return false; }
  /// What the text of one value needs, in pixels. The box grows when that is more than the style gives it.
  virtual int GetValueTextWidth() const { return 0; }

 protected:
  ~ZStyledValue() = default;
};

/// Check boxes and radio buttons.
class ZStyledCheckBox {
 public:
  struct Mark {
    ZCheckBoxState state = ZCheckBoxState::Off;
    bool radio = false;              // belongs to a radio group
    const ZBitmap* image = nullptr;  // the box's own picture for this state, shown in place of the style's
    uint8_t imageAlpha = 255;
  };
  virtual Mark GetStyledMark() const = 0;

 protected:
  ~ZStyledCheckBox() = default;
};

/// Scroll bars. The style places the locator and turns mouse input into positions.
class ZStyledScrollBar {
 public:
  int Minimum = 0, Maximum = 0;
  int Position = 0;
  int Page = 1;
  int LineStep = 1;

  // Kept by the style.
  int LocatorStart = 0, LocatorEnd = 0;  // first and last pixel along the bar
  int DragOffset = -1;                   // of the pointer inside the locator while it is dragged
  bool Dragging = false;
  int SteppedAt = 0;  // where the pointer was at the last click or held step beside the locator

  /// Clamps the position, and repaints and notifies when it changed.
  virtual void SetPosition(int position, bool notify) = 0;

 protected:
  ~ZStyledScrollBar() = default;
};
