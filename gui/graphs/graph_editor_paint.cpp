// The picture of a graph editor, from the bottom up: axes and grid, the graphs, the label box, the zoom rectangle.

#include <algorithm>
#include <cmath>

#include "core/base/rounding.h"
#include "gfx/text_layout.h"
#include "gui/graphs/axis_renderer.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"

namespace {

// AxisWeight serves both the axis lines and the texts of an axis without a colour of its own.
constexpr int AxisWeight = 195, MajorGridWeight = 120, MinorGridWeight = 50;  // 256ths of the shape colour's alpha
constexpr int ShapePart = 85;  // 255ths of it in an axis' own colour, which gives texts a contrast of 7 to 1

/// Paints the texts and the grid of one axis.
class AxisPainter {
 public:
  enum class Side { Bottom, Left, Right };

  // An axis colour with alpha 0 means none was chosen, and the texts then take the faded shape
  // colour. Both vertical sides use the same part of the view, MinY to MaxY; they differ in their
  // texts and in where these stand.
  AxisPainter(const ZGraphEditor& editor, ZDrawer& drawer, Side side)
      : editor(editor),
        drawer(drawer),
        font(GetSmallFont(drawer)),
        area(editor.GetGraphArea()),
        side(side),
        horizontal(side == Side::Bottom),
        axis(horizontal           ? editor.AxisX
             : side == Side::Left ? editor.AxisY
                                  : editor.AxisYRight),
        from(horizontal ? editor.GetView().MinX : editor.GetView().MinY),
        to(horizontal ? editor.GetView().MaxX : editor.GetView().MaxY),
        shape(editor.GetColor(ZStdColor::Shape)),
        textColor(axis.Color.alpha == 0 ? Faded(shape, AxisWeight)
                                        : Mix(AdaptToGround(drawer, axis.Color), shape, ShapePart)) {}

  /// Returns the normalized positions of the grid lines that a renderer gave.
  std::vector<double> Paint() {
    const ZAxisRenderer* renderer = axis.Override ? axis.Override.get() : axis.Renderer;
    // In a view from 0.2 to 0.25 a renderer's fixed labels might all be out of sight, so evenly
    // spaced values take over. The empty result then tells the editor that there is nothing to
    // snap to.
    if (renderer && to - from > 0.1) return PaintLabels(*renderer);
    // The left axis has drawn the horizontal lines already; a second pass would blend them twice
    // as strong.
    if (side != Side::Right) PaintPlainGrid();
    if (axis.ShowTexts) PaintPlainTexts();
    return {};
  }

 private:
  /// Where the texts stand.
  ZRect GetStrip() const {
    // The strip is as long as the graph area, and DrawTexts uses its ends to decide which labels
    // are cut.
    const ZRect& client = editor.ClientRect;
    if (horizontal) return {area.left, area.bottom + 1, area.right, client.bottom};
    if (side == Side::Left) return {client.left, area.top, area.left - drawer.ScaleX(3), area.bottom};
    return {area.right + drawer.ScaleX(5), area.top, client.right, area.bottom};
  }

  // At least 1, because lengths are divided by it.
  int GetSpacing(const ZGraphEditor::Axis& of) const { return std::max(drawer.ScaleX(of.LabelSpacing), 1); }
  int GetLength() const { return horizontal ? area.Width() : area.Height(); }

  void DrawGridLine(double pixel, int weight) {
    // Centres the line on the pixel; both ends are inclusive. For pixel 100, a width of 3 covers
    // 99 to 101, and a width of 2 covers 100 and 101, since 99.5 rounds up.
    const int width = GetLineWidth(drawer), first = RoundHalfUp(pixel - (width - 1) / 2.0), last = first + width - 1;
    const ZRect line =
        horizontal ? ZRect{first, area.top, last, area.bottom} : ZRect{area.left, first, area.right, last};
    // Cut to the area, as a thick line near an edge would reach into the margin.
    drawer.FillRectangle(line.Intersect(area), Faded(GetContrastColor(shape), weight), ZColorOp::Alphablend);
  }

