// The envelope editor with its menu, and the step sequencer.

#include "core/base/random.h"
#include "dsp/generator/signal_generator.h"
#include "editor/shapes/envelope_editor.h"
#include "editor/shapes/envelope_operations.h"
#include "editor/shapes/step_sequencer_editor.h"
#include "gui/dialogs/menu.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/control_value.h"
#include "gui/widgets/selector.h"
#include "plugin/automation/model_editors.h"
#include "tests/support/gui/gui_test.h"
#include "tests/support/gui/test_display.h"

namespace {

using Point = ZEnvelope::ControlPoint;

// Rounds to three decimals, so results such as 1/3 can be compared exactly with 0.333.
std::vector<double> Collect(const ZEnvelope& envelope, double Point::*coordinate) {
  std::vector<double> values;
  for (const Point& point : envelope.Points) values.push_back(std::round(point.*coordinate * 1000) / 1000);
  return values;
}

/// Ends fixed in x at (0, 0.2) and (1, 0.2); free points at (0.1, 0.8) and (0.7, 0.4).
ZEnvelope MakeEnvelope() {
  ZEnvelope envelope;
  ResetCurveToLine(envelope, 0.2, 0.2);
  envelope.Points.insert(envelope.Points.begin() + 1, {{.X = 0.1, .Y = 0.8}, {.X = 0.7, .Y = 0.4}});
  return envelope;
}

TEST(ListedPoints, DistributeKeepsTheOrderAndSparesLockedPoints) {
  // With all four points listed, the two in the middle move to 1/3 and 2/3. A locked point keeps
  // its place but still counts, so the next one goes to 2/3 all the same. Two listed points are
  // the ends of their own range and don't move.
  const struct {
    std::vector<int> listed;
    int locked;
    std::vector<double> x, y;
  } cases[] = {
      {{0, 1, 2, 3}, -1, {0, 0.333, 0.667, 1}, {0.2, 0.8, 0.4, 0.2}},
      {{0, 1, 2, 3}, 1, {0, 0.1, 0.667, 1}, {0.2, 0.8, 0.4, 0.2}},
      {{1, 2}, -1, {0, 0.1, 0.7, 1}, {0.2, 0.8, 0.4, 0.2}},
      {{}, -1, {0, 0.1, 0.7, 1}, {0.2, 0.8, 0.4, 0.2}},
  };
  for (const auto& c : cases) {
    ZEnvelope envelope = MakeEnvelope();
    if (c.locked >= 0) envelope.Points[c.locked].Flags |= ZEnvelope::Locked;
    ListedPoints(envelope, c.listed).Distribute(envelope);
    EXPECT_EQ(Collect(envelope, &Point::X), c.x);
    EXPECT_EQ(Collect(envelope, &Point::Y), c.y);
  }

  // A listed point that passes an unlisted one is still the one that the next operation gets.
  ZEnvelope envelope = MakeEnvelope();
  // The points are now at 0, 0.1, 0.2 and 1. Listing all but the third sends the second to 0.5,
  // past its unlisted neighbour.
  envelope.Points[2].X = 0.2;
  ListedPoints listed(envelope, {0, 1, 3});
  listed.Distribute(envelope);
  EXPECT_EQ(Collect(envelope, &Point::X), (std::vector{0.0, 0.2, 0.5, 1.0}));
  // The listed point has index 2 by now. Deleting the old index 1 would remove the point at 0.2
  // instead, and the two ends stay although they are listed.
  listed.Delete(envelope);
  EXPECT_EQ(Collect(envelope, &Point::X), (std::vector{0.0, 0.2, 1.0}));
}

TEST(ListedPoints, RandomizeDrawsOneNumberForEachPointAndStaysInRange) {
  ZEnvelope envelope = MakeEnvelope();
  envelope.Points[0].Flags |= ZEnvelope::YFixed;
  envelope.Points[1].Flags |= ZEnvelope::Locked;
  envelope.Points[3].Y = 1;
  // Each point uses up a number even if it can't move, so the third point gets 6334 whatever the
  // flags of the others are. Its new value is 0.4 plus a tenth of (6334 - 16383) / 16384, about
  // 0.339. The last point would pass 1 and is held there.
  SetRandomState(1);  // 41, 18467, 6334, 26500
  ListedPoints(envelope, {0, 1, 2, 3}).Randomize(envelope);
  EXPECT_EQ(Collect(envelope, &Point::Y), (std::vector{0.2, 0.8, 0.339, 1.0}));
}

class EnvelopeControl : public GuiTest {
 protected:
  EnvelopeControl() {
    control->SetCaption("Shape");
    // Counts what the control reports as edits. A change made directly to the envelope must not
    // show up here.
    control->OnNotify.AddHandler(&window, [this](auto&) { changes++; });
    window.SetClientControl(control);
    Show(window, {600, 400});
  }

