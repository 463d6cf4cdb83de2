#include "editor/equalizer/areas_graph.h"

#include "core/base/rounding.h"
#include "editor/equalizer/band_ranges.h"
#include "gfx/text_layout.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"
#include "plugin/equalizer/areas.h"

namespace {

constexpr uint8_t NameFlags = ZTextFlags::Center | ZTextFlags::Top;

ZAreaSettings CopyShown(const ZAreas& areas) {
  ZAreaSettings settings = areas.Copy();
  std::erase_if(settings.items, [](const ZAreaSettings::Item& item) { return !item.enabled; });
  return settings;
}

/// The rectangles of the areas.
std::vector<ZRect> PlaceAreas(const ZAreaSettings& settings, const ZRect& area, const ZGraphMapping& mapping,
                              const ZDrawer& drawer) {
  int firstRow = INT_MAX, endRow = 0;
  for (const auto& item : settings.items) {
    firstRow = std::min(firstRow, item.row);
    endRow = std::max(endRow, item.row + item.height);
  }
  const double pitch = settings.maximizeRows ? double(area.Height() - 1) / std::max(endRow - firstRow, 1)
                                             : drawer.ScaleY(settings.rowHeight);
  const auto edgeOfRow = [&](int row) {
    if (settings.invertRows) row = endRow + firstRow - row;
    const int offset = RoundHalfUp((settings.maximizeRows ? row - firstRow : row) * pitch);
    return settings.fromTop ? area.top + offset : area.bottom - offset;
  };
  std::vector<ZRect> places;
  for (const auto& item : settings.items)
    places.push_back(RectBetween({RoundHalfUp(mapping.ToPixelX(item.minimum)), edgeOfRow(item.row)},
                                 {RoundHalfUp(mapping.ToPixelX(item.maximum)), edgeOfRow(item.row + item.height)}));
  return places;
}

/// In the part that can be seen, so the name stays in view when the graph is zoomed; and above the middle, where the
/// curve and the markers stand.
ZRect GetNameArea(const ZRect& place, const ZRect& area) {
  return place.Intersect(area).Grown(-1);
}

}  // namespace

ZGraphRanges ZAreasGraph::GetRanges() const {
  return BandRanges;
}

std::vector<ZRect> ZAreasGraph::GetTextBoxes(const ZGraphEditor& editor, const ZDrawer& drawer) const {
  const ZAreaSettings settings = CopyShown(areas);
  const ZRect& area = editor.GetGraphArea();
  std::vector<ZRect> boxes = PlaceAreas(settings, area, GetMapping(editor), drawer);
  for (size_t i = 0; i < boxes.size(); i++) {
    const ZRect inside = boxes[i] = GetNameArea(boxes[i], area);
    if (inside.IsEmpty()) continue;
    ZPlainText name(GetSmallFont(drawer), settings.items[i].name);
    const ZTextLayout layout(name, inside, NameFlags);
    const int left = (inside.left + inside.right - layout.widestLine) / 2;
    boxes[i] = ZRect::FromSize({left, inside.top}, {layout.widestLine, layout.totalHeight}).Intersect(inside);
  }
  return boxes;
}

void ZAreasGraph::PaintAreas(ZGraphEditor& editor, ZDrawer& drawer, bool isGround) const {
  const ZAreaSettings settings = CopyShown(areas);
  const ZRect& area = editor.GetGraphArea();
  const std::vector<ZRect> places = PlaceAreas(settings, area, GetMapping(editor), drawer);
  const ZClipScope clip(drawer, area);
  const int alpha = static_cast<int>(settings.alpha * 255);
  const ZColor ground = GetContrastColor(drawer, drawer.GetStyleColor(ZStdColor::Text));
  for (size_t i = 0; i < places.size(); i++) {
    const ZAreaSettings::Item& item = settings.items[i];
    ZColor outline = GetShade(item.color, 180);  // well apart from the area in brightness
    outline.alpha = static_cast<uint8_t>(alpha);
    const ZColor fill = Faded(item.color, alpha);
    if (isGround) {
      drawer.FillRectangle(places[i], fill, ZColorOp::Alphablend);
      continue;
    }
    drawer.Rectangle(places[i], outline, ZColorOp::Alphablend);
    if (const ZRect inside = GetNameArea(places[i], area); !inside.IsEmpty())
      drawer.AlignedTextOut(GetSmallFont(drawer), inside, item.name, NameFlags,
                            GetContrastColor(drawer, Mix(ground, fill, fill.alpha)), ZColorOp::Alphablend);
  }
}
