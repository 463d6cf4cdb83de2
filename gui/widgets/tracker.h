#pragma once

#include "gui/widgets/dragged_value.h"

/// A slider: a click puts the value at the pointer; Ctrl or the middle button drag it finely.
///
/// With a second value it edits an interval. The left button then moves the bottom limit and the right button the top
/// limit, and Alt sends the keys, the wheel and fine drags to the top limit.
class ZTracker : public ZDraggedValue {
 public:
  ZTracker(ZControl* parent, const ZString& name, ZValueHolder value = {}, ZValueHolder maxValue = {});

  /// The text gets a box of its own at the right end, if the tracker is wide enough. A click there opens the text
  /// entry.
  bool EnableValueButton = true;

  bool ShowsValueButton() const override { return EnableValueButton; }
  bool ShowsInterval() const override { return GetMaxValue() != nullptr; }
  int GetValueTextWidth() const override { return valueTextWidth; }
  uint8_t GetExpandFlags() override { return ZExpand::X; }
  void UpdatePlacement() override;
  bool ProcessInput(const ZSystemEvent& event) override;
  void GetUsageHelp(ZXMLItem& item) const override;

 protected:
  bool IsOnValueText(ZPoint at) const override;
  ZCursorChoice GetIdleCursor(ZPoint at) override { return ZControlValue::GetCursor(at); }

 private:
  /// The trackers that stand above and below this one, and itself.
  std::vector<const ZTracker*> GetColumn() const;
  int MeasureValueText() const;
  void Press(Button button, const ZSystemEvent& event);
  void MoveToPointer(const ZSystemEvent& event);

  int valueTextWidth = 0;
};
