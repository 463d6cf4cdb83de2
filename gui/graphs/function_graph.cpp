#include "gui/graphs/function_graph.h"

#include <algorithm>
#include <cmath>

#include "core/base/rounding.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"

void ZFunctionGraph::Paint(ZGraphEditor& editor, ZDrawer& drawer) {
  const ZRect& area = editor.GetGraphArea();
  const ZClipScope scope(drawer, area);
  const ZRect clip = drawer.GetClipRect();
  if (clip.IsEmpty()) return;
  Prepare(editor, drawer);

  const ZGraphMapping mapping = GetMapping(editor);
  const double width = GetCurveWidth(drawer) * (ThickLine ? 1.35 : 1);
  // The curve moves by up to half a pixel so that the base value lies on its grid line, where a flat curve is sharp.
  const double baseRow = RoundedHalfUp(mapping.ToPixelY(BaseValue)), shift = baseRow - mapping.ToPixelY(BaseValue);
  // Columns beside the clip rectangle count too: their line reaches into it.
  const int reach = static_cast<int>(width) + 2;
  points.clear();
  for (int x = std::max(clip.left - reach, area.left); x <= std::min(clip.right + reach, area.right); ++x) {
    const double value = ValueAt(mapping.ToValueX(x));
    const double shown = std::isnan(value) ? BaseValue : std::max(std::min(value, Ranges.MaxY), Ranges.MinY);
    points.push_back({double(x), mapping.ToPixelY(shown) + shift});
  }

  const ZColor color = GetColor(drawer);
  if (DrawFill) drawer.FillCurve(points, baseRow, Faded(color, FillAlpha), ZColorOp::Alphablend);
  if (!DrawLine) return;
  if (Dashed)
    StrokeDashes(drawer, area.left, width, color);
  else
    drawer.StrokeCurve(points, width, color, ZColorOp::Alphablend);
}

/// Dashes count from the area's left edge, so that they meet when only a part is painted.
void ZFunctionGraph::StrokeDashes(ZDrawer& drawer, int left, double width, ZColor color) const {
  const int period = drawer.ScaleX(10), dash = drawer.ScaleX(6);
  const auto isInDash = [&](ZGraphPoint point) { return (static_cast<int>(point.x) - left) % period <= dash; };
  for (auto from = points.begin(); from != points.end();) {
    from = std::find_if(from, points.end(), isInDash);
    const auto to = std::find_if_not(from, points.end(), isInDash);
    drawer.StrokeCurve({from, to}, width, color, ZColorOp::Alphablend);
    from = to;
  }
}
