#pragma once

#include "gui/graphs/graph.h"

class ZAreas;

/// Shows the named frequency areas of an equalizer as translucent rectangles. They are edited in ZAreasWindow.
class ZAreasGraph : public ZGraph {
 public:
  /// The areas outlive the graph.
  explicit ZAreasGraph(ZAreas& areas) : areas(areas) {}

  ZGraphRanges GetRanges() const override;
  void PaintGround(ZGraphEditor& editor, ZDrawer& drawer) override;
  void Paint(ZGraphEditor& editor, ZDrawer& drawer) override;
  std::vector<ZRect> GetTextBoxes(const ZGraphEditor& editor, const ZDrawer& drawer) const override;

 private:
  ZAreas& areas;
};
