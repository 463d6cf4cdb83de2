#include "gui/graphs/function_graph.h"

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
  const double width = GetCurveWidth(drawer) * (ThickLine ? 2 : 1);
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
  if (DrawLine) drawer.StrokeCurve(points, width, color, ZColorOp::Alphablend);
}
