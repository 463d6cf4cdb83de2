/*
 * Drives a graph editor inside a shown window with simulated mouse and keyboard input, then checks
 * the resulting view, the values it changed and the painted pixels. Positions are given in graph
 * coordinates and turned into pixels through the current view, so the same position names another
 * pixel once the view has changed. Spy graphs append their letter to one shared log, which makes
 * the order of calls visible as a string. Painting happens late: a test must let the window settle
 * before it reads pixels or the log. The axis renderers are also checked alone, without the
 * editor.
 */
#include "gui/graphs/graph_editor.h"

#include <cmath>

#include "core/xml/xml_item.h"
#include "gfx/font.h"
#include "gui/graphs/audio_image_graph.h"
#include "gui/graphs/axis_renderer.h"
#include "gui/graphs/bar_graph.h"
#include "gui/graphs/function_graph.h"
#include "gui/graphs/line_graph.h"
#include "tests/support/gui/gui_test.h"

namespace {

struct Function : ZFunctionGraph {
  std::function<double(double)> function = [](double) { return 0.0; };
  double ValueAt(double x) const override { return function(x); }
};

/// Writes down what the editor asks of it.
struct Spy : ZGraph {
  Spy(char name, std::string& log, bool usesPresses = false) : name(name), log(log), usesPresses(usesPresses) {}
  void Paint(ZGraphEditor&, ZDrawer&) override { log += name; }
  // A press is counted even when false is returned, so a spy that doesn't use presses still shows
  // that the event passed through it on its way to the next graph.
  bool ProcessInput(ZGraphEditor&, const ZSystemEvent& event) override {
    if (event.Type != ZSystemEvent::LeftDown && !event.IsDoubleClick()) return false;
    presses++;
    return usesPresses;
  }
  void GetHelpText(ZXMLItem&) const override { log += name; }
  // The press count is the whole state, so a test can alter it and see from its return whether
  // loading reached this graph.
  bool SaveState(ZXMLItem& item) const override {
    item.SetAttribute("presses", presses);
    return true;
  }
  void LoadState(const ZXMLItem& item) override { presses = static_cast<int>(item.GetInteger("presses", 0, 0, 99)); }

  char name;
  // Several spies write into the same string, so the sequence of letters is the sequence of calls
  // across graphs.
  std::string& log;
  bool usesPresses;
  int presses = 0;
};

class GraphEditor : public GuiTest {
 protected:
  GraphEditor() {
    window.SetClientControl(&editor);
    Show(window, {600, 400});
  }

  /// A normalized position.
  Spot At(double x, double y) { return {editor, editor.GetViewMapping().ToNearestPixel({x, y})}; }
  // An empty initializer stands for the whole range, 0 to 1 on both axes. The tolerance is needed
  // because pointer positions are rounded to pixels, and one pixel of an area under 600 wide is
  // already more than 0.0016.
  void ExpectView(ZGraphRanges expected) {
    const ZGraphRanges& view = editor.GetView();
    for (const auto end : {&ZGraphRanges::MinX, &ZGraphRanges::MaxX, &ZGraphRanges::MinY, &ZGraphRanges::MaxY})
      EXPECT_NEAR(view.*end, expected.*end, 0.004);
  }
  // Invalidates the whole editor first, because settling alone need not repaint parts that nothing
  // has marked as changed.
  ZBitmap Repainted() {
    editor.Invalidate();
    Settle();
    return GetPixels(editor);
  }

