// The control that shows graphs over a zoomable view with axes and a grid.
//
//     auto& editor = panel.Add<ZGraphEditor>("Graph");
//     editor.AddGraph(curve);
//     editor.AxisX.Renderer = &frequencies;
//     editor.SetXValueFormatter(FormatLogFrequency);
//
// Each graph maps its own ranges onto the common view. The editor's Extent only feeds texts.
#pragma once

#include <functional>

#include "gui/base/control.h"
#include "gui/base/control_invalidator.h"
#include "gui/base/wheel_turn.h"
#include "gui/graphs/graph.h"

class ZAxisRenderer;
class ZZoomer;

/// "+1.50 dB": the formatter of gain axes.
ZString FormatSignedDecibels(double decibels);

class ZGraphEditor : public ZControl {
 public:
  using ValueFormatter = std::function<ZString(double value)>;
  using PointFormatter = std::function<ZString(ZGraphPoint point)>;

  /// Call UpdateLayout after changing ShowTexts, and Invalidate after the other fields.
  struct Axis {
    bool ShowTexts = true;
    /// Not owned. Without one, and in a view narrower than a tenth, the axis shows evenly spaced values.
    const ZAxisRenderer* Renderer = nullptr;
    /// Takes the place of Renderer. For graphs that bring a grid of their own.
    std::shared_ptr<const ZAxisRenderer> Override;
    int LabelSpacing = 30;  // of the evenly spaced values, in pixels at 100 %
    int Subdivisions = 4;   // grid lines from one label to the next
    ZColor Color;           // of the texts: that of the curve which they measure. With alpha 0, the style's
  };

  ZGraphEditor(ZControl* parent, const ZString& name);
  ~ZGraphEditor() override;

  Axis AxisX{.LabelSpacing = 60}, AxisY, AxisYRight{.ShowTexts = false};
  bool AxisLines = true;
  bool HoverReadout = false;  // shows the value under the pointer
  ZGraphRanges Extent;        // in the units of the texts
  struct {
    double Min = 0, Max = 1;
  } RightExtent;

  // Graphs. The first in the list gets input first and is painted last in its layer.

  /// With `takeRanges`, a graph that is the only one sets the Extent.
  void AddGraph(ZGraph& graph, bool takeRanges = true) { InsertGraph(INT_MAX, graph, takeRanges); }
  void InsertGraph(int index, ZGraph& graph, bool takeRanges = true);
  void RemoveGraph(ZGraph& graph);
  const std::vector<ZGraph*>& GetGraphs() const { return graphs; }
  /// The graph that used the press of a button that is still down, or null.
  ZGraph* GetHeldGraph() const { return LeftPressed || RightPressed || MiddlePressed ? held : nullptr; }
  /// Asks for a repaint at the next tick. Any thread, the audio thread too.
  void InvalidateAll() { invalidator.InvalidateAll(); }

  // The view.

  ZZoomer& ZoomerX;
  ZZoomer& ZoomerY;  // counts from the top
  /// Which directions can be zoomed and show their zoomer. At first both.
  void EnableZoom(bool horizontal, bool vertical);
  /// The visible part of 0 to 1 on both axes; MinY is at the bottom.
  const ZGraphRanges& GetView() const { return view; }
  void SetView(const ZGraphRanges& view);
  void ZoomInAt(ZPoint point) { ZoomAt(point, true); }
  void ZoomOutAt(ZPoint point) { ZoomAt(point, false); }
  /// The pixels in which graphs are drawn. Empty before the first placement.
  const ZRect& GetGraphArea() const { return area; }
  /// The area with room for markers on its edges: to the top, and to the right unless texts stand there.
  ZRect GetOverlayRect() const;
  /// The graph area with room for markers on its edges. Only here do graphs get presses and the wheel: what is out of
  /// view lies beside it.
  ZRect GetInputArea() const;
  /// Where the mouse is over the editor.
  const std::optional<ZPoint>& GetPointer() const { return pointer; }
  /// The style's factor for pixel sizes.
  double GetScale() const { return ScaleX(1000) / 1000.0; }
  /// Between normalized positions and pixels.
  ZGraphMapping GetViewMapping() const { return {{}, view, area}; }

