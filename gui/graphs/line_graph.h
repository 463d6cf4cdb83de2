#pragma once

#include <functional>

#include "core/values/frequency_range.h"
#include "core/values/value.h"
#include "gui/base/unsteady_hand.h"
#include "gui/graphs/graph.h"

/// One value as a vertical line that the user drags sideways. Set the x range to that of the value.
class ZLineGraphVertical : public ZGraphWithRanges {
 public:
  /// Usually a pointer to the model's variable. Without a value the graph shows nothing and takes no input.
  std::optional<ZValueStorage<double>> Value;
  bool Wide = false;
  /// Whether something else lies at a point. It gets the presses there when the line stands at an end of its range,
  /// where it would keep that out of reach. May be null.
  std::function<bool(const ZGraphEditor& editor, ZPoint point)> HasOther;
  /// Whether double clicks and right clicks at a point are for something else. May be null.
  std::function<bool(const ZGraphEditor& editor, ZPoint point)> HasOtherToClick;
  /// Posted for every move of a drag.
  ZEvent<ZOnNotifyParams> OnChange;

  bool IsDragging() const { return dragging; }

  void Paint(ZGraphEditor& editor, ZDrawer& drawer) override;
  bool ProcessInput(ZGraphEditor& editor, const ZSystemEvent& event) override;
  void CancelPress(ZGraphEditor& editor) override;
  std::optional<ZStdCursor> GetCursor(ZGraphEditor& editor, ZPoint point) override;

 private:
  /// Where a pass filter is off.
  bool IsAtEnd() const;
  int GetColumn(const ZGraphEditor& editor) const;
  /// Whether a press takes the line.
  bool IsNear(const ZGraphEditor& editor, ZPoint point) const;
  /// Whether a double click or a right click there is meant for the line.
  bool IsClicked(const ZGraphEditor& editor, ZPoint point) const;
  /// Without what a modulator makes of it.
  double GetUserValue() const;
  bool IsPressedBy(const ZGraphEditor& editor, const ZSystemEvent& event) const;
  /// Dragged, or under the pointer.
  bool IsLit(const ZGraphEditor& editor) const;

  bool dragging = false;
  bool lit = false;       // in the last picture
  int pressX = 0;         // where the drag began,
  double startValue = 0;  // and the value then
  BeforeClick<double> beforeClick;
};

/// For a frequency from 20 Hz to 20 kHz, in log10 of Hz.
struct ZLineGraphVerticalLogFrequency : ZLineGraphVertical {
  ZLineGraphVerticalLogFrequency() { Ranges = {LowestLogFrequency, HighestLogFrequency}; }
};