  // Turns a position on the curve into a pixel of the graph as it is laid out now, so the window
  // must already be shown.
  Spot At(double x, double y) {
    return {control->GraphEditor, control->Graph.GetMapping(control->GraphEditor).ToNearestPixel({x, y})};
  }
  /// Opens the menu and runs a script in it.
  void InMenu(Spot spot, std::function<void(ZControl&)> script) {
    // The script has to be queued first, since the right click returns only when the menu has
    // closed.
    InModal(std::move(script));
    RightClick(spot);
  }

  // The control works on this envelope and lock without owning them, so they are declared before
  // the window and outlive it.
  ZEnvelope envelope = MakeEnvelope();
  std::vector<Point>& points = envelope.Points;
  ZLock lock;
  ZWindow window;
  // The window owns the control. After its children are deleted, this pointer must not be used any
  // more.
  ZEnvelopeEditorControl* control = &window.Add<ZEnvelopeEditorControl>("Shape", SharedEnvelope(envelope, &lock));
  int changes = 0;
};

TEST_F(EnvelopeControl, AxesAndStateFollowTheEnvelope) {
  const auto ends = [](const ZAxisRenderer* axis) { return axis->Labels.front().text + axis->Labels.back().text; };
  // The labels are percentages of the envelope's own range: a MaxX of 2 ends at 200%, a MinY of -1
  // starts at -100%.
  ZEnvelope wide{.MaxX = 2, .MinY = -1};
  control->SetEnvelope(SharedEnvelope(wide, nullptr));
  EXPECT_EQ(ends(control->GraphEditor.AxisX.Renderer), "0%200%");
  EXPECT_EQ(ends(control->GraphEditor.AxisY.Renderer), "-100%100%");
  // Without an envelope the control is disabled and its axis falls back to the default range.
  control->SetEnvelope({});
  EXPECT_FALSE(control->IsEnabled());
  EXPECT_EQ(ends(control->GraphEditor.AxisY.Renderer), "0%100%");

  control->SetEnvelope(SharedEnvelope(envelope, &lock));
  Settle();
  // At 0.9 the curve is at about 0.27, so this pixel lies above it. Once the curve is a line at 1,
  // the pixel lies in the area below it.
  const ZColor empty = GetPixel(At(0.9, 0.75));
  ResetCurveToLine(envelope, 1, 1);
  // One tick of the timer is enough for the control to notice the change. It must repaint without
  // reporting an edit.
  Advance(ZGuiTimer::TickMilliseconds);
  EXPECT_NE(GetPixel(At(0.9, 0.75)), empty) << "a load is painted without a call";
  EXPECT_EQ(changes, 0);
}

TEST_F(EnvelopeControl, PresetsBringTheCurveBack) {
  control->Presets.AddPreset("");
  ResetCurveToLine(envelope, 0, 1);
  Click(Find(*control, "presetnext"));
  EXPECT_EQ(envelope, MakeEnvelope());
  EXPECT_EQ(changes, 1);
}

TEST_F(EnvelopeControl, MenuChangesOnlyTheListedPoints) {
  // Gives the clicked point something to clear, and its neighbour a curvature that has to survive.
  points[1].SmoothX1 = points[1].Curvature = points[2].Curvature = 0.5;
  // A right click on a point lists just that point, so the menu offers no insertion.
  InMenu(At(0.1, 0.8), [&](ZControl& menu) {
    EXPECT_EQ(menu.GetCaption(), "Point properties");
    EXPECT_FALSE(menu.FindControl("Insert"));
    auto& types = Find<ZSelector>(menu, "Curvature/Value");
    EXPECT_EQ(types.GetSelected(), 1);
    const ZRect stairs = types.GetItemRect(7);
    Click({types, {stairs.left + 5, stairs.top + 5}});
    for (const char* name :
         {"Locked", "LockSides", "Proportional", "FasterSmoothness", "Curvature/Clear", "Smoothing/Clear", "okbutton"})
      Click(Find(menu, name));
  });
  EXPECT_EQ(points[1], (Point{.X = 0.1,
                              .Y = 0.8,
                              .Type = ZEnvelopePointType::Stairs,
                              .SmoothingType = ZEnvelopeSmoothingType::Mode2,
                              .Flags = ZEnvelope::Locked}));
  EXPECT_EQ(points[2], (Point{.X = 0.7, .Y = 0.4, .Curvature = 0.5}));
  // One change for the stairs and one for each of the six names before okbutton, which only closes
  // the menu.
  EXPECT_EQ(changes, 7);
}

TEST_F(EnvelopeControl, MenuInsertsAndClearsWithinTheLimits) {
  // The four points leave room for just one more, so the second menu has its insertion disabled.
  control->Graph.MaximumPointCount = 5;
  control->Graph.MinimumPointCount = 2;
  InMenu(At(0.5, 0.95), [&](ZControl& menu) { Click(Find(menu, "Insert")); });
  ASSERT_EQ(points.size(), 5u);
  // The click lands on a whole pixel, so the new point is only about at 0.5.
  EXPECT_NEAR(points[2].X, 0.5, 0.004);
  points[1].Flags |= ZEnvelope::Locked;
  InMenu(At(0.9, 0.95), [&](ZControl& menu) {
    EXPECT_EQ(menu.GetCaption(), "Properties of all points");
    EXPECT_FALSE(Find(menu, "Insert").IsEnabled());
    // The menu lists all points here, and one locked point among five is not enough to check the
    // box.
    EXPECT_FALSE(Find<ZCheckBox>(menu, "Locked").IsChecked());
    Click(Find(menu, "Clear"));
  });
  // Clearing removes the locked point as well. The two ends that remain are the minimum, so the
  // next menu can't clear again.
  EXPECT_EQ(Collect(envelope, &Point::X), (std::vector{0.0, 1.0}));
  InMenu(At(0.9, 0.95), [&](ZControl& menu) {
    EXPECT_FALSE(Find(menu, "Clear").IsEnabled());
    Click(Find(menu, "okbutton"));
  });
}

TEST_F(EnvelopeControl, MenuSetsTheGrid) {
  InMenu(At(0.9, 0.95), [&](ZControl& menu) {
    Click(Find(menu, "SnaptogridY"));
    // Queued before the click on the button that opens the list. Row 3 stands for 5 units, which
    // gives the axis five labels of its own.
    InModal([&](ZControl& list) {
      dynamic_cast<ZMenu&>(list).SetSelected(3, false);
      Key(ZKeyCode::Enter);
    });
    Click(Find(menu, "SnaptogridX/Menu"));
    Click(Find(menu, "okbutton"));
  });
  EXPECT_EQ(std::tuple(envelope.SnapToGridX, envelope.SnapToGridY, envelope.OverrideUnitsX, envelope.OverrideUnitsY),
            std::tuple(false, true, 5, 0));
  EXPECT_EQ(control->GraphEditor.AxisX.Override->Labels.size(), 5u);
}

TEST_F(EnvelopeControl, MenuScrollsOnASmallScreen) {
  GetDisplay().workArea = {0, 0, 800, 400};
  InMenu(At(0.5, 0.95), [&](ZControl& menu) {
    // A control that is partly scrolled out of view has a visible part lower than its full height.
    const auto isWhole = [](ZControl& control) { return control.VisibleRect.Height() == control.GetSize().y; };
    EXPECT_LE(menu.GetSize().x, 800);
    EXPECT_LE(menu.GetSize().y, 400);
    EXPECT_FALSE(isWhole(Find(menu, "Smoothing/Clear")));
    Wheel(Find(menu, "DrawingMode"), -100);
    EXPECT_TRUE(isWhole(Find(menu, "Smoothing/Clear")));
    Click(Find(menu, "okbutton"));
  });
}

TEST_F(EnvelopeControl, MenuSurvivesALoadAndTheEndOfItsGraph) {
  ZEnvelope loaded = MakeEnvelope();
  loaded.Points[1].Y = 0.6;
  InMenu(At(0.1, 0.8), [&](ZControl& menu) {
    // The menu was opened for a point of the old curve. After a load it must not change the new
    // one, even though that also has a point at this index.
    envelope = loaded;
    Click(Find(menu, "Locked"));
    // Deletes the graph while its menu is still open. The clicks that follow must neither reach
    // the deleted control nor change the envelope.
    window.DeleteChildren();
    Click(Find(menu, "Randomize"));
    Click(Find(menu, "Clear"));
  });
  EXPECT_EQ(envelope, loaded);
}

TEST_F(EnvelopeControl, StepSequencerBuildsAStaircaseUnlessCancelled) {
  // Every step starts at this value, so an untouched one stays at 0.5.
  control->Graph.BaseValue = 0.5;
  ZAxisRendererVolumedBValues gains;
  // Gives the graph an axis in decibels, which the window of the sequencer has to take over.
  gains.BuildLabels(-24, 24, 6, true);
  control->GraphEditor.AxisY.Renderer = &gains;
  const auto drawFirstStep = [&](const char* button) {
    InModal([this, button](ZControl& steps) {
      auto& bars = Find<ZGraphEditor>(steps, "graph");
      EXPECT_EQ(bars.AxisY.Renderer->Labels.back().text, "24 dB");
      // The first of eight steps reaches from 0 to 0.125, so 0.05 lies inside it, and a height of
      // 1 sets it to the maximum.
      Click({bars, bars.GetViewMapping().ToNearestPixel({0.05, 1})});
      // A click outside must not close the window, or the button below could not be found.
      ClickOutside();  // on the host's "Play"
      Click(Find(steps, button));
    });
  };
  InMenu(At(0.9, 0.95), [&](ZControl& menu) {
    drawFirstStep("cancelbutton");
    Click(Find(menu, "StepSequencer"));
    // Cancelling leaves the curve alone and also takes the drawn step back, so the second run
    // starts from 0.5 again.
    EXPECT_EQ(envelope, MakeEnvelope());
    EXPECT_EQ(control->Graph.Steps->Values[0], 0.5);
    drawFirstStep("okbutton");
    Click(Find(menu, "StepSequencer"));
  });
  EXPECT_EQ(Collect(envelope, &Point::X), (std::vector{0.0, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875}));
  // Checks both sides of the first edge at 0.125: the value is still 1 at 0.12 and already 0.5 at
  // 0.13.
  for (const auto& [x, y] : {std::pair(0.01, 1.0), {0.12, 1.0}, {0.13, 0.5}, {1.0, 0.5}})
    EXPECT_NEAR(envelope.GetValueAt(x), y, 1e-6) << x;
}

TEST_F(GuiTest, EnvelopeWindowCancelRestoresAllButALoad) {
  for (const bool load : {false, true}) {
    ZEnvelope envelope = MakeEnvelope(), expected = envelope;
    ZEnvelope heard;
    ZEnvelopeEditor window(nullptr, "shape", "Shape", SharedEnvelope(envelope, nullptr));
    // Keeps the envelope as it was at the last notification. If cancelling restored the curve
    // without reporting it, the listener would keep the edited one.
    window.OnNotify.AddHandler(&window, [&](auto&) { heard = envelope; });
    InModal([&](ZControl&) {
      if (load) {
        // Stands for a load from outside while the window is open. The tick lets the window notice
        // it, so that cancelling returns to the loaded curve and not to the one it was opened
        // with.
        expected.Points[1].Y = envelope.Points[1].Y = 0.1;
        Advance(ZGuiTimer::TickMilliseconds);
      }
      Key('A', ZKeys::Ctrl);
      Key(ZKeyCode::Delete);
      // Only the two fixed ends survive the deletion of all points.
      EXPECT_EQ(heard.Points.size(), 2u);
      if (load)
        Click(Find(window, "cancelbutton"));
      else
        Key(ZKeyCode::Escape);
    });
    EXPECT_EQ(window.TopLevel.ShowModal(nullptr), ZResult::Cancel);
    EXPECT_EQ(envelope, expected);
    EXPECT_EQ(heard, expected);
  }
}

TEST_F(GuiTest, EscapeInADragOfAnEnvelopePointEndsOnlyTheDrag) {
  ZEnvelope envelope = MakeEnvelope();
  ZEnvelopeEditor window(nullptr, "shape", "Shape", SharedEnvelope(envelope, nullptr));
  InModal([&](ZControl&) {
    Press({window.GraphEditor, window.Graph.GetMapping(window.GraphEditor).ToNearestPixel({0.7, 0.4})});
    MoveBy({0, 50});
    const double dragged = envelope.Points[2].Y;
    EXPECT_LT(dragged, 0.4);
    // The first Escape ends the drag where it is: the point keeps its new height and ignores the
    // next movement. The window stays open, so its button can still be clicked.
    Key(ZKeyCode::Escape);
    MoveBy({0, 50});
    Release();
    EXPECT_EQ(envelope.Points[2].Y, dragged);
    Click(Find(window, "okbutton"));
  });
  EXPECT_EQ(window.TopLevel.ShowModal(nullptr), ZResult::Ok);
}

class StepSequencer : public GuiTest, public ZSignalEditorSlot, public ZEventTarget {
 protected:
  StepSequencer() {
    // The test is the receiver itself and records the index of each step that the editor reports
    // to the host.
    StepChanged.AddHandler(this, [this](auto& params) { sentValues.push_back(params.item); });
    StepTypeChanged.AddHandler(this, [this](auto& params) { sentTypes.push_back(params.item); });
    Open();
  }
  void Actualise() override {}
  void UpdateWindowLayout(Window) override {}