  /// The nearest line of the grid, or 0 or 1. Normalized. Without a grid, the position itself.
  double SnapX(double position) const { return Snap(snapValuesX, position); }
  double SnapY(double position) const { return Snap(snapValuesY, position); }
  /// Whether the last paint drew the grid of a renderer.
  bool CanSnapX() const { return !snapValuesX.empty(); }
  bool CanSnapY() const { return !snapValuesY.empty(); }

  // Texts. A null formatter restores the default: percent, and for a point both values on two lines.

  void SetXValueFormatter(ValueFormatter formatter) { formatX = std::move(formatter); }
  void SetYValueFormatter(ValueFormatter formatter) { formatY = std::move(formatter); }
  void SetYRightValueFormatter(ValueFormatter formatter) { formatYRight = std::move(formatter); }
  void SetPointFormatter(PointFormatter formatter) { formatPoint = std::move(formatter); }
  ZString FormatValueX(double value) const;
  ZString FormatValueY(double value) const;
  ZString FormatValueYRight(double value) const;
  ZString FormatPoint(ZGraphPoint point) const;

  /// For ZGraph::Paint: a text to show beside the pointer in this picture. Alpha 0 chooses the default colour.
  void SetMessage(const ZString& text, ZColor color = {});
  /// Where a label box of this size stands beside a point: to its right if there is room, and inside the area.
  ZRect PlaceLabel(ZPoint point, ZPoint size) const;
  /// Draws a text in a label box beside a point.
  void DrawValueLabel(ZDrawer& drawer, ZPoint point, const ZString& text, ZColor color) const;

  ZPoint GetMinimalContentSize() override;
  ZPoint GetContentSize() override;
  uint8_t GetExpandFlags() override { return ZExpand::Both; }
  void UpdatePlacement() override;
  /// Also has the graphs read their models again.
  void Actualise() override;
  void Paint(ZDrawer& drawer) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  void CancelPress() override;
  void CancelMouse() override;
  ZCursorChoice GetCursor(ZPoint point) override;
  bool HasHelp() const override { return true; }
  void GetUsageHelp(ZXMLItem& item) const override;
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;

 private:
  enum class Gesture { None, ZoomRectangle, Pan };

  static double Snap(const std::vector<double>& values, double position);
  /// For the widest text of a vertical axis and the gap beside it, but not below `least`. Both at 100 %.
  int GetTextMargin(const Axis& axis, int least, int gap) const;
  /// The distances from the edges of the client area to the graph area.
  ZRect GetMargins() const;
  void UpdateViewFromZoomers();
  void UpdateTransforms();
  void ZoomAt(ZPoint point, bool inwards);
  bool Navigate(const ZSystemEvent& event);
  bool OfferToGraphs(const ZSystemEvent& event);
  /// Ends what the held graph does.
  void LetGo();
  bool ProcessKey(const ZSystemEvent& event);
  void PaintAxes(ZDrawer& drawer);
  void PaintLayer(ZDrawer& drawer, ZGraph::ZLayer layer);

  std::vector<ZGraph*> graphs;
  ZGraph* held = nullptr;  // used the last press
  ZGraphRanges view;
  ZRect area;
  ValueFormatter formatX, formatY, formatYRight;
  PointFormatter formatPoint;
  std::vector<double> snapValuesX, snapValuesY;

  Gesture gesture = Gesture::None;
  ZGraphPoint gestureStart, gestureEnd;  // normalized
  uint64_t gesturePress = 0;             // the number of the press that began the last one
  std::optional<WheelTurn> zoomTurn;     // the last that has zoomed
  std::optional<ZPoint> pointer;         // where the last mouse event was; nothing once the pointer has left
  ZString message;
  ZColor messageColor;
  ZControlInvalidator invalidator{this};
};
