/*
 * Drives an envelope graph with simulated mouse and keyboard input and checks the envelope behind
 * it, the notifications and the drawn pixels. The fixture binds one graph in a window to an
 * envelope that the tests also read and change directly, so input runs through the graph editor
 * into the same points that the expectations look at. Positions are given in curve coordinates and
 * become pixels when a spot is made, so a spot fits the view of that moment. The last two tests
 * open no window: they draw into a bitmap and pass a saved state between graphs.
 */
#include "editor/shapes/envelope_graph.h"

#include <cmath>

#include "core/xml/xml_item.h"
#include "gfx/drawer.h"
#include "gui/graphs/axis_renderer.h"
#include "gui/graphs/graph_editor.h"
#include "tests/support/gui/gui_test.h"

namespace {

// Drags start and end on whole pixels, so a point can miss the wanted value by a rounding step;
// comparisons allow for this much.
constexpr double Pixel = 0.004;  // of the range, roughly

/// Ends fixed in x at (0, 0.2) and (1, 0.2); free points at (0.3, 0.8) and (0.6, 0.4).
class EnvelopeGraph : public GuiTest {
 protected:
  EnvelopeGraph() {
    ResetCurveToLine(envelope, 0.2, 0.2);
    // Inserting at begin() + 1 relies on ResetCurveToLine leaving the two end points in the list.
    points.insert(points.begin() + 1, {{.X = 0.3, .Y = 0.8}, {.X = 0.6, .Y = 0.4}});
    graph.SetEnvelope(SharedEnvelope(envelope, &lock, [this] { rebuilds++; }));
    graph.OnChange.AddHandler(&window, [this](auto&) { changes++; });
    editor.AddGraph(graph);
    window.SetClientControl(&editor);
    Show(window, {600, 400});
  }

  // The offset is in pixels and is added after the mapping; negative y is upwards.
  Spot At(double x, double y, ZPoint offset = {}) {
    return {editor, graph.GetMapping(editor).ToNearestPixel({x, y}) + offset};
  }
  void DragTo(Spot from, Spot to, uint8_t keys = 0, int steps = 2) { Drag(from, to.point - from.point, keys, steps); }
  // The failed size check returns from this helper only, so the calling test goes on; the index
  // after each value tells which point is off.
  void ExpectPoints(std::vector<ZGraphPoint> expected) {
    ASSERT_EQ(points.size(), expected.size());
    for (size_t i = 0; i < points.size(); ++i) {
      EXPECT_NEAR(points[i].X, expected[i].x, Pixel) << i;
      EXPECT_NEAR(points[i].Y, expected[i].y, Pixel) << i;
    }
  }

