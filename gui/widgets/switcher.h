#pragma once

#include "gui/widgets/control_value.h"

/// A value control for a small set of choices: the text and two arrow buttons. A click opens the menu of all choices.
class ZSwitcher : public ZControlValue {
 public:
  ZSwitcher(ZControl* parent, const ZString& name, ZValueHolder value = {});

  uint8_t GetExpandFlags() override { return ZExpand::X; }
  bool ProcessInput(const ZSystemEvent& event) override;
  bool PreviewInput(ZControl* child, const ZSystemEvent& event) override;
  ZCursorChoice GetCursor(ZPoint at) override;
  void GetUsageHelp(ZXMLItem& item) const override;
  bool HasHelp() const override { return true; }

 private:
  void AddArrow(const ZString& name, ZStdIcon icon, int direction);
  /// One whole step or item, without wrapping.
  void Switch(int direction);
};
