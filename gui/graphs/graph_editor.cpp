/*
 * Keeps the visible part of a 0 to 1 square and passes it to a list of graphs that the editor
 * doesn't own. The zoomers hold the position and size of the view; SetView, ZoomAt and LoadState
 * go through them, and UpdateTransforms then derives the view and tells the graphs. A new
 * placement finds the graph area inside the margins before it does the same, because pixels are
 * mapped through both the view and the area. Graphs and editor point at each other, and inserting
 * and removing keep both ends in step.
 */
#include "gui/graphs/graph_editor.h"

#include <algorithm>
#include <cmath>

#include "core/text/formatter.h"
#include "core/values/unit_text.h"
#include "core/xml/xml_item.h"
#include "gfx/text_layout.h"
#include "gui/base/style.h"
#include "gui/graphs/axis_renderer.h"
#include "gui/layouts/corner_layout.h"
#include "gui/widgets/usage_help.h"
#include "gui/widgets/zoomer.h"

namespace {

constexpr double SmallestView = 1e-8;

// The name holds the place in the list, so a saved state finds its graph again only if the graphs
// are in the same order when it is loaded.
ZString GetStateName(size_t index) {
  return Format("graph{0}", static_cast<int>(index));
}

}  // namespace

ZString FormatSignedDecibels(double decibels) {
  return Format("{+0.2} dB", decibels);
}

ZGraphEditor::ZGraphEditor(ZControl* parent, const ZString& name)
    : ZControl(parent, name),
      ZoomerX(Add<ZZoomer>("ZoomerX", ZOrientation::Horizontal, 0, 1, ZZoomerButtons::All, SmallestView)),
      ZoomerY(Add<ZZoomer>("ZoomerY", ZOrientation::Vertical, 0, 1, ZZoomerButtons::All, SmallestView)) {
  auto& layout = AddLayout<ZLayoutCorner>();
  layout.Place(ZoomerX, ZLayoutCornerTarget::Bottom);
  layout.Place(ZoomerY, ZLayoutCornerTarget::Right);
  for (ZZoomer* zoomer : {&ZoomerX, &ZoomerY})
    zoomer->OnNotify.AddHandler(this, [this](auto&) { UpdateViewFromZoomers(); });
}

ZGraphEditor::~ZGraphEditor() {
  // The graphs may live longer than the editor, so none may keep a pointer to it.
  for (ZGraph* graph : graphs) graph->editor = nullptr;
  LetGo();
}

void ZGraphEditor::InsertGraph(int index, ZGraph& graph, bool takeRanges) {
  // A graph is in one editor at most. Inserting it again into the same one moves it, and the index
  // then counts in the list without it.
  if (graph.editor) graph.editor->RemoveGraph(graph);
  // The clamp is what lets AddGraph pass INT_MAX to append; a negative index inserts at the front.
  graphs.insert(graphs.begin() + std::clamp(index, 0, static_cast<int>(graphs.size())), &graph);
  graph.editor = this;
  graph.UpdateTransform(*this);
  if (takeRanges && graphs.size() == 1) Extent = graph.GetRanges();
  Invalidate();
}

void ZGraphEditor::RemoveGraph(ZGraph& graph) {
  if (std::erase(graphs, &graph) == 0) return;
  graph.editor = nullptr;
  // Without this, held would still point to a graph that its owner may destroy next.
  if (held == &graph) LetGo();
  Invalidate();
}

void ZGraphEditor::EnableZoom(bool horizontal, bool vertical) {
  // Visibility is also the switch: ZoomAt, the gestures and the keys ask the zoomers whether they
  // are visible.
  ZoomerX.SetVisible(horizontal);
  ZoomerY.SetVisible(vertical);
}

void ZGraphEditor::SetView(const ZGraphRanges& next) {
  ZoomerX.SetRange(0, 1, next.MinX, next.MaxX - next.MinX);
  // The zoomer counts from the top, so its position is the distance of MaxY from 1. A view from
  // 0.2 to 0.5 gives position 0.5 and page size 0.3, which UpdateTransforms turns back into top
  // 0.5 and bottom 0.2.
  ZoomerY.SetRange(0, 1, 1 - next.MaxY, next.MaxY - next.MinY);
  // Read back rather than copied from `next`, so the view agrees with what the zoomers made of the
  // range.
  UpdateViewFromZoomers();
}

void ZGraphEditor::ZoomAt(ZPoint point, bool inwards) {
  const ZGraphPoint at = GetViewMapping().ToValue(point);
  const auto zoom = inwards ? &ZZoomer::ZoomInAt : &ZZoomer::ZoomOutAt;
  // A direction whose zoomer is hidden keeps its range.
  if (ZoomerX.IsVisible()) (ZoomerX.*zoom)(at.x, false);
  if (ZoomerY.IsVisible()) (ZoomerY.*zoom)(1 - at.y, false);
  UpdateViewFromZoomers();
}

void ZGraphEditor::UpdateViewFromZoomers() {
  UpdateTransforms();
  Invalidate();
}

void ZGraphEditor::UpdateTransforms() {
  const double left = ZoomerX.GetPosition(), top = 1 - ZoomerY.GetPosition();
  view = {left, left + ZoomerX.GetPageSize(), top - ZoomerY.GetPageSize(), top};
  for (ZGraph* graph : graphs) graph->UpdateTransform(*this);
}