  /// Leaves out labels that the end of the axis would cut. Texts that are too wide for the margin of a vertical axis
  /// all stand inside the graph area, over the grid.
  void DrawTexts(const ZAxisLayout& layout) {
    const ZRect strip = GetStrip();
    const int gap = drawer.ScaleX(4);
    // A text may exceed the strip by less than the gap before all move inside. With a strip of 38
    // pixels and a gap of 4, a width of 41 still stays in the margin and 42 doesn't.
    const bool inside = !horizontal && std::ranges::any_of(layout.labels, [&](const ZAxisLayout::Label& label) {
      return MeasureText(font, label.text).x >= strip.Width() + gap;
    });
    for (const ZAxisLayout::Label& label : layout.labels) {
      ZRect rect = label.rect;
      // Tested on the rectangle from the layout, before it is moved sideways: texts placed inside
      // the graph area would all fail here.
      if (rect.Intersect(strip) != rect) continue;
      if (!horizontal) {
        // Texts in the margin stand next to the graph. One slightly too wide is held at the outer
        // edge of the strip, so that it runs over towards the graph and isn't cut by the client
        // area.
        const int width = MeasureText(font, label.text).x;
        if (side == Side::Left)
          rect.left = inside ? area.left + gap : std::max(strip.right - width + 1, strip.left);
        else
          rect.left = inside ? area.right - gap - width + 1 : std::min(strip.left, strip.right - width + 1);
        rect.right = rect.left + width;
      }
      drawer.AlignedTextOut(font, rect, label.text, ZTextFlags::Middle | ZTextFlags::SingleLine, textColor,
                            ZColorOp::Alphablend);
    }
  }

  std::vector<double> PaintLabels(const ZAxisRenderer& renderer) {
    // The height of a text includes its leading, so labels above each other need no gap.
    const ZAxisLayout layout = LayoutLabels(renderer, horizontal ? drawer.ScaleX(10) : 0, from, to);
    std::vector<double> values;
    // The grid comes before the texts, which may stand on top of it.
    if (side != Side::Right) values = PaintGrid(layout);
    if (axis.ShowTexts) DrawTexts(layout);
    return values;
  }

  std::vector<double> PaintGrid(const ZAxisLayout& layout) {
    std::vector<double> values;
    const auto addLine = [&](ZAxisLayout::Line line, int weight) {
      DrawGridLine(line.pixel, weight);
      values.push_back(line.value);
    };
    // The first and last labels get no line of their own. Labels at 0, 0.5 and 1 with 4
    // subdivisions give a major line at 0.5 and minor ones at 0.125, 0.25, 0.375, 0.625, 0.75 and
    // 0.875. A layout that brings its own grid gets no subdivisions.
    for (size_t i = 1; i < layout.labels.size(); ++i) {
      const ZAxisLayout::Line &low = layout.labels[i - 1], &high = layout.labels[i];
      if (i + 1 < layout.labels.size()) addLine(high, MajorGridWeight);
      for (int k = 1; k < axis.Subdivisions && !layout.hasGrid; ++k) {
        const double part = double(k) / axis.Subdivisions;
        // Pixel and value are interpolated by the same part, so snapping lands on the line that is
        // seen.
        addLine({std::lerp(low.pixel, high.pixel, part), std::lerp(low.value, high.value, part)}, MinorGridWeight);
      }
    }
    for (const ZAxisLayout::Line& line : layout.gridLines) addLine(line, MinorGridWeight);
    return values;
  }

