#pragma once

#include "gui/base/control.h"
#include "gui/base/styled_controls.h"

/// Shows how far a long operation has come, as a bar and as a percentage.
class ZProgressBar : public ZControl, public ZStyledValue {
 public:
  ZProgressBar(ZControl* parent, const ZString& name, double minimum = 0, double maximum = 100);

  double GetMinimum() const { return minimum; }
  double GetMaximum() const { return maximum; }
  double GetPosition() const { return position; }
  /// Does not clamp. Ignores a position that is not finite.
  void SetPosition(double position);
  /// Ignored unless all three are finite.
  void SetRange(double minimum, double maximum, double position);

  /// 0 at the minimum and 1 at the maximum, not clamped. An empty range gives 1.
  double GetRelativePosition(double position) const;
  double GetRelativeValue() const { return GetRelativePosition(position); }

  Range GetStyledRange() const override;
  void LoadFromXml(const ZXMLItem& item) override;
  ZPoint GetMinimalContentSize() override;
  uint8_t GetExpandFlags() override { return ZExpand::X; }
  void Paint(ZDrawer& drawer) override;
  void GetUsageHelp(ZXMLItem& item) const override;
  bool HasHelp() const override { return true; }

 private:
  double minimum, maximum, position;
};
