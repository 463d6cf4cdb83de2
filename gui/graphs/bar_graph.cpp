#include "gui/graphs/bar_graph.h"

#include <cmath>

#include "core/base/rounding.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"

namespace {

/// Bars share out whole pixels, so their mapping spans the area from edge to edge, not from pixel centre to centre.
struct BarGeometry {
  BarGeometry(const ZBarGraph& graph, const ZGraphEditor& editor, size_t count)
      : area(editor.GetGraphArea()),
        mapping({0, double(count), graph.Minimum, graph.Maximum}, editor.GetView(),
                {area.left, area.top - 1, area.right + 1, area.bottom}) {}

  bool IsUsable() const { return mapping.ToPixelX(1) - mapping.ToPixelX(0) >= 2; }
  int GetLeft(size_t index) const { return ToInteger<int>(std::floor(mapping.ToPixelX(double(index)) + 1e-9)); }
  int GetRow(double value) const {
    return std::clamp(ToInteger<int>(std::ceil(mapping.ToPixelY(value))), area.top, area.bottom);
  }

  const ZRect area;
  const ZGraphMapping mapping;
};

}  // namespace

void ZBarGraph::Paint(ZGraphEditor& editor, ZDrawer& drawer) {
  const auto values = GetValues ? GetValues() : std::span<const float>();
  const BarGeometry geometry(*this, editor, values.size());
  if (!geometry.IsUsable()) return;

  const ZClipScope clip(drawer, geometry.area);
  const ZColor color = GetColor(drawer);
  for (size_t i = 0; i < values.size(); ++i) {
    const double value = std::isnan(values[i]) ? Base : values[i];
    const ZRect bar = RectBetween({geometry.GetLeft(i), geometry.GetRow(Base)},
                                  {geometry.GetLeft(i + 1) - 1, geometry.GetRow(value)});
    drawer.FillRectangle(bar, Faded(color, i % 2 == 0 ? 100 : 80), ZColorOp::Alphablend);
    if (Active) drawer.Rectangle(bar, color, ZColorOp::Alphablend);
  }
}

bool ZBarGraph::ProcessInput(ZGraphEditor& editor, const ZSystemEvent& event) {
  const bool moves = event.Type == ZSystemEvent::MouseMove;
  const bool draws = event.Type == ZSystemEvent::LeftDown || (moves && editor.LeftPressed);
  const bool resets = event.Type == ZSystemEvent::RightDown || (moves && editor.RightPressed);
  if (!(draws || resets) || !GetValues || !SetValue) return false;
  const size_t count = GetValues().size();
  const BarGeometry geometry(*this, editor, count);
  if (!geometry.IsUsable()) return false;

  // The bar that is painted in a column is the one that covers the column's right edge.
  const ZPoint point = editor.ToControl(event);
  const int index = ToInteger<int>(std::floor(geometry.mapping.ToValueX(point.x + 1 - 1e-6)));
  if (index < 0 || static_cast<size_t>(index) >= count) return true;
  SetValue(index, draws ? std::clamp(GetMapping(editor).ToValueY(point.y), Minimum, Maximum) : Base);
  OnChange.Post(GlobalEventProcessor, {{nullptr, this}, index});
  Invalidate();
  return true;
}
