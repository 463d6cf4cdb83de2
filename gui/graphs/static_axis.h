#pragma once

#include "gui/base/control.h"

class ZAxisRenderer;

/// Shows the labels of an axis with their tick marks: horizontally when it is wider than high, else vertically.
class ZStaticAxis : public ZControl {
 public:
  ZStaticAxis(ZControl* parent, const ZString& name, const ZAxisRenderer* renderer = nullptr);

  const ZAxisRenderer* Renderer;  // not owned; null paints nothing
  int LabelSpacing = 10;          // the least gap between labels; pixels at 100 %
  bool ShowTicks = true;
  bool TicksOnOtherSide = false;  // at the top or left edge instead of the bottom or right one
  int TickLength = 2;

  ZPoint GetMinimalContentSize() override;
  void Paint(ZDrawer& drawer) override;
};
