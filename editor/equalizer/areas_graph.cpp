#include "editor/equalizer/areas_graph.h"

#include "core/base/rounding.h"
#include "editor/equalizer/band_ranges.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"
#include "plugin/equalizer/areas.h"

ZGraphRanges ZAreasGraph::GetRanges() const {
  return BandRanges;
}

void ZAreasGraph::Paint(ZGraphEditor& editor, ZDrawer& drawer) {
  ZAreaSettings settings = areas.Copy();
  std::erase_if(settings.items, [](const ZAreaSettings::Item& item) { return !item.enabled; });
  if (settings.items.empty()) return;

  int firstRow = INT_MAX, endRow = 0;
  for (const auto& item : settings.items) {
    firstRow = std::min(firstRow, item.row);
    endRow = std::max(endRow, item.row + item.height);
  }
  const ZRect& area = editor.GetGraphArea();
  const double pitch = settings.maximizeRows ? double(area.Height() - 1) / std::max(endRow - firstRow, 1)
                                             : drawer.ScaleY(settings.rowHeight);
  const auto edgeOfRow = [&](int row) {
    if (settings.invertRows) row = endRow + firstRow - row;
    const int offset = RoundHalfUp((settings.maximizeRows ? row - firstRow : row) * pitch);
    return settings.fromTop ? area.top + offset : area.bottom - offset;
  };

  const ZClipScope clip(drawer, area);
  const ZGraphMapping mapping = GetMapping(editor);
  const int alpha = static_cast<int>(settings.alpha * 255);
  for (const auto& item : settings.items) {
    const ZRect rect = RectBetween({RoundHalfUp(mapping.ToPixelX(item.minimum)), edgeOfRow(item.row)},
                                   {RoundHalfUp(mapping.ToPixelX(item.maximum)), edgeOfRow(item.row + item.height)});
    ZColor outline = GetShade(item.color, 180);  // well apart from the area in brightness
    outline.alpha = static_cast<uint8_t>(alpha);
    drawer.FillRectangle(rect, Faded(item.color, alpha), ZColorOp::Alphablend);
    drawer.Rectangle(rect, outline, ZColorOp::Alphablend);
    // In the part that can be seen, so the name stays in view when the graph is zoomed; and above the middle, where the
    // curve and the markers stand.
    const ZRect inside = rect.Intersect(area).Grown(-1);
    if (!inside.IsEmpty())
      drawer.AlignedTextOut(GetSmallFont(drawer), inside, item.name, ZTextFlags::Center | ZTextFlags::Top, outline,
                            ZColorOp::Alphablend);
  }
}
