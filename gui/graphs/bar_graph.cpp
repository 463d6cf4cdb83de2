#include "gui/graphs/bar_graph.h"

#include <cmath>

#include "core/base/rounding.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"

namespace {

constexpr int NarrowestBar = 2;  // pixels

/// Bars share out whole pixels, so their mapping spans the area from edge to edge, not from pixel centre to centre.
struct BarGeometry {
  BarGeometry(const ZBarGraph& graph, const ZGraphEditor& editor, size_t count)
      : area(editor.GetGraphArea()),
        mapping({0, double(count), graph.Minimum, graph.Maximum}, editor.GetView(),
                {area.left, area.top - 1, area.right + 1, area.bottom}) {}

  bool IsUsable() const { return mapping.ToPixelX(1) - mapping.ToPixelX(0) >= NarrowestBar; }
  /// The bar that is painted in a column is the one that covers the column's right edge.
  int GetIndex(int column) const { return ToInteger<int>(std::floor(mapping.ToValueX(column + 1 - 1e-6))); }
  int GetLeft(size_t index) const { return ToInteger<int>(std::floor(mapping.ToPixelX(double(index)) + 1e-9)); }
  int GetRow(double value) const {
    return std::clamp(ToInteger<int>(std::ceil(mapping.ToPixelY(value))), area.top, area.bottom);
  }

  const ZRect area;
  const ZGraphMapping mapping;
};

}  // namespace

int ZBarGraph::CountFittingBars(const ZRect& area) {
  return std::max((area.Width() - 1) / NarrowestBar, 1);
}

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
  const ZPoint point = editor.ToControl(event);
  // Kept also while nothing is drawn: a stroke may begin beside the graph.
  const ZPoint before = moves || draws || resets ? std::exchange(lastPointer, point) : point;
  if (!(draws || resets) || !GetValues || !SetValue) return false;
  // Beside the area lie the bars that are out of view.
  if (!moves && (point.x < editor.GetGraphArea().left || point.x > editor.GetGraphArea().right)) return false;
  const auto count = static_cast<int>(GetValues().size());
  const BarGeometry geometry(*this, editor, static_cast<size_t>(count));
  if (!geometry.IsUsable()) return false;

  const ZGraphMapping mapping = GetMapping(editor);
  const auto set = [&](int index, double row) {
    if (index < 0 || index >= count) return;
    SetValue(index, draws ? std::clamp(mapping.ToValueY(row), Minimum, Maximum) : Base);
    OnChange.Post(GlobalEventProcessor, {{nullptr, this}, index});
  };
  // A fast stroke passes over bars between two events. They get the heights on the line from one to the other.
  const int index = geometry.GetIndex(point.x), from = moves ? geometry.GetIndex(before.x) : index;
  for (int i = std::max(std::min(index, from) + 1, 0); i < std::min(std::max(index, from), count); ++i)
    set(i, std::lerp(before.y, point.y, double(i - from) / (index - from)));
  set(index, point.y);
  Invalidate();
  return true;
}

void ZBarGraph::GetHelpText(ZXMLItem& help) const {
  AddHelpItem(help,
              "<control>Left mouse button</control> draws the values, <control>right mouse button</control> resets "
              "them.");
}
