/*
 * Drives the equalizer's graph and the areas window with simulated mouse and keyboard input, then
 * compares the band values, change notices and drawn pixels with what is expected. The first
 * fixture shows a graph editor over a real equalizer; gestures are aimed through the graph's own
 * mapping, so the tests follow the layout. Drawing is deferred, so a test that reads pixels
 * invalidates what it changed and calls Settle first. The second fixture does the same for the
 * window that edits the list of areas, whose data the tests also change behind its back.
 */
#include <cmath>
#include <numbers>

#include "core/xml/xml_item.h"
#include "editor/equalizer/areas_graph.h"
#include "editor/equalizer/areas_window.h"
#include "editor/equalizer/band_ranges.h"
#include "editor/equalizer/pull_point_graph.h"
#include "editor/equalizer/response_graph.h"
#include "gui/base/caption_button.h"
#include "gui/graphs/graph_editor.h"
#include "gui/graphs/line_graph.h"
#include "gui/lists/list_box.h"
#include "product/dynamic_eq.h"
#include "tests/support/gui/gui_test.h"
#include "tests/support/gui/test_display.h"

namespace {

constexpr int Band = 3;  // the one that is on at first

// Shows the band markers of one equalizer in a window and records the band index of each change
// notice in changes. Tests that count notices clear that list first.
class BandGraphs : public GuiTest {
 protected:
  BandGraphs() {
    equalizer->SetProcessing(48000, 1);
    window.SetClientControl(&editor);
    editor.AddGraph(points);
    points.OnPointChange.AddHandler(&window, [this](auto& params) { changes.push_back(params.item); });
    Show(window, {700, 400});
  }

  // Gives the pixel nearest to a place in the graph. Frequencies are decimal logarithms of hertz,
  // so 3 means 1000 Hz.
  Spot At(double logFrequency, double gain) {
    return {editor, points.GetMapping(editor).ToNearestPixel({logFrequency, gain})};
  }
  // Aims at a marker where it is now, moved by an offset in pixels; it has to be called again once
  // the band has moved.
  Spot Beside(int index, ZPoint offset = {}) {
    return {editor, At(bands[index].Frequency, bands[index].Gain).point + offset};
  }

  /// What the equalizer does to a sine, in dB.
  double MeasureGain(double hertz, double sampleRate) {
    // One second of sound, so that the second half, which alone is measured, starts half a second
    // after the filters got their first sample.
    std::vector<float> sound(static_cast<size_t>(sampleRate));
    for (size_t i = 0; i < sound.size(); ++i)
      sound[i] = 0.01f * std::sin(2 * std::numbers::pi * hertz * i / sampleRate);
    float* channels[] = {sound.data()};
    equalizer->ProcessBands(nullptr, channels, static_cast<int>(sound.size()));
    double power = 0, weights = 0;
    const std::span settled = std::span(sound).last(sound.size() / 2);
    for (size_t i = 0; i < settled.size(); ++i) {
      // The weight fades to zero at both ends, so a period cut off there hardly changes the
      // result.
      const double weight = std::pow(std::sin(std::numbers::pi * i / settled.size()), 2);
      power += weight * settled[i] * settled[i];
      weights += weight;
    }
    // The mean square of a sine is half its squared amplitude, hence the factor 2. The input
    // amplitude 0.01 is -40 dB, which the 40 makes up for: an unchanged sine gives 0, one of
    // amplitude 0.02 about 6.
    return 10 * std::log10(2 * power / weights) + 40;
  }

