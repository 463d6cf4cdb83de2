#pragma once

#include "gui/widgets/dragged_value.h"

/// A small arrow that points at the value's position, for use beside the axis of a graph or a meter.
class ZArrowSlider : public ZDraggedValue {
 public:
  /// The edge that the arrow points at and moves along. Values grow to the right and upwards.
  enum class Edge { Left, Top, Right, Bottom };

  ZArrowSlider(ZControl* parent, const ZString& name, ZValueHolder value = {});

  Edge Orientation = Edge::Top;

  ZPoint GetMinimalContentSize() override { return {}; }
  uint8_t GetExpandFlags() override { return DragsHorizontally() ? ZExpand::X : ZExpand::Y; }
  void Paint(ZDrawer& drawer) override;
  void GetUsageHelp(ZXMLItem& item) const override;

 protected:
  bool DragsHorizontally() const override { return Orientation != Edge::Left && Orientation != Edge::Right; }
};