  void Open() {
    // The new editor is built before the old one is destroyed, so for a moment both work on the
    // same generator.
    window = std::make_unique<ZStepSequencerEditor>(nullptr, "Steps", generator, this);
    window->TopLevel.ShowModeless(nullptr);
    Settle();
  }
  ZGraphEditor& Bars() { return Find<ZGraphEditor>(*window, "graph"); }
  void Draw(int step, double value) {
    // Clicks the middle of the step, at a height that maps -1..1 to 0..1: a value of -0.25 is
    // drawn at 0.375. The width of a step follows from the current number of steps.
    Click({Bars(), Bars().GetViewMapping().ToNearestPixel({(step + 0.5) / generator.StepItemCount, (value + 1) / 2})});
  }

  // Declared before the window, which refers to it, and so destroyed after it.
  ZSignalGenerator generator;
  std::unique_ptr<ZStepSequencerEditor> window;
  std::vector<int> sentValues, sentTypes;
};

TEST_F(StepSequencer, BarsTakeTheChosenShapeAndReachTheHost) {
  Click(Find(*window, "Type5"));
  Draw(2, 0.5);
  // A second click takes the choice back, so step 3 gets a value but keeps its shape. This is why
  // only step 2 is reported as a change of type.
  Click(Find(*window, "Type5"));
  Draw(3, -0.25);
  EXPECT_NEAR(generator.StepValues[2], 0.5, 0.01);
  EXPECT_NEAR(generator.StepValues[3], -0.25, 0.01);
  EXPECT_EQ(generator.StepTypes, (std::array<int8_t, 32>{0, 0, 5}));
  EXPECT_EQ(sentValues, (std::vector{2, 3}));
  EXPECT_EQ(sentTypes, std::vector{2});
  EXPECT_TRUE(generator.IsRenderPending());

  SetRandomState(1);
  Click(Find(*window, "RandomValues"));
  // The first number after this seed is 41, which gives about -0.997.
  EXPECT_EQ(generator.StepValues[0], (41 - 16383) / 16384.f);
  Click(Find(*window, "RandomShapes"));
  // The two drawn steps and the eight random ones. Shapes are reported separately, and steps
  // behind the count, such as step 8, stay untouched.
  EXPECT_EQ(sentValues.size(), 10u);
  EXPECT_EQ(std::pair(generator.StepValues[8], generator.StepTypes[8]), std::pair(1.f, int8_t(0)));
}

TEST_F(StepSequencer, ShapesScrollOnALowScreen) {
  // Set before the window is opened again, because the window built in the constructor was laid
  // out for the usual screen.
  GetDisplay().workArea = {0, 0, 1366, 400};
  Open();
  EXPECT_LE(window->GetSize().y, 400);
  Wheel(Find(*window, "Type1"), -100);
  Click(Find(*window, "Type36"));
  Draw(0, 0.5);
  EXPECT_EQ(generator.StepTypes[0], 36);
}

TEST_F(StepSequencer, CancelTakesBackTheUsersEditsButNotTheHosts) {
  ZStepSequence expected = CopySteps(generator);
  Draw(0, 0.3);
  Find<ZControlValue>(*window, "Count").EnterValueText("12");
  Click(Find(*window, "StepBaseLowest"));
  EXPECT_EQ(generator.StepItemCount, 12);
  EXPECT_FALSE(generator.StepBaseLowest);
  // Twelve steps have thirteen borders, each with a label.
  EXPECT_EQ(Bars().AxisX.Renderer->Labels.size(), 13u);
  EXPECT_EQ(Bars().AxisY.Renderer->Labels[0].text, "-100%");

  // The host's change goes into the expected state too, because cancelling must leave it in place.
  expected.Values[5] = generator.StepValues[5] = 0.125;
  Draw(1, 0.3);  // before the window has seen the host's change
  sentValues.clear();
  Click(Find(*window, "cancelbutton"));
  EXPECT_EQ(CopySteps(generator), expected);
  // Only the two steps that the user drew are sent back. Step 5 belongs to the host and is not
  // reported.
  EXPECT_EQ(sentValues, (std::vector{0, 1}));
}

TEST_F(StepSequencer, EscapeTakesTheEditsBack) {
  const ZStepSequence before = CopySteps(generator);
  Draw(0, 0.3);
  Key(ZKeyCode::Escape);
  EXPECT_FALSE(window->TopLevel.IsShown());
  EXPECT_EQ(CopySteps(generator), before);
}

TEST_F(StepSequencer, OpeningChangesNothingAndPresetsReachTheHost) {
  Draw(0, 0.3);
  window->Presets.AddPreset("Mine");
  const ZStepSequence saved = CopySteps(generator);
  Click(Find(*window, "okbutton"));

  // Differs from both the defaults and the preset, so the test would notice if opening the window
  // wrote anything back.
  generator.StepItemCount = 1;
  generator.StepValues[4] = 0;
  generator.StepBaseLowest = false;
  const ZStepSequence before = CopySteps(generator);
  sentValues.clear();
  Open();
  EXPECT_EQ(CopySteps(generator), before);

  // Changed behind the window's back. The next tick has to bring the axis from -100% to 0% at its
  // lower end.
  generator.StepBaseLowest = true;
  Advance(ZGuiTimer::TickMilliseconds);
  EXPECT_EQ(Bars().AxisY.Renderer->Labels[0].text, "0%");
  Click(Find(*window, "presetnext"));
  EXPECT_EQ(generator.StepItemCount, 8);
  EXPECT_NEAR(generator.StepValues[0], saved.Values[0], 1e-6);
  // Step 4 was set to 0 above and is the last one that the preset changes, so its message comes
  // last.
  EXPECT_EQ(sentValues.back(), 4);
}

}  // namespace