  // The order of these members matters: bands, band and points all refer to the equalizer, so it
  // must be built before them and destroyed after them.
  std::unique_ptr<ZDynamicEqProcessor> equalizer = std::make_unique<ZDynamicEqProcessor>();
  std::span<BandPoint> bands = equalizer->GetBands();
  BandPoint& band = bands[Band];
  ZWindow window;
  ZGraphEditor& editor = window.Add<ZGraphEditor>("Graph");
  BandGraphType points{*equalizer};
  std::vector<int> changes;
};

// Compares the drawn curve with the gain measured on real sound, for each filter type, at two
// sample rates, scales and views.
TEST_F(BandGraphs, DrawnResponseLiesWithinAPixelOfTheSound) {
  constexpr ZColor Ink(255, 0, 255);
  EqShapeGraph response(*equalizer, 0);
  response.OwnColor = Ink;
  // Without fill and markers the curve is the one thing drawn in this ink.
  response.DrawFill = points.Visible = false;
  editor.AddGraph(response);
  band.Gain = 11;

  const struct {
    double sampleRate, scale;
    ZGraphRanges view;
  } setups[] = {{44100, 1, {}}, {96000, 2, {0.3, 0.7, 0.2, 0.9}}};
  for (const auto& setup : setups) {
    SetScale(setup.scale);
    editor.SetView(setup.view);
    equalizer->SetProcessing(setup.sampleRate, 1);
    for (int type = 0; type < equalizer->types.Count(); ++type) {
      band.Type = type;
      equalizer->UpdateFilters();
      editor.Invalidate();
      Settle();
      const ZBitmap picture = GetPixels(editor);
      const ZRect area = editor.GetGraphArea();
      const ZGraphMapping mapping = response.GetMapping(editor);
      int compared = 0;
      for (int x = area.left + 20; x < area.right; x += area.Width() / 9) {
        const double heard = mapping.ToPixelY(MeasureGain(std::pow(10, mapping.ToValueX(x)), setup.sampleRate));
        // Near the top and bottom the curve may be cut off, which would shift the centre of its
        // ink.
        if (heard < area.top + 10 || heard > area.bottom - 10) continue;
        double ink = 0, moment = 0;
        for (int y = area.top; y < area.bottom; ++y) {
          const ZColor pixel = picture.GetRow(y)[x];
          // The ink has full red and no green, so the difference tells how much of it a pixel
          // holds; the 20 drops faint tints.
          const int amount = std::max(pixel.red - pixel.green - 20, 0);
          ink += amount;
          moment += amount * y;
        }
        // The centre of the ink gives the height to a fraction of a pixel: amounts of 100 in row
        // 50 and 300 in row 51 give 50.75. A column without ink divides zero by zero, and the
        // resulting NaN fails the comparison too.
        EXPECT_NEAR(moment / ink, heard, 1) << "type " << type << " at " << x << ", " << setup.sampleRate << " Hz";
        compared++;
      }
      // Keeps a type from passing because all its columns were skipped.
      EXPECT_GT(compared, 0) << "type " << type;
    }
  }
}

TEST_F(BandGraphs, ResponseIsDrawnAtItsOwnRange) {
  EqShapeGraph response(*equalizer, 0);
  response.OwnColor = ZColor(255, 0, 255);
  points.Visible = false;
  editor.AddGraph(response);
  band.Gain = 9;
  equalizer->UpdateFilters();
  // Tells whether the response's fill covers the given gain at the frequency of the band.
  const auto isFilled = [&](double gain) {
    editor.Invalidate();
    Settle();
    const ZColor pixel = GetPixel(At(band.Frequency, gain));
    return pixel.red > pixel.green + 20;
  };
  // Without a range of its own the response uses the scale of the markers, so a fill up to 9 dB
  // lies between these two.
  EXPECT_TRUE(isFilled(7) && !isFilled(11));
  ZRelaxed<double> range(12);
  equalizer->displayRange = &range;
  // The markers' scale ends at 24 dB, and three quarters of that is 18, between the two places
  // tested.
  EXPECT_TRUE(isFilled(16) && !isFilled(20)) << "9 of 12 dB are three quarters of the height";
}

TEST_F(BandGraphs, ResponseHoldsTheLockOnlyWhileItCopies) {
  // Counts the locks held at the moment in depth and the calls of Lock in uses.
  struct CountingLock : ZSynchronizer {
    uint32_t Lock(uint32_t) override { return ++depth, ++uses, 0; }
    void Unlock() override { --depth; }
    int depth = 0, uses = 0;
  } lock;
  struct Probe : EqShapeGraph {
    Probe(ZEqualizerBase& equalizer, CountingLock& lock) : EqShapeGraph(equalizer, 0), lock(lock) {}
    // Runs while the curve is drawn and adds up the locks held then, so the sum stays 0 if the
    // lock was given back before. It is mutable because this method is const.
    double ValueAt(double) const override { return depthWhileDrawing += lock.depth, 0; }
    CountingLock& lock;
    mutable int depthWhileDrawing = 0;
  } response(*equalizer, lock);
  equalizer->lock = &lock;
  editor.AddGraph(response);
  Settle();
  // Takes the lock away before it goes out of scope, as the equalizer outlives it.
  equalizer->lock = nullptr;
  EXPECT_EQ(std::pair(lock.uses, response.depthWhileDrawing), std::pair(1, 0));
}

TEST_F(BandGraphs, BandOutOfViewLeavesNoTraceBesideTheArea) {
  const auto getMargin = [&](bool showsBands) {
    points.Visible = showsBands;
    editor.Invalidate();
    Settle();
    const ZBitmap picture = GetPixels(editor);
    // Copies all pixel rows above the graph area, where nothing of a hidden band may appear.
    return std::vector<ZColor>(picture.GetRow(0), picture.GetRow(editor.GetGraphArea().top));
  };
  editor.SetView({0, 1, 0, 0.5});  // up to 0 dB
  EXPECT_NE(getMargin(true), getMargin(false)) << "on the edge it is shown whole";
  // The view now spans 24 dB in less than 400 pixels, so 0.3 dB puts the centres at most 5 pixels
  // above the edge. A marker drawn there without clipping would still reach into the margin.
  for (BandPoint& each : bands) each.Gain = 0.3;
  EXPECT_EQ(getMargin(true), getMargin(false));
}

TEST_F(BandGraphs, MarkerFollowsThePointerAsFarAsTheKeysAllow) {
  const double start = band.Frequency;
  const ZPoint distance = At(3.3, 12).point - Beside(Band).point;
  // Shift holds the frequency and Alt the gain. Ctrl moves by 0.0005 of the full range per pixel,
  // 3 decades across and 48 dB up, so 100 pixels up add 2.4 dB. The minus is there because pixel
  // rows count downwards.
  const struct {
    uint8_t keys;
    double frequency, gain;
  } cases[] = {{0, 3.3, 12},
               {ZKeys::Shift, start, 12},
               {ZKeys::Alt, 3.3, 0},
               {ZKeys::Ctrl, start + distance.x * 0.0005 * 3, -distance.y * 0.0005 * 48}};
  for (const auto& c : cases) {
    band.Frequency = start;
    band.Gain = 0;
    changes.clear();
    Press(Beside(Band));
    EXPECT_EQ(equalizer->currentBand, Band);
    MoveBy(distance, c.keys);
    // These moves cancel out and come without keys; the marker must not jump to where it would be
    // had no key been held.
    for (const int unsteady : {1, -1}) MoveBy({unsteady, unsteady});  // as the key is let go before the button
    Release();
    EXPECT_NEAR(band.Frequency, c.frequency, 0.005) << int(c.keys);  // a pixel
    EXPECT_NEAR(band.Gain, c.gain, 0.16) << int(c.keys);
    // The three moves give one notice each and the drag as a whole one more. Without live
    // notification, below, that single one is left.
    EXPECT_EQ(changes, std::vector(4, Band));
    EXPECT_EQ(equalizer->currentBand, -1);
  }

  points.LiveNotification = false;
  changes.clear();
  Drag(Beside(Band), {-2000, -2000}, 0, 5);
  EXPECT_EQ(std::pair(band.Frequency.Get(), band.Gain.Get()), std::pair(BandPoint::LowestFrequency, 24.0));
  EXPECT_EQ(changes, std::vector({Band}));
}

TEST_F(BandGraphs, MarkerKeepsItsDistanceFromThePointer) {
  // The gain that one pixel stands for, positive because a smaller row is a higher gain.
  const double unit = points.GetMapping(editor).ToValueY(0) - points.GetMapping(editor).ToValueY(1);
  // Grabbed 7 pixels below its centre and pulled up by 10, the marker rises by 10. Had it jumped
  // to the pointer first, it would rise by 3.
  Drag(Beside(Band, {-6, 7}), {0, -10});
  EXPECT_NEAR(band.Gain, 10 * unit, unit / 2);
  Drag(Beside(Band, {6, -7}), {0, -2000});
  EXPECT_EQ(band.Gain, 24) << "it still reaches the edge";
}

TEST_F(BandGraphs, DraggingAlongOneAxisLeavesTheOtherValueAsItIs) {
  const double frequency = band.Frequency = std::log10(1000);
  band.Gain = 0;
  // The values must change by the distance moved and not be read back from the pixel under the
  // pointer, or rounding would keep the way back from ending where it began.
  for (const ZPoint distance : {ZPoint{0, -20}, {30, 0}, {0, 20}}) Drag(Beside(Band), distance);
  EXPECT_NEAR(band.Gain, 0, 1e-9);
  Drag(Beside(Band), {-30, 0});
  EXPECT_NEAR(band.Frequency, frequency, 1e-9);

  band.Gain = 0;
  Drag(Beside(Band, {2, -3}), {50, 0});
  EXPECT_EQ(band.Gain, 0);
}

TEST_F(BandGraphs, WhatIsOutOfViewDoesNotReactBesideTheGraph) {
  band.Gain = 0;
  // Starts the view 0.03 decades to the right of the band, so its marker falls just outside the
  // graph area but still inside the editor, as the two asserts make sure.
  const double left = (band.Frequency + 0.03 - BandRanges.MinX) / (BandRanges.MaxX - BandRanges.MinX);
  editor.SetView({left, left + 0.3, 0, 1});
  const ZRect& area = editor.GetGraphArea();
  const Spot hidden = Beside(Band);
  ASSERT_LT(hidden.point.x, area.left);
  ASSERT_GT(hidden.point.x, 0);
  const double frequency = band.Frequency, width = band.Q;
  Wheel(hidden, 1);
  Drag(hidden, {50, -50});
  DoubleClick(hidden);
  EXPECT_EQ(std::tuple(band.Frequency.Get(), band.Gain.Get(), band.Q.Get(), band.Enabled.Get()),
            std::tuple(frequency, 0.0, width, true));

  const int shown = area.left + 5 - hidden.point.x;  // on the visible part of its width bar
  // Sets the view anew, so that the offset worked out above holds whatever the gestures did to it.
  editor.SetView({left, left + 0.3, 0, 1});
  band.Q = 1;
  Drag(Beside(Band, {shown, 0}), {-20, 0});
  EXPECT_LT(band.Q, 1) << "what can be seen can be used";
}

TEST_F(BandGraphs, PassLinesAndBandsGetThePressesMeantForThem) {
  ZLineGraphVerticalLogFrequency line;
  ZRelaxed<double> frequency = BandPoint::LowestFrequency;
  line.Value = &frequency;
  // Tells the line what part of a band lies under the pointer, which it needs to decide whether a
  // press is its own.
  line.FindOther = [&](const ZGraphEditor&, ZPoint point) {
    using enum ZLineGraphVertical::Other;
    const auto hit = points.HitTest(editor, point);
    return !hit ? Nothing : hit->part == ZPullPointGraph::Part::Marker ? Point : Handle;
  };
  editor.InsertGraph(0, line);
  // At the lowest frequency the marker wins the press, and the line can still be taken away from
  // the marker, here at -20 dB.
  band.Frequency = BandPoint::LowestFrequency;
  band.DynamicsDepth = 0;
  Drag(Beside(Band), {100, 0});
  EXPECT_GT(band.Frequency, BandPoint::LowestFrequency + 0.1);
  EXPECT_EQ(frequency, BandPoint::LowestFrequency);
  Drag(At(BandPoint::LowestFrequency, -20), {100, 0});
  EXPECT_GT(frequency, BandPoint::LowestFrequency + 0.1);

  band.Frequency = frequency.Get();
  Drag(Beside(Band), {100, 0});
  EXPECT_LT(band.Frequency, frequency) << "elsewhere the thin line is the harder one to hit";

  Press(At(frequency, -20));
  Wheel(Beside(Band), 1);
  Release();
  EXPECT_EQ(band.Q, DefaultWidth) << "the wheel belongs to the drag of the line";

  changes.clear();
  DoubleClick(At(frequency, -20));
  EXPECT_TRUE(changes.empty()) << "two quick presses on the line put no band there";
  band.Frequency = frequency - 0.15;
  DoubleClick(At(frequency, band.Gain));
  RightClick(At(frequency, band.Gain));
  EXPECT_TRUE(changes.empty()) << "nor do they, or a right click, reset a width whose bar lies under it";
  band.Frequency = frequency.Get();
  // The first press and move go to the line. The second press toggles the band in both passes, so
  // it is off after the first and on after the second, which is why Enabled equals closedMenu. The
  // line goes back to its old place unless a menu was closed in between.
  for (const bool closedMenu : {false, true}) {
    const double before = frequency;
    Press(Beside(Band));
    MoveBy({2, 1});
    Release();
    EXPECT_NE(frequency, before);
    PressAgain(closedMenu);
    EXPECT_EQ(band.Enabled, closedMenu);
    EXPECT_EQ(frequency == before, !closedMenu) << "an unsteady double click is for the band alone";
  }
}

TEST_F(BandGraphs, HandlesCountEveryPixelOnceWithAndWithoutWarping) {
  for (const bool warps : {true, false}) {
    GetDisplay().allowsWarp = warps;
    band.Q = 0.5;
    Press(Beside(Band, {-30, 0}));
    for (int i = 0; i < 4; ++i) MoveBy({-5, 0});
    MoveBy({10, 0}, ZKeys::Ctrl);
    Release();
    // The left handle widens the band by 0.005 per pixel outwards, and Ctrl makes that a tenth: 20
    // pixels out and 10 back give 0.5 + 0.1 - 0.005 = 0.595.
    EXPECT_NEAR(band.Q, 0.5 + 20 * 0.005 - 10 * 0.0005, 1e-12);

    Press(Beside(Band, {0, 15}));
    for (int i = 0; i < 5; ++i) MoveBy({0, -5});
    Release();
    // 25 pixels at 0.005 of 48 dB each make 6 dB.
    EXPECT_NEAR(band.DynamicsDepth, 6, 1e-12);

    // A right click resets one handle, a double click the other. The next pass relies on the depth
    // being 0 again.
    RightClick(Beside(Band, {0, -40}));
    DoubleClick(Beside(Band, {59, 0}));
    EXPECT_EQ(std::pair(band.Q.Get(), band.DynamicsDepth.Get()), std::pair(DefaultWidth, 0.0));
  }
}

TEST_F(BandGraphs, WheelSetsTheWidthOnlyOfTypesThatHaveOne) {
  Wheel(Beside(Band), -2);
  // One notch is worth 0.025, and a wheel used on a marker must not zoom the view as well.
  EXPECT_NEAR(band.Q, DefaultWidth - 0.05, 1e-12);
  EXPECT_EQ(editor.GetView(), ZGraphRanges());
  band.Type = static_cast<int>(DynamicBandType::LowSlope);
  Wheel(Beside(Band), 1);
  EXPECT_NEAR(band.Q, DefaultWidth - 0.05, 1e-12);
}

TEST_F(BandGraphs, WheelThatZoomsLeavesTheBandAsItIsThatComesUnderThePointer) {
  editor.SetView({0.3, 0.7, 0.3, 0.7});
  const Spot spot = Beside(Band, {12, 0});
  Wheel(spot, -4);
  EXPECT_GT(editor.GetView().MaxX - editor.GetView().MinX, 0.9);
  EXPECT_EQ(band.Q, DefaultWidth);
  // After a pause a turn of the wheel no longer belongs to the zoom before it, so the same spot
  // now sets the width.
  Advance(600);
  Wheel(spot, -1);
  EXPECT_LT(band.Q, DefaultWidth) << "the next turn is meant for it";
}

TEST_F(BandGraphs, WheelDuringADragIsForTheDraggedBand) {
  BandPoint& other = bands[1];  // the first of two markers in one place gets the wheel
  other.Enabled = true;
  Press(Beside(Band));
  MoveBy(Beside(1).point - Beside(Band).point);
  Wheel(Beside(1), -2);
  EXPECT_NEAR(band.Q, DefaultWidth - 0.05, 1e-12);
  EXPECT_EQ(other.Q, DefaultWidth);
  // With Ctrl the marker covers a tenth of the way, so the pointer ends up far from it. The two
  // notches below, one of them outside the editor, still reach the band and undo the 0.05 from
  // above.
  MoveBy({0, -60}, ZKeys::Ctrl);  // the pointer leaves the marker behind
  Wheel({editor, Beside(1).point - ZPoint{0, 60}}, 1);
  Wheel({editor, {100, -50}}, 1);
  Release();
  EXPECT_NEAR(band.Q, DefaultWidth, 1e-12);
  EXPECT_EQ(editor.GetView(), ZGraphRanges());
}

TEST_F(BandGraphs, DoubleClickTogglesABandOrRevivesTheNearest) {
  bands[2].Frequency = band.Frequency;  // an enabled marker wins over a disabled one
  DoubleClick(Beside(Band));
  EXPECT_FALSE(band.Enabled || bands[2].Enabled);

  // A depth left over from earlier use must be cleared when the double click on an empty place
  // brings this band back.
  bands[6].DynamicsDepth = 9;
  DoubleClick(At(4.2, -12));
  EXPECT_TRUE(bands[6].Enabled);
  EXPECT_NEAR(bands[6].Gain, -12, 0.08);
  EXPECT_EQ(std::pair(bands[6].Type.Get(), bands[6].DynamicsDepth.Get()), std::pair(0, 0.0));

  changes.clear();
  DoubleClick({editor, {editor.GetGraphArea().left - 15, editor.GetGraphArea().top + 50}});
  EXPECT_TRUE(changes.empty()) << "on an axis text";
  // With all bands on there is none left to bring back, so the double click does nothing.
  for (BandPoint& each : bands) each.Enabled = true;
  DoubleClick(At(1.5, 20));
  EXPECT_TRUE(changes.empty());
}

TEST_F(BandGraphs, AnUnsteadyDoubleClickLeavesTheBandInItsPlace) {
  const auto getPlace = [&] { return std::pair(band.Frequency.Get(), band.Gain.Get()); };
  const auto start = getPlace();
  // The second press always toggles the band, but it takes back the small move of the first one
  // just when no menu was closed in between. That case stands last because it leaves the band away
  // from start.
  const struct {
    uint8_t keys;
    bool closedMenu;
  } cases[] = {{0, false}, {ZKeys::Ctrl, false}, {0, true}};
  for (const auto [keys, closedMenu] : cases) {
    Press(Beside(Band), keys);
    MoveBy({2, -3}, keys);
    Release(keys);
    EXPECT_NE(getPlace(), start);
    PressAgain(closedMenu);
    EXPECT_FALSE(band.Enabled);
    EXPECT_EQ(getPlace() == start, !closedMenu);
    band.Enabled = true;
  }
}

TEST_F(BandGraphs, RightClickNamesTheBandOnlyWhenReleasedOnIt) {
  using Click = std::pair<int, bool>;
  std::vector<Click> clicked;
  points.OnPointRightClick.AddHandler(&window, [&](auto& params) { clicked.push_back({params.item, params.ctrl}); });
  // The marker answers up to 9 pixels from its centre, corners included, and not at 10; at scale 2
  // this becomes 18. Pressing on one marker and releasing on another names neither.
  RightClick(Beside(0, {9, -9}));
  RightClick(Beside(0, {10, 0}));
  Drag(Beside(1), Beside(0).point - Beside(1).point, ZKeys::RightButton);
  SetScale(2);
  RightClick(Beside(6, {18, 18}), ZKeys::Ctrl);

  // A tense hand presses both buttons.
  Press(Beside(Band));
  MoveBy({20, -20});
  RightClick(Beside(Band));
  const double gain = band.Gain;
  MoveBy({0, -20});
  Release();
  EXPECT_GT(band.Gain, gain) << "the drag goes on";
  // The other way round: a left drag while the right button is held also keeps its release from
  // counting as a click.
  Press(Beside(Band), ZKeys::RightButton);
  Drag(Beside(Band), {-20, 20});
  Release(ZKeys::RightButton);
  EXPECT_EQ(clicked, std::vector<Click>({{0, false}, {6, true}}));
}

TEST_F(BandGraphs, InterruptedDragReleasesTheSoloedBand) {
  Press(Beside(Band));
  // Hiding the editor ends the drag without a release, and the band must be let go and reported
  // all the same.
  editor.SetVisible(false);
  Settle();
  EXPECT_EQ(equalizer->currentBand, -1);
  EXPECT_EQ(changes, std::vector({Band}));
}

TEST_F(BandGraphs, AreasStandInTheirRows) {
  ZAreas& areas = equalizer->areas;
  ZAreasGraph graph(areas);
  editor.AddGraph(graph);
  points.Visible = false;
  areas.alpha = 1;
  // The first area has its limits swapped and must still cover 2.5. The disabled one in row 9 must
  // not count when the rows are stretched.
  areas.items = {{.name = "", .minimum = 3, .maximum = 2, .color = {255, 0, 0}, .row = 2},
                 {.name = "", .minimum = 2, .maximum = 3, .color = {0, 0, 255}, .row = 3, .height = 2},
                 {.enabled = 0, .row = 9}};
  // Rows count from 0, so with rows of a sixth row 2 is the third sixth, and the blue area fills
  // rows 3 and 4. Stretched, these three rows share the height, two sixths each. From the top and
  // inverted, the block keeps its place below two empty rows but swaps its order, which reads
  // ".rbb.." from the bottom.
  const struct {
    bool maximize, fromTop, invert;
    const char* sixths;  // from the bottom
  } cases[] = {{true, false, false, "rrbbbb"},
               {true, true, false, "bbbbrr"},
               {true, false, true, "bbbbrr"},
               {false, false, false, "..rbb."},
               {false, true, true, ".rbb.."}};
  areas.rowHeight = editor.GetGraphArea().Height() / 6;
  for (const auto& c : cases) {
    areas.maximizeRows = c.maximize;
    areas.fromTop = c.fromTop;
    areas.invertRows = c.invert;
    graph.Invalidate();
    Settle();
    std::string sixths;
    // Steps of 8 dB over a height of 48 hit the middle of each sixth.
    for (int gain = -20; gain <= 20; gain += 8) {
      const ZColor pixel = GetPixel(At(2.5, gain));
      // The areas are opaque and have no green, so green means that none covers the pixel.
      sixths += pixel.green > 0 ? '.' : pixel.red > 0 ? 'r' : 'b';
    }
    EXPECT_EQ(sixths, c.sixths);
  }
}

class AreasWindow : public GuiTest {
 protected:
  AreasWindow() { Show(window); }
  // The new area's name can be typed at once, without a click into a field.
  void Add(const char* name) {
    Click(*list.CaptionButtons[0]->Button);
    Type(name);
  }
  // Lists the areas in their order, each with + if enabled or - if not.
  std::string Names() {
    std::string names;
    for (const auto& item : areas.items) names += item.name.ToUTF8() + (item.enabled ? "+" : "-");
    return names;
  }
  Spot On(const ZRect& rect) { return {list, {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}}; }