  // The order matters: points and editor are bound to members declared above them, and the window,
  // declared after the graph, is destroyed before the graph and the envelope it shows.
  ZEnvelope envelope;
  std::vector<ZEnvelope::ControlPoint>& points = envelope.Points;
  ZLock lock;
  ZEnvelopeGraph graph;
  ZWindow window;
  ZGraphEditor& editor = window.Add<ZGraphEditor>("Graph");
  int changes = 0, rebuilds = 0;
};

TEST_F(EnvelopeGraph, PointsMoveAsFarAsTheirFlagsAndNeighboursAllow) {
  // Taken five pixels off its centre, the point still ends under the pointer and not beside it.
  DragTo(At(0.3, 0.8, {5, -5}), At(0.4, 0.9));
  DragTo(At(0, 0.2), At(0.2, 0.5));
  ExpectPoints({{0, 0.5}, {0.4, 0.9}, {0.6, 0.4}, {1, 0.2}});
  // The envelope's callback ran once for each step: two drags of two steps.
  EXPECT_EQ(rebuilds, 4);

  // Shift slows the drag: 100 pixels, at least a sixth of the window's width, move the point by
  // only about 0.01.
  Drag(At(0.6, 0.4), {100, -100}, ZKeys::Shift);
  ExpectPoints({{0, 0.5}, {0.4, 0.9}, {0.61, 0.41}, {1, 0.2}});
  points[2].Flags |= ZEnvelope::Locked;
  DragTo(At(0.61, 0.41), At(0.7, 0.7));
  // A locked point does not move but still bounds its neighbour, so X stops at 0.61, while Y is
  // cut from 1.5 to 1.
  DragTo(At(0.4, 0.9), At(0.9, 1.5));
  ExpectPoints({{0, 0.5}, {0.61, 1}, {0.61, 0.41}, {1, 0.2}});
}

TEST_F(EnvelopeGraph, ShiftMayBeLetGoBeforeTheButton) {
  Press(At(0.6, 0.4));
  MoveBy({100, -100}, ZKeys::Shift);
  // Without Shift the point goes on from where it is, one pixel further; it must not jump to the
  // pointer, which is 101 pixels from the start.
  MoveBy({1, -1});
  Release();
  ExpectPoints({{0, 0.2}, {0.3, 0.8}, {0.612, 0.412}, {1, 0.2}});
}

TEST_F(EnvelopeGraph, PointsThatMoveToTheLeftLeaveTheirNeighboursAlone) {
  DragTo(At(0.6, 0.4), At(-0.1, 0.5));
  ExpectPoints({{0, 0.2}, {0.3, 0.8}, {0.3, 0.5}, {1, 0.2}});
  // With everything selected, the drag takes points 1 and 2 to the left together. Both stop at 0,
  // and the ends keep their X.
  Key('A', ZKeys::Ctrl);
  DragTo(At(0.3, 0.5), At(-0.1, 0.5));
  ExpectPoints({{0, 0.2}, {0, 0.8}, {0, 0.5}, {1, 0.2}});
}

TEST_F(EnvelopeGraph, RectangleSelectsAndTheSelectionMovesAndIsDeletedAsOne) {
  DragTo(At(0.4, 0.95), At(0.2, 0.7));
  // Shift adds to the selection: the first rectangle caught the point at 0.3, this one catches the
  // point at 0.6.
  Press(At(0.7, 0.6), ZKeys::Shift);
  MoveTo(At(0.5, 0.3), ZKeys::Shift);
  Release();  // Shift is up already
  EXPECT_EQ(envelope.CountSelected(), 2);
  DragTo(At(0.6, 0.4), At(0.7, 0.5));
  ExpectPoints({{0, 0.2}, {0.4, 0.9}, {0.7, 0.5}, {1, 0.2}});

  Click(At(0.9, 0.9));
  EXPECT_EQ(envelope.CountSelected(), 0);
  KeyDown('A', ZKeys::Ctrl);
  KeyUp('A');  // Ctrl is up already
  // All four points are selected, but the two ends survive the deletion.
  Key(ZKeyCode::Delete);
  ExpectPoints({{0, 0.2}, {1, 0.2}});
}

TEST_F(EnvelopeGraph, CurvatureSmoothingAndSegmentsAreDraggedAndReset) {
  // The middle of a segment is the handle of its curvature. Forty pixels give 0.2, that is 0.005 a
  // pixel.
  Drag(At(0.15, 0.5), {0, 40});
  EXPECT_NEAR(points[0].Curvature, 0.2, 1e-9);
  DoubleClick(At(0.15, envelope.GetValueAt(0.15)));
  EXPECT_EQ(points[0].Curvature, 0);

  points[1].Type = ZEnvelopePointType::Free1;
  // Both curvatures are measured in halves of the segment, which is 0.3 wide and 0.4 high: 0.15 /
  // 0.15 = 1 across, and 0.1 / 0.2 = 0.5 upwards, which counts as negative here.
  DragTo(At(0.45, 0.6), At(0.6, 0.7));
  EXPECT_NEAR(points[1].CurvatureX, 1, 0.02);
  EXPECT_NEAR(points[1].Curvature, -0.5, 0.02);

  // Away from its middle, a segment is moved as a whole: both of its points rise by 0.2, and the
  // end does so without leaving X = 1.
  DragTo(At(0.7, 0.35), At(0.7, 0.55), 0, 1);
  ExpectPoints({{0, 0.2}, {0.3, 0.8}, {0.6, 0.6}, {1, 0.4}});

  // Seven pixels to the side of the point, the drag takes the smoothing instead of the point. Half
  // of the range and two notches of the wheel come to 0.6, the same on both sides.
  DragTo(At(0.6, 0.6, {7, 0}), At((0.6 + envelope.GetSmoothingRange(2).right) / 2, 0.6));
  Wheel(At(0.6, 0.6), 2);
  EXPECT_NEAR(points[2].SmoothX1, 0.6, 0.02);
  EXPECT_EQ(points[2].SmoothX2, points[2].SmoothX1);
  DoubleClick(At(0.6, 0.6, {-20, 0}));
  EXPECT_EQ(points[2].SmoothX1, 0);
}

TEST_F(EnvelopeGraph, DoubleClickAddsAndDeletesWithinTheLimits) {
  graph.MinimumPointCount = 4;
  graph.MaximumPointCount = 5;
  points[2].Type = ZEnvelopePointType::Stairs;
  DoubleClick(At(0.8, 0.9));
  // The fifth point has reached the maximum, so this double click adds nothing. The point added
  // before it took its type from the point on its left.
  DoubleClick(At(0.1, 0.9));
  ExpectPoints({{0, 0.2}, {0.3, 0.8}, {0.6, 0.4}, {0.8, 0.9}, {1, 0.2}});
  EXPECT_EQ(points[3].Type, ZEnvelopePointType::Stairs);

  // Only the middle one goes: the first is an end, and removing the third would leave three
  // points, below the minimum of four.
  for (const Spot spot : {At(0, 0.2), At(0.3, 0.8), At(0.6, 0.4)}) DoubleClick(spot);
  ExpectPoints({{0, 0.2}, {0.6, 0.4}, {0.8, 0.9}, {1, 0.2}});
}

TEST_F(EnvelopeGraph, AnUnsteadyDoubleClickMovesNothingElse) {
  const auto doubleClick = [&](Spot spot) {
    Press(spot);
    MoveBy({2, 3});
    Release();
    PressAgain();
  };
  const auto before = points;
  // This spot lies on the segment from (0.3, 0.8) to (0.6, 0.4), so the small movement of the
  // first press could drag that segment.
  doubleClick(At(0.5, 0.8 - 0.8 / 3));
  doubleClick(At(0.7, 0.35));
  ASSERT_EQ(points.size(), 6);
  // The new points are at 2 and 4. The others must equal their old selves exactly, without a
  // tolerance.
  EXPECT_EQ((std::vector{points[0], points[1], points[3], points[5]}), before);

  Key('A', ZKeys::Ctrl);
  // Everything is selected now, so the small movement could shift all points; only the deletion
  // may remain.
  doubleClick(At(points[2].X, points[2].Y, {-4, -4}));
  ASSERT_EQ(points.size(), 5);
  for (const int i : {1, 2}) EXPECT_EQ(points[i].Y, before[i].Y);
}

TEST_F(EnvelopeGraph, DoubleClickWhoseFirstHalfClosedAMenuKeepsTheLastDrag) {
  DragTo(At(0.6, 0.4), At(0.6, 0.6));
  MoveTo(At(0.8, 0.9));
  // No first press comes before this one, so there is no movement to take back, and the finished
  // drag to 0.6 must stay.
  PressAgain(true);
  ExpectPoints({{0, 0.2}, {0.3, 0.8}, {0.6, 0.6}, {0.8, 0.9}, {1, 0.2}});
}

TEST_F(EnvelopeGraph, TwoQuickMarksOfThePencilKeepWhatWasDrawnBefore) {
  DragTo(At(0.6, 0.4), At(0.6, 0.6));
  Click(At(0.6, 0.9), ZKeys::Ctrl);
  DoubleClick(At(0, 0.5), ZKeys::Ctrl);
  // Counted from the end, this finds the mark whether the pencil moved the point at 0.6 or added
  // one.
  EXPECT_NEAR(points[points.size() - 2].Y, 0.9, Pixel);
  EXPECT_NEAR(points[0].Y, 0.5, Pixel);
}

TEST_F(EnvelopeGraph, SnapsToItsOwnGrid) {
  editor.AxisX.Subdivisions = 1;
  graph.Edit([](ZEnvelope& edited) {
    edited.SnapToGridX = true;
    edited.OverrideUnitsX = 5;
  });
  Settle();
  DragTo(At(0.6, 0.4), At(0.7, 0.7));
  // Five units put the grid lines at quarters, so 0.7 goes to 0.75; Y is not snapped.
  EXPECT_EQ(points[2].X, 0.75);
  Click(At(0.77, 0.1), ZKeys::Ctrl);  // the pencil moves the point on the grid line
  ExpectPoints({{0, 0.2}, {0.3, 0.8}, {0.75, 0.1}, {1, 0.2}});

  // A fast stroke: each line of the grid gets the height that the pointer had beside it.
  graph.Edit([](ZEnvelope& edited) {
    ResetCurveToLine(edited, 0, 0);
    edited.OverrideUnitsX = 11;
  });
  Settle();
  // The pointer advances by 0.075 a step. Where two steps fall to the same line, the later one
  // counts: 0.37 and 0.445 both snap to 0.4, which ends at 0.445.
  DragTo(At(0.22, 0.22), At(0.82, 0.82), ZKeys::MiddleButton, 8);
  ExpectPoints(
      {{0, 0}, {0.2, 0.22}, {0.3, 0.295}, {0.4, 0.445}, {0.5, 0.52}, {0.6, 0.595}, {0.7, 0.745}, {0.8, 0.82}, {1, 0}});
}

TEST_F(EnvelopeGraph, StraightStrokeLeavesTwoPointsAndSparesProtectedOnes) {
  DragTo(At(0.2, 0.5), At(0.8, 0.5), ZKeys::MiddleButton, 12);
  ExpectPoints({{0, 0.2}, {0.2, 0.5}, {0.8, 0.5}, {1, 0.2}});

  points[2].Flags |= ZEnvelope::Locked;
  // The locked point at 0.8 takes the height of the stroke but is not removed from it, nor by the
  // eraser below.
  DragTo(At(0.9, 0.7), At(0.5, 0.7), ZKeys::Ctrl, 8);
  ExpectPoints({{0, 0.2}, {0.2, 0.5}, {0.5, 0.7}, {0.8, 0.7}, {0.85, 0.7}, {0.9, 0.7}, {1, 0.2}});

  // The eraser goes by X alone and covers the way between its steps; the ends stay.
  DragTo(At(0, 0.1), At(1, 0.1), ZKeys::Ctrl | ZKeys::RightButton);
  ExpectPoints({{0, 0.2}, {0.8, 0.7}, {1, 0.2}});
}

TEST_F(EnvelopeGraph, RightClickAsksForAMenuOfWhatIsUnderThePointer) {
  std::pair<std::vector<int>, bool> asked;
  graph.OnMenu.AddHandler(&window, [&](auto& request) { asked = {request.points, request.offerInsert}; });
  // The comma returns a copy of what the handler stored during the click.
  const auto menuAt = [&](Spot spot) { return RightClick(spot), asked; };
  EXPECT_EQ(menuAt(At(0.3, 0.8)), std::pair(std::vector{1}, false));
  // The middle of a segment asks for its left point only, the rest of the segment for both, and an
  // empty place for all points.
  EXPECT_EQ(menuAt(At(0.8, 0.3)), std::pair(std::vector{2}, true));
  EXPECT_EQ(menuAt(At(0.7, 0.35)), std::pair(std::vector{2, 3}, true));
  EXPECT_EQ(menuAt(At(0.8, 0.9)), std::pair(std::vector{0, 1, 2, 3}, true));
  points[1].Flags |= ZEnvelope::Selected;
  points[3].Flags |= ZEnvelope::Selected;
  EXPECT_EQ(menuAt(At(0.3, 0.8)), std::pair(std::vector{1, 3}, false));

  asked = {};
  Press(At(0.6, 0.4), ZKeys::Ctrl | ZKeys::RightButton);
  Release(ZKeys::RightButton);
  EXPECT_EQ(points.size(), 3);
  EXPECT_TRUE(asked.first.empty()) << "Ctrl may be let go before the button of the eraser";

  Press(At(0.8, 0.9), ZKeys::RightButton);
  Drag(At(0.3, 0.8), {10, 0});
  Release(ZKeys::RightButton);
  EXPECT_TRUE(asked.first.empty()) << "a tense hand that drags with the left button, too";
}

TEST_F(EnvelopeGraph, FillsBetweenCurveAndBaseValue) {
  graph.BaseValue = 0.5;
  graph.OwnColor = ZColor(255, 0, 0);
  const auto isFilled = [&](double x, double y) { return GetPixel(At(x, y)).red > GetPixel(At(x, y)).green + 30; };
  for (const ZGraphRanges view : {ZGraphRanges(), {0.25, 0.95, 0.15, 0.95}}) {
    editor.SetView(view);
    Settle();
    // The curve is at 0.8 above X = 0.3 and at 0.25 above X = 0.9, so the fill lies above the base
    // value at the first and below it at the second.
    EXPECT_TRUE(isFilled(0.3, 0.6) && isFilled(0.9, 0.4));
    EXPECT_FALSE(isFilled(0.3, 0.4) || isFilled(0.3, 0.9) || isFilled(0.9, 0.6) || isFilled(0.9, 0.2));
  }
  // The fill is stronger near the base value than near the curve.
  EXPECT_GT(GetPixel(At(0.9, 0.48)).red, GetPixel(At(0.9, 0.28)).red + 20);
}

TEST_F(EnvelopeGraph, PointOutOfViewLeavesNoTraceBesideTheArea) {
  const auto getMargin = [&](bool active) {
    graph.Active = active;
    editor.Invalidate();
    Settle();
    const ZBitmap picture = GetPixels(editor);
    // The pixels above the graph area, where the two pictures differ only if something of the
    // active graph reaches out of it.
    return std::vector<ZColor>(picture.GetRow(0), picture.GetRow(editor.GetGraphArea().top));
  };
  editor.SetView({0, 1, 0, 0.8});
  EXPECT_NE(getMargin(true), getMargin(false)) << "on the edge it is shown whole";
  editor.SetView({0, 1, 0, 0.795});
  EXPECT_EQ(getMargin(true), getMargin(false));
}

TEST_F(EnvelopeGraph, DeferredChangesAreReportedOnceAtTheRelease) {
  graph.ImmediateNotification = false;
  Press(At(0.3, 0.8));
  MoveBy({5, 5});
  MoveBy({5, 5});
  EXPECT_EQ(changes, 0);
  Release();
  EXPECT_EQ(changes, 1);
}

TEST_F(EnvelopeGraph, LoadDuringADragEndsItAndStays) {
  Press(At(0.6, 0.4));
  ResetCurveToLine(envelope, 0, 1);
  MoveBy({20, 20});
  Release();
  ExpectPoints({{0, 0}, {1, 1}});

  Press(At(0, 0));
  // Counting the points would not reveal this load, yet the drag must end.
  ResetCurveToLine(envelope, 0.5, 0.5);  // as many points as before
  MoveBy({20, -20});
  Release();
  ExpectPoints({{0, 0.5}, {1, 0.5}});

  graph.Edit([&](ZEnvelope& edited) {
    edited.Points.clear();
    // The change from outside wins over the emptied list of the edit.
    ResetCurveToLine(envelope, 1, 0);  // as if by another thread, between reading and writing
  });
  ExpectPoints({{0, 1}, {1, 0}});
}

TEST_F(EnvelopeGraph, SurvivesAnyInputOnAnyEnvelope) {
  ZEnvelope* shown = &envelope;
  graph.SetEnvelope(SharedEnvelope([&] { return shown; }, nullptr));
  unsigned seed = 1;
  // A fixed seed repeats the same input on each run; the unsigned product may wrap around, and the
  // division keeps the upper bits.
  const auto next = [&](unsigned count) { return (seed = seed * 214013 + 2531011) / 65536 % count; };
  for (int round = 0; round < 300; ++round) {
    shown = next(20) ? &envelope : nullptr;
    if (next(30) == 0) points.resize(std::min<size_t>(points.size(), next(2)));
    if (!points.empty()) points[next(points.size())].Type = ZEnvelopePointType(next(12));
    const Spot spot = points.empty() || next(2)
                          ? At(next(11) / 10.0, next(11) / 10.0)
                          : At(points[next(points.size())].X, points[0].Y, {int(next(15)) - 7, 0});
    const uint8_t keys[] = {0, 0, ZKeys::Shift, ZKeys::Ctrl, ZKeys::Ctrl | ZKeys::RightButton};
    if (next(4) == 0)
      DoubleClick(spot);
    else
      Drag(spot, {int(next(801)) - 400, int(next(401)) - 200}, keys[next(5)]);

    ASSERT_TRUE(std::ranges::is_sorted(points, {}, &ZEnvelope::ControlPoint::X));
    // The sum is finite only if all four terms are, so one check covers them.
    for (const auto& point : points)
      ASSERT_TRUE(point.X >= 0 && point.X <= 1 && point.Y >= 0 && point.Y <= 1 &&
                  std::isfinite(point.Curvature + point.CurvatureX + point.SmoothX1 + point.SmoothX2));
  }
}

TEST(EnvelopePreview, RunsFromCornerToCorner) {
  ZEnvelope rising;
  rising.MinY = -1;
  ResetCurveToLine(rising, -1, 1);
  ZBitmap bitmap(42, 22);
  ZDrawer drawer(bitmap);
  DrawEnvelopePolyline(rising, drawer, ZColor(255, 255, 255));
  for (const ZPoint pixel : {ZPoint{1, 20}, {21, 10}, {39, 1}}) EXPECT_GT(bitmap.GetRow(pixel.y)[pixel.x].red, 240);
  // At x = 10 the line runs near y = 16, so this pixel must stay black.
  EXPECT_EQ(bitmap.GetRow(5)[10].red, 0);
}

TEST(EnvelopeGraphState, HoldsAnOwnEnvelopeButNeverAModels) {
  ZEnvelopeGraph drawn, own, bound;
  drawn.Edit([](ZEnvelope& envelope) { ResetCurveToLine(envelope, 0.25, 1); }, false);
  ZXMLItem state("graph0");
  ASSERT_TRUE(drawn.SaveState(state));
  own.LoadState(state);
  EXPECT_EQ(own.GetEnvelope().GetValueAt(0), 0.25);

  ZEnvelope model;
  bound.SetEnvelope(SharedEnvelope(model, nullptr));
  bound.LoadState(state);
  // A bound envelope belongs to its model, so the graph neither loads into it nor saves it.
  EXPECT_TRUE(model.Points.empty());
  EXPECT_FALSE(bound.SaveState(state));
}

}  // namespace
