#pragma once

#include "gui/base/unsteady_hand.h"
#include "gui/widgets/dragged_value.h"

/// The smallest value control: the text over a line. Dragged like a knob; a double click opens the text entry.
class ZValueButton : public ZDraggedValue {
 public:
  ZValueButton(ZControl* parent, const ZString& name, ZValueHolder value = {});

  /// A left click opens the item menu instead of dragging. Initially set for a value of 1 to 19 items.
  bool ItemMenuMode;

  uint8_t GetExpandFlags() override { return ZExpand::X; }
  bool ProcessInput(const ZSystemEvent& event) override;
  bool StepsByArrows() const override { return !ItemMenuMode; }
  ZCursorChoice GetCursor(ZPoint at) override;
  void GetUsageHelp(ZXMLItem& item) const override;
  void PaintBackground(ZDrawer& drawer) override;
  void Paint(ZDrawer& drawer) override;

 private:
  /// From where the value is neutral to the value, as in a slider.
  void PaintLine(ZDrawer& drawer) const;

  BeforeClick<double> beforeClick;  // the value's position
  double clickEnd = 0;              // the same at the last release
};