  ZAreas areas;
  ZAreasWindow window{nullptr, areas, GetHome().GetPath("")};
  ZListBoxBase& list = Find<ZListBoxBase>(window, "ListBox");
};

TEST_F(AreasWindow, AddsRenamesChecksMovesAndDeletes) {
  ZControl& remove = *list.CaptionButtons[1]->Button;
  EXPECT_FALSE(Find(window, "Properties").IsEnabled() || remove.IsEnabled());
  Add("Bass");
  Add("Air");
  EXPECT_TRUE(remove.IsEnabled());
  // The properties act on the area added last, so Air moves to row 1 and Bass stays in row 0.
  Wheel(Find(window, "Properties/Row"), 1);
  EXPECT_EQ(Names(), "Bass+Air+");
  EXPECT_EQ(std::pair(areas.items[0].row, areas.items[1].row), std::pair(0, 1));

  Click(On(list.GetCheckBoxRect(0)));
  // The dragged area stays the current one, so the click on remove below deletes Air and not Bass.
  Drag(On(list.GetItemRect(1)), {0, -list.GetRowHeight()});
  EXPECT_EQ(Names(), "Air+Bass-");
  Click(remove);
  Click(Find(window, "FromTop"));
  EXPECT_EQ(Names(), "Bass-");
  EXPECT_TRUE(areas.fromTop);
  Click(remove);
  EXPECT_FALSE(remove.IsEnabled());
}

TEST_F(AreasWindow, ShowsWhatIsLoadedMeanwhileAndNeverUndoesIt) {
  Add("Kept");
  window.Presets.AddPreset("one area");
  ZXMLItem nothing;
  // With false, Store reads the areas from the item, and an empty item leaves none. The wheel
  // turns before the window had time to notice, and must not write the old area back.
  areas.Store({false, nothing});
  Wheel(Find(window, "Properties/Row"), 1);
  EXPECT_EQ(Names(), "");
  EXPECT_FALSE(Find(window, "Properties").IsEnabled());

  ASSERT_TRUE(window.Presets.LoadPresetAt(0));
  Settle();
  EXPECT_EQ(list.GetCurrentItemText(), "Kept");
  areas.Store({false, nothing});
  // No input this time: the window has to notice the change by itself as time passes.
  Advance(100);
  EXPECT_EQ(list.Count(), 0);
}

}  // namespace