int ZGraphEditor::GetTextMargin(const Axis& axis, int least, int gap) const {
  if (!axis.ShowTexts) return ScaleX(5);
  int widest = 0;
  if (axis.Renderer)
    for (const ZAxisLabel& label : axis.Renderer->Labels)
      widest = std::max(widest, MeasureText(*GetStyle().GetFont(ZStdFont::Small, this), label.text).x);
  // With `least` 41 and `gap` 3 at 100 %, a widest text of 50 pixels gives 53, while one of 30
  // gives 33 and so the margin stays at 41.
  return std::max(ScaleX(least), widest + ScaleX(gap));
}

ZRect ZGraphEditor::GetMargins() const {
  // Four distances in the order left, top, right, bottom, not the corners of a rectangle.
  return {GetTextMargin(AxisY, 41, 3), ScaleY(5), GetTextMargin(AxisYRight, 44, 5), ScaleY(AxisX.ShowTexts ? 17 : 5)};
}

ZRect ZGraphEditor::GetOverlayRect() const {
  const int right = AxisYRight.ShowTexts ? area.right + ScaleX(2) : ClientRect.right;
  return {area.left - ScaleX(2), ClientRect.top, right, area.bottom + ScaleY(2)};
}

ZRect ZGraphEditor::GetInputArea() const {
  constexpr int MarkerRadius = 9;
  return area.Grown(ScaleX(MarkerRadius));
}

ZPoint ZGraphEditor::GetMinimalContentSize() {
  const ZRect margins = GetMargins();
  return {ScaleX(AxisX.LabelSpacing) + margins.left + margins.right, ScaleY(30) + margins.top + margins.bottom};
}

ZPoint ZGraphEditor::GetContentSize() {
  return GetMinimalContentSize() + ZPoint{ScaleX(96), ScaleY(96)};
}

void ZGraphEditor::UpdatePlacement() {
  ZControl::UpdatePlacement();
  const ZRect margins = GetMargins();
  area = {ClientRect.left + margins.left, ClientRect.top + margins.top, ClientRect.right - margins.right,
          ClientRect.bottom - margins.bottom};
  // Comes last because the mapping between values and pixels uses the new area.
  UpdateTransforms();
}

void ZGraphEditor::Actualise() {
  UpdateLayout();
  UpdateTransforms();
}

double ZGraphEditor::Snap(const std::vector<double>& values, double position) {
  if (values.empty()) return position;
  // The ends always count as lines, so the search starts from the closer one.
  double nearest = position < 0.5 ? 0 : 1;
  for (const double value : values) {
    const double gain = std::abs(nearest - position) - std::abs(value - position);
    // On a tie the larger value wins, whatever the order of the list. With 0.25 and 0.5, the
    // position 0.375 is 0.125 from both and snaps to 0.5.
    if (gain > 0 || (gain == 0 && value > nearest)) nearest = value;
  }
  return nearest;
}

ZString ZGraphEditor::FormatValueX(double value) const {
  return formatX ? formatX(value) : FormatPercents(value);
}

ZString ZGraphEditor::FormatValueY(double value) const {
  return formatY ? formatY(value) : FormatPercents(value);
}

ZString ZGraphEditor::FormatValueYRight(double value) const {
  return formatYRight ? formatYRight(value) : FormatPercents(value);
}

ZString ZGraphEditor::FormatPoint(ZGraphPoint point) const {
  return formatPoint ? formatPoint(point) : FormatValueX(point.x) + "\n" + FormatValueY(point.y);
}

void ZGraphEditor::GetUsageHelp(ZXMLItem& item) const {
  ZControl::GetUsageHelp(item);
  WriteUsageHelp(item, "Graph editor", "Graph editor will show and edit one or more graphs.");
  if (ZoomerX.IsVisible() || ZoomerY.IsVisible())
    ZGraph::AddHelpItem(item,
                        "<control>Zoomers</control> below and on the right control zoom and position of the view.");
  // Navigate begins its gestures only if both directions can be zoomed.
  if (ZoomerX.IsVisible() && ZoomerY.IsVisible()) {
    ZGraph::AddHelpItem(item,
                        "<control>Mouse wheel</control> zooms in or out. Alternatively you can zoom in using "
                        "<control>Alt + right button double click</control> and out using <control>Alt + left button "
                        "double click</control>. After <control>Tab</control>, keyboard <control>numbers 0 to "
                        "9</control> quickly set zoom level.");
    ZGraph::AddHelpItem(item,
                        "<control>Drag a rectangle using the left mouse button while holding Alt</control> zooms into "
                        "the selected rectangle if possible. If that moves the window, hold <control>Alt + "
                        "Shift</control>.");
    ZGraph::AddHelpItem(item,
                        "<control>Drag using the left mouse button while holding Alt and Ctrl</control> to scroll the "
                        "view. This is not possible when zoomed all the way out.");
  }
  // Graphs that are hidden or inactive get no input, so their help would mislead.
  for (const ZGraph* graph : graphs)
    if (graph->Active && graph->Visible) graph->GetHelpText(item);
}

bool ZGraphEditor::SaveState(ZXMLItem& item) {
  bool saved = ZControl::SaveState(item);
  // With `|=` each graph is asked even after one has saved something; `||` would skip the rest.
  // The sub-item is added before the graph decides whether to save.
  for (size_t i = 0; i < graphs.size(); ++i) saved |= graphs[i]->SaveState(item.GetOrAddSubItem(GetStateName(i)));
  return saved;
}

void ZGraphEditor::LoadState(const ZXMLItem& item) {
  ZControl::LoadState(item);
  // A graph without a saved sub-item keeps its present state.
  for (size_t i = 0; i < graphs.size(); ++i)
    if (const ZXMLItem* state = item.FindSubItem(GetStateName(i))) graphs[i]->LoadState(*state);
  UpdateViewFromZoomers();
}