  /// The values at both ends of the view, and evenly spaced ones between them.
  void PaintPlainTexts() {
    // An axis of 300 pixels with a spacing of 60 gets 5 steps and so 6 texts. One shorter than the
    // spacing still gets both ends.
    const int count = std::max(GetLength() / GetSpacing(axis), 1);
    ZAxisRenderer texts;
    for (int k = 0; k <= count; ++k)
      texts.Labels.push_back({FormatValue(std::lerp(from, to, double(k) / count)), double(k) / count});
    // Laid out from 0 to 1 instead of over the view, because the positions are already parts of
    // the visible length; only the texts depend on the view.
    DrawTexts(LayoutLabels(texts, drawer.ScaleX(6), 0, 1));
  }

  void PaintPlainGrid() {
    const ZGraphEditor::Axis& other = horizontal ? editor.AxisY : editor.AxisX;
    // Makes the cells about square when the spacings differ. With 60 across and 30 upwards, the
    // horizontal axis gets factor 2: 300 pixels give 5 * 2 * 4 = 40 steps of 7.5 pixels, and a
    // height of 150 gives 5 * 1 * 4 = 20 steps, also of 7.5.
    const int squareness = std::max(axis.LabelSpacing / std::max(other.LabelSpacing, 1), 1);
    // The division comes first, so the steps match those of PaintPlainTexts and each text stands
    // at a major line or an end. An axis shorter than its spacing gives 0 and no lines.
    const int count = GetLength() / GetSpacing(axis) * squareness * axis.Subdivisions;
    for (int k = 1; k < count; ++k) {
      // Divides pixels, not values, so this grid stands still while the view scrolls and only the
      // texts change.
      const double offset = double(k) * (GetLength() - 1) / count;
      DrawGridLine(horizontal ? area.left + offset : area.bottom - offset,
                   k % axis.Subdivisions == 0 ? MajorGridWeight : MinorGridWeight);
    }
  }

  ZAxisLayout LayoutLabels(const ZAxisRenderer& renderer, int gap, double first, double last) const {
    using Orientation = ZAxisRenderer::Orientation;
    return renderer.LayoutLabels(font, GetStrip(), horizontal ? Orientation::Horizontal : Orientation::Vertical, gap,
                                 first, last);
  }

  ZString FormatValue(double position) const {
    // The position is normalized, and the extent turns it into the units of the texts. On the
    // right axis, a RightExtent from -12 to 12 turns 0.75 into 6.
    if (horizontal) return editor.FormatValueX(editor.Extent.At({position, 0}).x);
    if (side == Side::Left) return editor.FormatValueY(editor.Extent.At({0, position}).y);
    return editor.FormatValueYRight(std::lerp(editor.RightExtent.Min, editor.RightExtent.Max, position));
  }

  // The order of these members matters, since they are initialized in it: horizontal selects axis
  // and the view's ends, and textColor needs axis and shape.
  const ZGraphEditor& editor;
  ZDrawer& drawer;
  ZFont& font;
  const ZRect area;
  const Side side;
  const bool horizontal;
  const ZGraphEditor::Axis& axis;
  const double from, to;  // the view
  const ZColor shape, textColor;
};

}  // namespace

void ZGraphEditor::Paint(ZDrawer& drawer) {
  if (area.IsEmpty()) return;
  PaintAxes(drawer);
  for (ZGraph* graph : graphs)
    if (graph->Visible) graph->PaintGround(*this, drawer);

  // Cleared on each paint, so a graph has to set its text again every time. What counts is set
  // while the next two layers are painted, as the label is drawn before the overlay.
  message = {};
  PaintLayer(drawer, ZGraph::ZLayer::Normal);
  PaintLayer(drawer, ZGraph::ZLayer::Top);

  // A graph's message takes precedence over the hover readout. The zoom rectangle is kept in
  // normalized corners and needs the mapping to find its pixels.
  const ZGraphMapping mapping = GetViewMapping();
  if (!message.IsEmpty())
    DrawValueLabel(drawer, pointer ? *pointer : ToControl(GetCursorPosition()), message, messageColor);
  else if (HoverReadout && pointer && area.Contains(pointer->x, pointer->y))
    DrawValueLabel(drawer, *pointer, FormatPoint(Extent.At(mapping.ToValue(*pointer))),
                   drawer.GetStyleColor(ZStdColor::Shape));
  if (gesture == Gesture::ZoomRectangle)
    DrawSelectionRectangle(
        drawer, RectBetween(mapping.ToNearestPixel(gestureStart), mapping.ToNearestPixel(gestureEnd)), ZStdColor::Blue);

  // Lasts to the end of the function. The overlay reaches slightly beyond the graph area, so that
  // markers on its edges stay whole.
  const ZClipScope clip(drawer, GetOverlayRect());
  PaintLayer(drawer, ZGraph::ZLayer::Overlay);
}

