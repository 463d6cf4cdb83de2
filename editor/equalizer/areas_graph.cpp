/*
 * Draws the enabled frequency areas of an equalizer in two passes: the fills in PaintGround, the
 * outlines and names in Paint. GetShownAreas copies the settings and turns rows and frequencies
 * into pixel rectangles with colours. Both passes and GetTextBoxes start from it, so they agree on
 * where everything lies. Nothing is kept between calls, so a change of the settings or the zoom
 * shows at the next painting.
 */
#include "editor/equalizer/areas_graph.h"

#include "core/base/rounding.h"
#include "editor/equalizer/band_ranges.h"
#include "gfx/text_layout.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"
#include "plugin/equalizer/areas.h"

namespace {

// Shared by Paint and GetTextBoxes; with different flags the reported boxes would no longer match
// the drawn names.
constexpr uint8_t NameFlags = ZTextFlags::Center | ZTextFlags::Top;

// An area ready to draw. `place` may reach beyond the graph, so the painting methods clip to the
// graph area.
struct ShownArea {
  ZString name;
  ZRect place;
  ZColor fill, outline;
};

std::vector<ShownArea> GetShownAreas(const ZAreas& areas, const ZRect& area, const ZGraphMapping& mapping,
                                     const ZDrawer& drawer) {
  ZAreaSettings settings = areas.Copy();
  // Disabled areas go first, so that they do not widen the range of rows that is stretched over
  // the graph below.
  std::erase_if(settings.items, [](const ZAreaSettings::Item& item) { return !item.enabled; });
  int firstRow = INT_MAX, endRow = 0;
  for (const auto& item : settings.items) {
    firstRow = std::min(firstRow, item.row);
    endRow = std::max(endRow, item.row + item.height);
  }
  // With areas from row 2 up to edge 5 in a graph 301 pixels high, the pitch is 300 / 3 = 100.
  // Without any enabled area the difference is negative, and the lower bound of 1 keeps the
  // divisor positive.
  const double pitch = settings.maximizeRows ? double(area.Height() - 1) / std::max(endRow - firstRow, 1)
                                             : drawer.ScaleY(settings.rowHeight);
  const auto edgeOfRow = [&](int row) {
    // Mirrors the edge within the used rows: with edges 2 to 5, edge 2 becomes 5 and 3 becomes 4.
    if (settings.invertRows) row = endRow + firstRow - row;
    // The product is rounded, not the pitch, so errors do not add up and neighbouring rows share
    // an edge: a pitch of 10.4 gives 0, 10, 21, 31.
    const int offset = RoundHalfUp((settings.maximizeRows ? row - firstRow : row) * pitch);
    return settings.fromTop ? area.top + offset : area.bottom - offset;
  };
  const int alpha = static_cast<int>(settings.alpha * 255);
  std::vector<ShownArea> shown;
  for (const auto& item : settings.items) {
    ZColor outline = GetShade(item.color, 180);  // well apart from the area in brightness
    outline.alpha = static_cast<uint8_t>(alpha);
    // Which of the two corners is the upper one depends on fromTop and invertRows.
    shown.push_back({item.name,
                     RectBetween({RoundHalfUp(mapping.ToPixelX(item.minimum)), edgeOfRow(item.row)},
                                 {RoundHalfUp(mapping.ToPixelX(item.maximum)), edgeOfRow(item.row + item.height)}),
                     Faded(item.color, alpha), outline});
  }
  return shown;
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
  const ZRect& area = editor.GetGraphArea();
  std::vector<ZRect> boxes;
  for (const ShownArea& shown : GetShownAreas(areas, area, GetMapping(editor), drawer)) {
    const ZRect inside = GetNameArea(shown.place, area);
    if (inside.IsEmpty()) continue;
    ZPlainText name(GetSmallFont(drawer), shown.name);
    const ZTextLayout layout(name, inside, NameFlags);
    const int left = (inside.left + inside.right - layout.widestLine) / 2;
    boxes.push_back(ZRect::FromSize({left, inside.top}, {layout.widestLine, layout.totalHeight}).Intersect(inside));
  }
  return boxes;
}

void ZAreasGraph::PaintGround(ZGraphEditor& editor, ZDrawer& drawer) {
  const ZRect& area = editor.GetGraphArea();
  const ZClipScope clip(drawer, area);
  for (const ShownArea& shown : GetShownAreas(areas, area, GetMapping(editor), drawer))
    drawer.FillRectangle(shown.place, shown.fill, ZColorOp::Alphablend);
}

void ZAreasGraph::Paint(ZGraphEditor& editor, ZDrawer& drawer) {
  const ZRect& area = editor.GetGraphArea();
  const ZClipScope clip(drawer, area);
  // Stands for what lies under the fills. Mixed with a fill by its alpha, it approximates the
  // colour behind the name, and the name is drawn in contrast to that.
  const ZColor ground = GetContrastColor(drawer, drawer.GetStyleColor(ZStdColor::Text));
  for (const ShownArea& shown : GetShownAreas(areas, area, GetMapping(editor), drawer)) {
    drawer.Rectangle(shown.place, shown.outline, ZColorOp::Alphablend);
    if (const ZRect inside = GetNameArea(shown.place, area); !inside.IsEmpty())
      drawer.AlignedTextOut(GetSmallFont(drawer), inside, shown.name, NameFlags,
                            GetContrastColor(drawer, Mix(ground, shown.fill, shown.fill.alpha)), ZColorOp::Alphablend);
  }
}