  ZWindow window;
  // Created from the window during member initialization, so it has to be declared after it.
  ZGraphEditor& editor = window.Add<ZGraphEditor>("Graph");
  std::string log;
};

std::string TextsOf(const auto& labels) {
  std::string texts;
  for (const auto& label : labels) texts += label.text.ToUTF8() + "|";
  return texts;
}

TEST(AxisRenderer, BuildsItsLabels) {
  ZAxisRendererVolumedBValues decibels;
  decibels.BuildLabels(-24, 24, 12, true);
  EXPECT_EQ(TextsOf(decibels.Labels), "-24 dB|-12 dB|0 dB|12 dB|24 dB|");
  // Labels lie on multiples of the step, not at the ends of the range: from -50 to 0 by 24 the
  // first is -48, at (-48 + 50) / 50 = 0.04 of the axis.
  decibels.BuildLabels(-50, 0, 24, false);
  EXPECT_EQ(TextsOf(decibels.Labels), "-48|-24|0|");
  EXPECT_DOUBLE_EQ(decibels.Labels[0].value, 0.04);
  // A step of zero gives no labels, and those of the previous call are gone.
  decibels.BuildLabels(-50, 0, 0, false);
  EXPECT_TRUE(decibels.Labels.empty());

  ZAxisRendererPercents percents;
  percents.BuildLabels(-100, 100, 50);
  EXPECT_EQ(TextsOf(percents.Labels), "-100%|-50%|0%|50%|100%|");

  const ZAxisRendererVolumedB levels(0);
  ASSERT_EQ(levels.Labels.size(), 22u);
  // 0.001 is the square root of the amplitude 0.000001, which is -120 dB.
  EXPECT_NEAR(levels.Labels[1].value, 0.001, 1e-12);
  EXPECT_EQ(TextsOf(ZAxisRendererVolumedB(-121).Labels), "silence|");
  // The limits are decimal logarithms: 2 is 100 and 3.5 is about 3162, so 2k is the last label and
  // 5k falls outside.
  EXPECT_EQ(TextsOf(ZAxisRendererFrequencyLog(2, 3.5).Labels), "100|200|500|1k|2k|");
}

TEST_F(GraphEditor, WideAxisTextsGetWiderMargins) {
  ZAxisRendererVolumedBValues levels;
  editor.AxisYRight = {.Renderer = &levels};
  const auto measureMargin = [&](int floor) {
    levels.BuildLabels(floor, 0, 10, true);
    // The margin is measured during layout, so it has to be run again after the labels were
    // rebuilt.
    editor.UpdateLayout();
    return editor.ClientRect.right - editor.GetGraphArea().right;
  };
  // Between -9 and 0 the only multiple of 10 is 0, so one short text is left and the margin stays
  // at its minimum. The floor of -120000 brings texts too long for that.
  const int least = measureMargin(-9);
  EXPECT_EQ(least, 44);
  EXPECT_GT(measureMargin(-120000), least);
}

TEST_F(GraphEditor, AxisLabelsKeepTheirGapAndDroppedOnesBecomeTheGrid) {
  using Orientation = ZAxisRenderer::Orientation;
  const ZAxisRendererFrequencyLog axis;
  const ZAxisLayout wide = axis.LayoutLabels(editor.GetFont(), {100, 0, 1000, 15}, Orientation::Horizontal, 10);
  EXPECT_EQ(TextsOf(wide.labels), "20|50|100|200|500|1k|2k|5k|10k|20k|");
  // The outermost texts are shifted inwards to end flush with the rectangle instead of being
  // centred on their values.
  EXPECT_EQ(wide.labels.front().rect.left, 100);
  EXPECT_EQ(wide.labels.back().rect.right, 1000);
  // 20 to 20k spans three decades over 900 pixels, 300 for each. 200 is one decade above 20, hence
  // 100 + 300 = 400.
  EXPECT_NEAR(wide.labels[3].pixel, 400, 1e-9);
  // The digits 3, 4, 6, 7, 8 and 9 have no label and become lines, six in each of three decades.
  // The first is 30, which is 1.5 times the start of the axis.
  ASSERT_EQ(wide.gridLines.size(), 18u);
  EXPECT_NEAR(wide.gridLines[0].pixel, 100 + 300 * std::log10(1.5), 1e-9);

  // Upright axes grow upwards, so the first label touches the bottom. With 100 pixels for ten
  // labels some must go, and those dropped take the place of the finer lines: labels and lines
  // together make up the ten.
  const ZAxisLayout narrow = axis.LayoutLabels(editor.GetFont(), {0, 50, 30, 150}, Orientation::Vertical, 10);
  EXPECT_EQ(narrow.labels.front().rect.bottom, 150);
  EXPECT_EQ(narrow.labels.back().rect.top, 50);
  EXPECT_EQ(narrow.labels.size() + narrow.gridLines.size(), 10u);
  for (size_t i = 1; i < narrow.labels.size(); ++i)
    EXPECT_GT(narrow.labels[i - 1].rect.top - narrow.labels[i].rect.bottom, 10);
}

TEST_F(GraphEditor, CrowdedAxisIsThinnedOutEvenly) {
  ZAxisRendererVolumedBValues axis;
  axis.BuildLabels(-24, 24, 4, true);
  for (int width = 150; width < 900; width += 7) {
    const auto labels =
        axis.LayoutLabels(editor.GetFont(), {0, 0, width, 15}, ZAxisRenderer::Orientation::Horizontal, 10).labels;
    ASSERT_GE(labels.size(), 3u) << width;
    // Equal spacing with both ends kept means that the number of gaps divides the original 12, so
    // 3, 4, 5, 7 or 13 labels can remain.
    for (size_t i = 0; i < labels.size(); ++i) EXPECT_NEAR(labels[i].value, i / (labels.size() - 1.0), 1e-9) << width;
  }

  // Eleven labels have ten gaps and 0% is the sixth. Keeping every second one from the left would
  // give -100, -60, -20, 20, 60 and 100 and lose the zero, which must survive at any width.
  ZAxisRendererPercents percents;
  percents.BuildLabels(-100, 100, 20);
  for (int width = 150; width < 900; width += 7) {
    const auto labels =
        percents.LayoutLabels(editor.GetFont(), {0, 0, width, 15}, ZAxisRenderer::Orientation::Horizontal, 10).labels;
    EXPECT_EQ(std::ranges::count(labels, ZString("0%"), &ZAxisLayout::Label::text), 1) << width;
  }
}

TEST_F(GraphEditor, WheelAndDigitsZoom) {
  Wheel(At(0.25, 0.75), 1);
  // One notch shrinks the view to 0.8 of its size while the point under the pointer stays put:
  // 0.25 - 0.25 * 0.8 = 0.05 and 0.75 - 0.75 * 0.8 = 0.15. The opposite notch undoes it exactly.
  ExpectView({0.05, 0.85, 0.15, 0.95});
  Wheel(At(0.25, 0.75), -1);
  ExpectView({});

  editor.SetFocus();
  Key('3');
  // The view is 0.5625 wide, 0.75 squared, and centred on the middle.
  ExpectView({0.21875, 0.78125, 0.21875, 0.78125});
  for (const uint8_t keys : {0, +ZKeys::Ctrl}) {
    const double before = editor.GetView().MinY;
    Key(ZKeyCode::Up, keys);
    // An arrow key moves by 15 % of the visible height, not of the whole range, and Ctrl makes no
    // difference here.
    EXPECT_NEAR(editor.GetView().MinY, before + 0.15 * 0.5625, 1e-6);
  }
  Key('1');

  // With vertical zoom switched off the wheel changes the horizontal range alone.
  editor.EnableZoom(true, false);
  Wheel(At(0, 0.5), 1);
  ExpectView({0, 0.8, 0, 1});
}

TEST_F(GraphEditor, AltGesturesNavigateWithoutReachingTheGraphs) {
  Spy graph('a', log, true);
  editor.AddGraph(graph);
  Click(At(0.5, 0.5), ZKeys::Alt);
  Drag(At(0.5, 0.5), {4, -4}, ZKeys::Alt);  // a click, too, or the first half of a double click
  ExpectView({});

  // Dragging with Alt zooms to the rectangle spanned, whichever corner it was started from.
  Drag(At(0.6, 0.2), At(0.2, 0.7).point - At(0.6, 0.2).point, ZKeys::Alt);
  ExpectView({0.2, 0.6, 0.2, 0.7});
  // With Ctrl added the content follows the pointer: moving it by -0.1 and 0.1 shifts the view by
  // 0.1 and -0.1 and keeps its size.
  Drag(At(0.5, 0.5), At(0.4, 0.6).point - At(0.5, 0.5).point, ZKeys::Alt | ZKeys::Ctrl);
  ExpectView({0.3, 0.7, 0.1, 0.6});
  Press(At(0.5, 0.5), ZKeys::Alt | ZKeys::Ctrl);
  for (const ZPoint distance : {ZPoint{900, -900}, {-900, 900}}) MoveBy(distance, ZKeys::Alt | ZKeys::Ctrl);
  Release();
  ExpectView({0.3, 0.7, 0.1, 0.6});  // who has pulled it beyond the end finds the way back
  DoubleClick(At(0.3, 0.1), ZKeys::Alt);
  // The double click zooms out by 1 / 0.8 around the pointer, here the lower left corner: 0.4
  // becomes 0.5 wide and 0.5 becomes 0.625 high.
  ExpectView({0.3, 0.8, 0.1, 0.725});
  EXPECT_EQ(graph.presses, 0);

  editor.SetView({});
  editor.ZoomInAt(At(0.5, 0.5).point);
  for (const bool closedMenu : {false, true}) {
    const ZGraphRanges before = editor.GetView();
    Click(At(0.5, 0.5), ZKeys::Alt);
    // The second press comes without Alt. It normally completes the double click, so the view
    // changes and the graph sees nothing. After a closed menu it counts as a fresh press, which
    // leaves the view alone and reaches the graph.
    PressAgain(closedMenu);
    EXPECT_EQ(editor.GetView() == before, closedMenu);
    EXPECT_EQ(graph.presses, closedMenu) << "Alt may be let go before the second half of its double click";
  }
}

TEST_F(GraphEditor, QuickClicksOnItsButtonsZoomTwiceWithoutReachingTheGraphs) {
  Spy graph('a', log, true);
  editor.AddGraph(graph);
  DoubleClick(Find(editor, "ZoomerX/ZoomIn"));
  // Two steps of 0.8 leave 0.64 of the width, centred. The vertical range is untouched.
  ExpectView({0.18, 0.82, 0, 1});
  DoubleClick(Find(editor, "ZoomerY/ZoomOut"));
  EXPECT_EQ(graph.presses, 0) << "nor does the disabled button let them through";
}

TEST_F(GraphEditor, InputRunsDownTheListAndPaintingUpItLayerByLayer) {
  Spy a('a', log), b('b', log, true), c('c', log, true), d('d', log, true);
  a.Layer = ZGraph::ZLayer::Top;
  d.Layer = ZGraph::ZLayer::Overlay;
  for (Spy* graph : {&b, &c, &d}) editor.AddGraph(*graph);
  // An index below zero puts the graph at the head of the list, giving the order a, b, c, d.
  editor.InsertGraph(-5, a);
  // Paints still pending from adding the graphs must be over before the log is emptied, or their
  // letters would mix with the expected ones.
  Settle();
  log.clear();
  Repainted();
  // Within a layer the last graph is painted first, so c precedes b. The Top layer follows with a,
  // then the Overlay with d, whatever their places in the list.
  EXPECT_EQ(log, "cbad");

  b.Active = false;
  Click(At(0.5, 0.5));
  // The press passes a, which doesn't use it, skips the inactive b and ends at c, so d never gets
  // it.
  EXPECT_EQ(std::vector({a.presses, b.presses, c.presses, d.presses}), std::vector({1, 0, 1, 0}));
  log.clear();
  ZXMLItem help;
  editor.GetUsageHelp(help);
  EXPECT_EQ(log, "acd") << "only what reacts has usage help";

  ZXMLItem state;
  EXPECT_TRUE(editor.SaveState(state));
  // States are filed by place in the list, and graph0 is a. Without its entry a keeps the 7, while
  // c gets back its saved 1.
  state.RemoveSubItems("graph0");
  a.presses = c.presses = 7;
  editor.LoadState(state);
  EXPECT_EQ(std::pair(a.presses, c.presses), std::pair(7, 1));
}

TEST_F(GraphEditor, GraphAndEditorMayDieInEitherOrder) {
  Spy survivor('s', log);
  {
    Spy brief('b', log);
    editor.AddGraph(brief);
    // Locals are destroyed in reverse order: the other window takes its editor away while survivor
    // lives on, then brief dies before the editor it was added to. Each side must detach itself
    // from the other.
    ZWindow other;
    other.Add<ZGraphEditor>("other").AddGraph(survivor);
  }
  EXPECT_TRUE(editor.GetGraphs().empty());
  EXPECT_EQ(survivor.GetEditor(), nullptr);
}

TEST_F(GraphEditor, SnapsToTheGridOfTheLastPaint) {
  EXPECT_EQ(editor.SnapX(0.3), 0.3);
  ZAxisRendererIntegers quarters;
  quarters.BuildLabels(0, 4, 1);
  editor.AxisX = {.Renderer = &quarters, .Subdivisions = 1};
  // Snapping uses the lines found while painting, so setting the axis has no effect until this
  // paint.
  Repainted();
  // The lines lie 0.25 apart. 0.375 is exactly halfway and goes up, 0.37 goes down, and a position
  // outside the range lands on the outermost line.
  for (const auto& [position, snapped] : {std::pair{0.375, 0.5}, {0.37, 0.25}, {0.9, 1}, {0.1, 0}, {-3, 0}})
    EXPECT_EQ(editor.SnapX(position), snapped) << position;
  EXPECT_FALSE(editor.CanSnapY());

  // No quarter lies between 0.3 and 0.35, so there is no line to snap to.
  editor.SetView({0.3, 0.35, 0, 1});
  Settle();
  EXPECT_FALSE(editor.CanSnapX());
}

TEST_F(GraphEditor, ReadoutFollowsThePointerAndLeavesWithIt) {
  const ZBitmap plain = Repainted();
  editor.HoverReadout = true;
  editor.Extent = {0, 10, -24, 24};
  ZGraphPoint shown;
  editor.SetPointFormatter([&](ZGraphPoint point) { return shown = point, ZString("text"); });
  MoveTo(At(0.3, 0.75));
  // The formatter receives values scaled to Extent, not normalized ones: 0.3 of 0 to 10 is 3, and
  // 0.75 of -24 to 24 is 12.
  EXPECT_NEAR(shown.x, 3, 0.02);
  EXPECT_NEAR(shown.y, 12, 0.1);

  editor.Extent = {};
  EXPECT_NE(Repainted().GetPixels(), plain.GetPixels());
  MoveTo(Find(editor, "ZoomerX"));
  MoveTo({window, {0, 0}});
  EXPECT_TRUE(GetPixels(editor).GetPixels() == plain.GetPixels());

  const ZRect area = editor.GetGraphArea();
  // To the right of the point only 30 pixels are left for a width of 50, so the label flips to the
  // left side, 20 pixels away. Rectangles include their last pixel: from -99 to -50 are 50
  // columns.
  EXPECT_EQ(editor.PlaceLabel({area.right - 30, area.top}, {50, 20}),
            (ZRect{area.right - 99, area.top + 1, area.right - 50, area.top + 20}));
}

TEST_F(GraphEditor, FunctionsStayInsideTheirRangeWhateverTheyAnswer) {
  Function graph;
  graph.Ranges = {0, 1, -24, 24};
  editor.AddGraph(graph);
  const auto pictureOf = [&](double value) {
    graph.function = [value](double) { return value; };
    return Repainted().GetPixels();
  };
  // NaN is drawn like 0, and values beyond the range like its nearer end. Comparing inside
  // EXPECT_TRUE keeps a failure from printing whole pixel arrays.
  EXPECT_TRUE(pictureOf(NAN) == pictureOf(0));
  EXPECT_TRUE(pictureOf(INFINITY) == pictureOf(24));
  EXPECT_TRUE(pictureOf(-1e300) == pictureOf(-24));
  EXPECT_FALSE(pictureOf(0.05) == pictureOf(0));  // a third of a pixel
}

TEST_F(GraphEditor, RepaintingAStripLeavesNoSeam) {
  Function graph;
  // About 32 steep waves cross the area, so the curve is sure to run through both edges of the
  // strip, where a segment started at the edge would show.
  graph.function = [](double x) { return 0.5 + 0.5 * std::sin(200 * x); };
  editor.AddGraph(graph);
  const ZBitmap whole = Repainted();
  editor.InvalidateRectangle({200, 50, 230, 250});
  Settle();
  EXPECT_TRUE(GetPixels(editor).GetPixels() == whole.GetPixels());
}

TEST_F(GraphEditor, LineIsDraggedWithinItsRange) {
  double frequency = std::log10(200);
  ZLineGraphVerticalLogFrequency line;
  editor.AddGraph(line);
  Drag(At(0, 0.5), {50, 0});  // no value yet
  line.Value = &frequency;
  int changes = 0;
  line.OnChange.AddHandler(&window, [&](auto&) { changes++; });

  // The axis runs from 20 to 20k over three decades, so 200 lies at one third and 2000 at two
  // thirds.
  const ZPoint onLine = At(1.0 / 3, 0.5).point;
  // Four pixels beside the line is too far to grab it, three is near enough.
  Drag({editor, onLine + ZPoint{4, 0}}, {50, 0});
  EXPECT_EQ(changes, 0);
  Drag({editor, onLine + ZPoint{3, 0}}, {0, 5});
  EXPECT_EQ(frequency, std::log10(200)) << "it keeps its distance from the pointer";
  // The drag straight down may have reported changes of its own, which must not count below.
  changes = 0;
  Drag({editor, onLine + ZPoint{3, 0}}, At(2.0 / 3, 0.5).point - onLine);
  EXPECT_NEAR(std::pow(10, frequency), 2000, 20);
  Drag(At(2.0 / 3, 0.5), {900, 0});
  // Pulled far beyond the edge, the value stops exactly at log10(20000).
  EXPECT_EQ(frequency, 4.301029995663981);
  EXPECT_EQ(changes, 4);

  Press(At(0.5, 0.5), ZKeys::Alt);
  EXPECT_FALSE(line.IsDragging()) << "this press zooms";
  Release(ZKeys::Alt);
  Press(At(1, 0.5));
  Wheel(At(0.5, 0.5), 1);
  EXPECT_EQ(editor.GetView(), ZGraphRanges()) << "the line would jump";
  EXPECT_TRUE(line.IsDragging());
  line.Show(false);
  EXPECT_FALSE(line.IsDragging());
}

TEST_F(GraphEditor, BarsAreDrawnWithTheLeftButtonAndResetWithTheRight) {
  std::vector<float> values(4, 0.5f);
  ZBarGraph bars;
  bars.Minimum = -1;
  bars.GetValues = [&] { return std::span(values); };
  bars.SetValue = [&](int index, double value) { values.at(index) = static_cast<float>(value); };
  editor.AddGraph(bars);
  // A value of 0.5 on a scale from -1 to 1 fills three quarters of the height, so this pixel at
  // 0.62 is inside the bar. Once reset to 0 the bar ends at 0.5 and the brighter ground shows
  // here.
  const ZColor inThirdBar = Repainted().GetRow(At(0.6, 0.62).point.y)[At(0.6, 0.62).point.x];

  Drag(At(0.1, 0), At(0.4, 1).point - At(0.1, 0).point, 0, 1);
  RightClick(At(0.6, 0.9));
  // Two pixels left of the graph is outside, so the first bar keeps its -1.
  Click({editor, At(0, 0.1).point - ZPoint{2, 0}});
  EXPECT_EQ(values, std::vector({-1.f, 1.f, 0.f, 0.5f}));
  EXPECT_GT(GetPixel(At(0.6, 0.62)).red, inThirdBar.red + 20);

  Drag(At(0.9, 1), At(0.1, 0).point - At(0.9, 1).point, 0, 1);  // so fast that two bars see no event
  // Bars skipped by the pointer are filled in evenly between the two ends of the stroke: -1, -1/3,
  // 1/3, 1.
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(values[i], 2 * i / 3.0 - 1, 0.01);

  values.assign(4, 0);
  // The press lands outside and the pointer then enters the last bar. Had the end of the previous
  // stroke at the first bar been kept, the bars between would change too.
  const Spot besideGraph = {editor, At(1, 1).point + ZPoint{4, 0}}, inLastBar = At(0.9, 1);
  Drag(besideGraph, inLastBar.point - besideGraph.point, 0, 1);
  EXPECT_EQ(values, std::vector({0.f, 0.f, 0.f, 1.f})) << "the stroke does not go on from where the last one ended";

  values.assign(400, 0.5f);  // narrower than two pixels
  // 400 bars in fewer than 600 pixels get under 1.5 pixels each, too narrow to aim at, so the
  // click changes nothing.
  Click(At(0.5, 0.1));
  EXPECT_EQ(values, std::vector(400, 0.5f));
}

TEST_F(GraphEditor, WaveformFollowsTheView) {
  std::vector<float> samples(100000);
  // The first half is silent and the second swings between -0.8 and 0.8, so a spot away from the
  // centre line is dark only in the second half.
  for (size_t i = samples.size() / 2; i < samples.size(); ++i) samples[i] = i % 2 ? 0.8f : -0.8f;
  ZAudioImageGraph image;
  image.SetAudio({samples});
  editor.AddGraph(image);
  const Spot left = At(0.26, 0.71), right = At(0.76, 0.71);
  const auto isDark = [&](Spot spot) { return Settle(), GetPixel(spot).green < 128; };
  EXPECT_EQ(std::pair(isDark(left), isDark(right)), std::pair(false, true));
  editor.SetView({0.6, 1, 0, 1});
  // The spot is a fixed pixel taken before the view changed. It now shows about 0.6 + 0.26 * 0.4 =
  // 0.7, which lies in the loud half.
  EXPECT_TRUE(isDark(left));
  image.SetAudio({});
  EXPECT_FALSE(isDark(left));
}

}  // namespace
