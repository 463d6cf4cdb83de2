#pragma once

#include <cmath>

#include "gui/base/control.h"

class ZButton;

/// A readout or a title of a meter: centred, and without the margins for which meters are too narrow.
ZSharedContent MeterText(const ZString& text);

/// A bar of equal segments with coloured ranges over a faint ground. It stands upright unless it is wider than high.
class ZBarMeter : public ZControl {
 public:
  /// One of the style's colours, or a fixed one.
  using Color = std::variant<ZStdColor, ZColor>;
  /// When both ends are equal it shows one segment: a peak marker.
  struct Range {
    double from = 0, to = 0;
    Color color = ZStdColor::Shape;
    double threshold = INFINITY;  // the part above it has the second colour
    Color colorAbove = ZStdColor::Red;
    bool operator==(const Range&) const = default;
  };
  enum class LabelPlace { None, Beside, Below };

  /// `labelSize` is the least width of a label beside the bar, or the least height of one below it.
  ZBarMeter(ZControl* parent, const ZString& name, LabelPlace label = LabelPlace::None,
            ZStdFont labelFont = ZStdFont::Small, int labelSize = 32);

  double Minimum = 0, Maximum = 1;
  int SegmentSize = 4;  // a segment and its gap of one pixel, at 100 %
  ZEvent<ZOnNotifyParams> OnLabelClick;

  /// Later ranges are drawn over earlier ones. Repaints when they differ from the present ones.
  void SetRanges(std::vector<Range> ranges);
  const std::vector<Range>& GetRanges() const { return ranges; }
  /// Does nothing without a label.
  void SetText(const ZString& text);

  ZPoint GetMinimalContentSize() override { return {ScaleX(10), ScaleY(10)}; }
  uint8_t GetExpandFlags() override { return ZExpand::Both; }
  void Paint(ZDrawer& drawer) override;

 private:
  void DrawSegments(ZDrawer& drawer, double from, double to, ZColor color) const;

  std::vector<Range> ranges;
  ZButton* label = nullptr;
};
