/*
 * Converts between graph units and pixels, and holds what graphs share: their tie to an editor,
 * visibility and colour. A mapping combines a graph's ranges with the editor's normalized view
 * once, into one linear axis each for x and y. The editor pointer may be null, so what needs an
 * editor tests it first.
 */
#include "gui/graphs/graph.h"

#include <cmath>

#include "core/base/exception.h"
#include "core/base/rounding.h"
#include "core/xml/xml_item.h"
#include "gfx/drawer.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"

// Both factors are kept because either direction may be degenerate: an empty range puts all values
// on the first pixel, and an axis of one pixel reads as `from`.
ZGraphMapping::Axis::Axis(double from, double to, int firstPixel, int lastPixel)
    : from(from),
      origin(firstPixel),
      scale(to != from ? (lastPixel - firstPixel) / (to - from) : 0),
      unit(lastPixel != firstPixel ? (to - from) / (lastPixel - firstPixel) : 0) {}

double ZGraphMapping::Axis::ToPixel(double value) const {
  constexpr double FarOutside = 1e8;
  const double offset = (value - from) * scale;
  // NaN would pass through the clamp, so it is caught first; it also arises from an infinite value
  // on an empty range.
  return std::isnan(offset) ? origin : origin + std::clamp(offset, -FarOutside, FarOutside);
}

ZGraphMapping::ZGraphMapping(const ZGraphRanges& ranges, const ZGraphRanges& view, const ZRect& area)
    : x(ranges.At({view.MinX, 0}).x, ranges.At({view.MaxX, 0}).x, area.left, area.right),
      y(ranges.At({0, view.MinY}).y, ranges.At({0, view.MaxY}).y, area.bottom, area.top) {}

ZPoint ZGraphMapping::ToNearestPixel(ZGraphPoint value) const {
  // Hosts keep values with 32 bits. One in the middle between two pixels must not change its side for that.
  constexpr double HostsRounding = 1e-3;
  // 10.4996 thus gives 11, just as 10.5 does.
  return {RoundHalfUp(ToPixelX(value.x) + HostsRounding), RoundHalfUp(ToPixelY(value.y) + HostsRounding)};
}

ZGraph::~ZGraph() {
  // Otherwise the editor would keep a pointer to a destroyed graph.
  if (editor) editor->RemoveGraph(*this);
}

void ZGraph::Invalidate() const {
  if (editor) editor->Invalidate();
}

void ZGraph::Show(bool show) {
  // The flag is set even without an editor; only the steps below need one.
  if (std::exchange(Visible, show) == show || !editor) return;
  if (editor->GetHeldGraph() == this) editor->CancelPress();
  Invalidate();
}

ZColor ZGraph::GetColor(const ZDrawer& drawer) const {
  ZColor color = OwnColor.alpha != 0 ? AdaptToGround(drawer, OwnColor) : drawer.GetStyleColor(ColorIndex);
  // Fading costs a light curve on a dark ground more contrast than a dark one on a light ground.
  const float opacity = HasDarkGround(drawer) ? std::sqrt(Opacity) : Opacity;
  // On a dark ground an opacity of 0.25 counts as 0.5, so an alpha of 255 becomes about 128.
  color.alpha = std::max<uint8_t>(ToInteger<uint8_t>(color.alpha * opacity), 1);
  return color;
}

ZGraphMapping ZGraph::GetMapping(const ZGraphEditor& editor) const {
  return {GetRanges(), editor.GetView(), editor.GetGraphArea()};
}

void ZGraph::AddHelpItem(ZXMLItem& help, const char* markup) {
  help.AddSubItem("controlitem").text = Translate(markup);
}