void ZGraphEditor::PaintAxes(ZDrawer& drawer) {
  // The snap positions are a by-product of painting, so SnapX and SnapY follow the grid that was
  // last on the screen. The right axis draws no grid, and its empty result is dropped.
  snapValuesX = AxisPainter(*this, drawer, AxisPainter::Side::Bottom).Paint();
  snapValuesY = AxisPainter(*this, drawer, AxisPainter::Side::Left).Paint();
  AxisPainter(*this, drawer, AxisPainter::Side::Right).Paint();

  const ZColor color = Faded(GetColor(ZStdColor::Shape), AxisWeight);
  // Thicker lines grow away from the graph area: a width of 1 covers only its edge, a width of 2
  // one pixel more outside.
  const int outwards = GetLineWidth(drawer) - 1;
  if (AxisLines && AxisX.ShowTexts)
    drawer.FillRectangle({area.left, area.bottom, area.right, area.bottom + outwards}, color, ZColorOp::Alphablend);
  // The vertical line stands on the left even if only the right axis shows texts.
  if (AxisLines && (AxisY.ShowTexts || AxisYRight.ShowTexts))
    drawer.FillRectangle({area.left - outwards, area.top, area.left, area.bottom}, color, ZColorOp::Alphablend);
}

void ZGraphEditor::PaintLayer(ZDrawer& drawer, ZGraph::ZLayer layer) {
  for (auto graph = graphs.rbegin(); graph != graphs.rend(); ++graph)
    if ((*graph)->Visible && (*graph)->Layer == layer) (*graph)->Paint(*this, drawer);
}

void ZGraphEditor::SetMessage(const ZString& text, ZColor color) {
  // The last call in a paint wins, which is that of the graph painted later.
  message = text;
  messageColor = color;
}

ZRect ZGraphEditor::PlaceLabel(ZPoint point, ZPoint size) const {
  // The upper limit is applied last, so a box taller than the area keeps its top in view and runs
  // out below.
  const int top = std::max(std::min(point.y - size.y / 2, area.bottom - size.y), area.top + 1);
  int left = std::max(area.left, point.x) + ScaleX(20);
  // With the area ending at 339, a point at 300 and a width of 60, the box would run from 320 to
  // 380 at 100 %. It goes to the other side instead and starts at 300 - 20 - 60 + 1 = 221.
  if (left + size.x > area.right) left = std::min(point.x, area.right) - ScaleX(20) - size.x + 1;
  return ZRect::FromSize({left, top}, size);
}

void ZGraphEditor::DrawValueLabel(ZDrawer& drawer, ZPoint point, const ZString& text, ZColor color) const {
  if (color.alpha == 0) color = drawer.GetStyleColor(ZStdColor::Light);
  const ZPoint padding = GetLabelBoxPadding(drawer);
  // The padding is added twice, once for each side of the text.
  const ZRect box = PlaceLabel(point, MeasureText(GetFont(), text) + padding + padding);
  // The box takes the colour that contrasts with the text, and the text's alpha, so both fade
  // together.
  DrawLabelBox(drawer, text, color, Faded(GetContrastColor(drawer, color), color.alpha), GetFont(), box);
}
