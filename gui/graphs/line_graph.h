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
  enum class Other { Nothing, Handle, Point };
  /// What else lies at a point. Clicks are for another point, not for the line. At an end of its range, where it would
  /// keep all else out of reach, the line takes only presses where nothing lies. May be null.
  std::function<Other(const ZGraphEditor& editor, ZPoint point)> FindOther;
  /// Posted for every move of a drag.
  ZEvent<ZOnNotifyParams> OnChange;

  bool IsDragging() const;

  void Paint(ZGraphEditor& editor, ZDrawer& drawer) override;
  bool ProcessInput(ZGraphEditor& editor, const ZSystemEvent& event) override;
  std::optional<ZStdCursor> GetCursor(ZGraphEditor& editor, ZPoint point) override;

 private:
  /// Where a pass filter is off.
  bool IsAtEnd() const;
  int GetColumn(const ZGraphEditor& editor) const;
  /// Whether a press takes the line, or with `isClick` a double click or a right click.
  bool HitTest(const ZGraphEditor& editor, ZPoint point, bool isClick) const;
  /// Without what a modulator makes of it.
  double GetUserValue() const;
  void SetValue(double value);
  /// Dragged, or under the pointer.
  bool IsLit(const ZGraphEditor& editor) const;

  bool lit = false;       // in the last picture
  int pressX = 0;         // where the drag began,
  double startValue = 0;  // and the value then
  BeforeClick<double> beforeClick;
};

/// For a frequency from 20 Hz to 20 kHz, in log10 of Hz.
struct ZLineGraphVerticalLogFrequency : ZLineGraphVertical {
  ZLineGraphVerticalLogFrequency() { Ranges = {LowestLogFrequency, HighestLogFrequency}; }
};
