/*
 * Tests how an effect's signal generators, envelopes and ADSR become parameters that a host can
 * number, name, set and ramp. The Effect declares one record for each, the fixture has adapters
 * made for them, and the tests find parameters by name. A set parameter goes through its adapter
 * into a field of the model, and the effect is then told once with the index -1. In the other
 * direction, editors fire events, and the plug-in passes on to the host the values that differ
 * from what it knows.
 */
#include <gtest/gtest.h>

#include "core/base/random.h"
#include "dsp/envelopes/adsr.h"
#include "dsp/generator/signal_generator.h"
#include "plugin/automation/model_editors.h"
#include "plugin/effect/effect.h"
#include "tests/plugin/test_plugin.h"
#include "tests/support/audio_thread_guard.h"

namespace {

struct SignalEditor final : ZSignalEditorSlot {
  void Actualise() override {}
  // Keeps the windows in the order of the calls, so a test sees both which were updated and how
  // often.
  void UpdateWindowLayout(Window window) override { windows.push_back(window); }
  std::vector<Window> windows;
};

struct GraphEditor final : ZParameterEditorSlot {
  void Actualise() override { shown++; }
  int shown = 0;
};

struct Graph final : ZEnvelopeGraphSlot {
  explicit Graph(ZEnvelope& envelope) : envelope(&envelope) {}
  ZEnvelope& GetEnvelope() override { return *envelope; }
  void OnPointSet() override { pointsSet++; }
  // A pointer, because one test makes the graph show another envelope while it runs.
  ZEnvelope* envelope;
  int pointsSet = 0;
};

/// Over 0 to 10 and -2 to 2.
ZEnvelope MakeEnvelope(std::initializer_list<double> places) {
  ZEnvelope envelope;
  // With these ranges a position of 0.6 means X = 6, and 0.25 means Y = -2 + 0.25 * 4 = -1.
  envelope.MaxX = 10;
  envelope.MinY = -2;
  envelope.MaxY = 2;
  for (double x : places) envelope.Points.push_back({.X = x});
  return envelope;
}

/// A special record of each kind.
struct Effect final : ZPlugin {
  Effect() {
    // Keys don't follow the order of the array: sorted by them, the records come as Curve, Tone,
    // Drawn, Note, Wave.
    const auto declare = [this](int i, const char* name, int sortKey, auto model) {
      records[i].name = name;
      records[i].sortKey = sortKey;
      records[i].model = model;
    };
    // The models point to members of this object, so they are valid only while it stays where it
    // is.
    declare(0, "Wave", 80, ZSignalModel{&wave});
    // The extent gives Tone the parameters of its 64 harmonics; Wave, declared without it, ends
    // with the shape harmonics.
    declare(1, "Tone", 2, ZSignalModel{&tone, &toneEditor, ZSignalModel::Extent::Harmonics});
    declare(2, "Note", 79, ZADSRModel{&note});
    declare(3, "Curve", 1, ZEnvelopeModel{&curve, &curveGraph, &curveEditor});
    declare(4, "Drawn", 3, ZEnvelopeGraphModel{&drawnGraph, &drawnEditor});
    // In parameter names the second text comes first: "Second - First - Wave".
    records[0].firstText = "First";
    records[0].secondText = "Second";
    information.specialRecords = records;
  }
  // Only calls with -1 count, which is how a change in a special record is announced.
  void SetParameter(int index) override { changes += index == -1; }
  void Process(const ZEffectHostData&, const float* const*, float* const*, int) override {}

  ZSignalGenerator wave, tone;
  ZADSR note;
  // Hosts see five points of each envelope. With three and six points, both missing and surplus
  // ones are covered.
  ZEnvelope curve = MakeEnvelope({2, 5, 8}), drawn = MakeEnvelope({0, 1, 2, 3, 4, 9});
  Graph drawnGraph{drawn};
  ZViewSlot<ZSignalEditorSlot> toneEditor;
  ZViewSlot<ZEnvelopeGraphSlot> curveGraph;
  ZViewSlot<ZParameterEditorSlot> curveEditor, drawnEditor;
  ZSpecialRecord records[5];
  int changes = 0;
};

struct SpecialRecords : testing::Test {
  SpecialRecords() {
    CreateParameterAutomationAdapters(plugin, effect);
    plugin.UpdateAutomationAdapters();
    plugin.SetHost(&host);
  }
  int ID(const std::string& name) {
    for (int i = 0; i < plugin.GetParameterCount(); i++)
      if (plugin.GetParameterID(i).ToUTF8() == name) return i;
    // The test fails but runs on with parameter 0, so later messages may be mere consequences.
    ADD_FAILURE() << "no " << name;
    return 0;
  }
  void Set(const std::string& name, double position) { plugin.SetParameter(ID(name), position); }

  TestHost host;
  Effect effect;
  // Declared last and therefore destroyed first, while the effect and the host that it uses still
  // exist.
  TestPlugin plugin;
};

TEST_F(SpecialRecords, AreNumberedByTheirKeys) {
  // The families in their expected order, each given by its two ends. Tone is split: its first
  // four come before Drawn, the rest after it. A family of 20 is five points with four aspects
  // each, and the 138 are ten settings of the generator and post-processor plus level and phase of
  // 64 harmonics.
  const struct {
    const char *first, *last;
    int count;
  } families[] = {
      {"Curve - Point 1 X", "Curve - Point 5 smoothness", 20},
      {"Tone - Shape", "Tone - Smoothness", 4},
      {"Drawn - Point 1 X", "Drawn - Point 5 smoothness", 20},
      {"Tone - Step sequencer - Value 1", "Tone - Step sequencer - Shape 32", 64},
      {"Tone - Transformations - Phase", "Tone - Transformations - Halve", 4},
      {"Tone - Shape harmonics - Level 1", "Tone - Shape harmonics - Phase 7", 14},
      {"Tone - Generator - Harmonicity", "Tone - Harmonics - Phase 64", 138},
      {"Note - Delay", "Note - Reserved", 11},
      {"Second - First - Wave - Shape", "Second - First - Wave - Shape harmonics - Phase 7", 86},
  };
  // Walks through the numbers family by family, so a wrong count or a gap makes the following
  // names fail too.
  int next = 0;
  for (const auto& family : families) {
    EXPECT_EQ(plugin.GetParameterID(next).ToUTF8(), family.first);
    next += family.count;
    EXPECT_EQ(plugin.GetParameterID(next - 1).ToUTF8(), family.last);
  }
  EXPECT_EQ(plugin.GetParameterCount(), next);
  EXPECT_EQ(effect.tone.Lock, &plugin.channelCountLock) << "the worker renders beside the host's changes";
}

TEST_F(SpecialRecords, ReachTheirSettingsAndTellTheEffect) {
  const auto& operations = effect.tone.Operations;
  const auto& harmonics = effect.tone.Harmonics;
  const auto& post = harmonics.PostProcess;
  const auto& points = effect.curve.Points;
  // Some settings run from -1 to 1, so a position of 0.75 gives 0.5 and 0.1 gives -0.8. Magnitudes
  // are floats, which can't hold 0.3 to within 1e-12 but do hold 0.25, so new cases for them need
  // values of that kind.
  const struct {
    const char* name;
    double position;
    const char* text;
    std::variant<const double*, const float*> setting;
    double value;
  } cases[] = {
      {"Second - First - Wave - Smoothness", 0.3, "30.0%", &effect.wave.Smoothness, 0.3},
      {"Tone - Shape harmonics - Level 1", 0.75, "50.0%", &operations.HarmonicLevels[0], 0.5},
      {"Tone - Shape harmonics - Phase 7", 0.25, "25.0%", &operations.HarmonicPhases[6], 0.25},
      {"Tone - Generator - Harmonicity", 0.1, "-80.0%", &harmonics.Harmonicity, -0.8},
      {"Tone - Generator - Slope", 0.2, "-60.0%", &harmonics.Slope, -0.6},
      {"Tone - Generator - Fullness", 0.3, "30.0%", &harmonics.Fullness, 0.3},
      {"Tone - Generator - Fundamental minimum", 0.4, "40.0%", &harmonics.FundamentalMinimum, 0.4},
      {"Tone - Generator - Sample ratio", 0.5, "50.0%", &harmonics.SampleRatio, 0.5},
      {"Tone - Post-processor - Sharpen", 0.6, "20.0%", &post.Sharpen, 0.2},
      {"Tone - Post-processor - Noise", 0.7, "70.0%", &post.Noise, 0.7},
      {"Tone - Post-processor - Clean", 0.8, "80.0%", &post.Clean, 0.8},
      {"Tone - Post-processor - Compress", 0.9, "90.0%", &post.Compress, 0.9},
      {"Tone - Post-processor - Harmonize", 1, "100.0%", &post.Harmonize, 1},
      {"Tone - Harmonics - Level 1", 0.25, "25.0%", &harmonics.Magnitudes[0], 0.25},
      {"Tone - Harmonics - Phase 64", 0.75, "75.0%", &harmonics.Phases[63], 0.75},
      {"Note - Attack", 0.5, "625 ms", &effect.note.Attack, 0.625},
      {"Curve - Point 2 X", 0.6, "60.0%", &points[1].X, 6},
      {"Curve - Point 3 Y", 0.25, "25.0%", &points[2].Y, -1},
      {"Curve - Point 1 curvature", 0.25, "-50.0%", &points[0].Curvature, -0.5},
      {"Curve - Point 1 smoothness", 0.7, "70.0%", &points[0].SmoothX2, 0.7},
      {"Drawn - Point 5 X", 0.8, "80.0%", &effect.drawn.Points[4].X, 8},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const int identifier = ID(c.name);
    EXPECT_EQ(plugin.GetParameterValueNameFrom01(identifier, c.position).ToUTF8(), c.text);
    // The text has to lead back to the position, or a value typed as it is displayed would move
    // the parameter.
    EXPECT_NEAR(plugin.ParseParameterValueName(identifier, c.text), c.position, 1e-12);
    plugin.SetParameter(identifier, c.position, true);
    EXPECT_NEAR(std::visit([](auto* setting) -> double { return *setting; }, c.setting), c.value, 1e-12);
    EXPECT_NEAR(plugin.GetParameter(identifier), c.position, 1e-12);
    EXPECT_EQ(plugin.GetParameterValueName(identifier).ToUTF8(), c.text);
    // Takes the count and sets it back to 0 for the next case.
    EXPECT_EQ(std::exchange(effect.changes, 0), 1);
  }

  // A reserved parameter and a point that the three-point curve lacks exist for the host, but
  // setting them does nothing and the effect isn't told. The missing point reads as 0 with an
  // empty text.
  Set("Note - Reserved", 0.3);
  Set("Curve - Point 4 Y", 0.3);
  EXPECT_EQ(effect.changes, 0);
  EXPECT_EQ(plugin.GetParameter(ID("Curve - Point 4 curvature")), 0);
  EXPECT_TRUE(plugin.GetParameterValueName(ID("Curve - Point 4 Y")).IsEmpty());

  // The graph now shows the curve, whose third point was set to Y = -1 above, and the parameter
  // follows it to 0.25.
  effect.drawnGraph.envelope = &effect.curve;
  EXPECT_EQ(plugin.GetParameter(ID("Drawn - Point 3 Y")), 0.25) << "whatever the graph shows";
}

TEST_F(SpecialRecords, MakeHarmonicsAnewUnlessTheyWereSetByHandSince) {
  // Whichever came last decides, the generator or a harmonic set by hand. Smoothness and the shape
  // harmonics are neither: they don't cancel a pending synthesis, and the latter doesn't start
  // one.
  const struct {
    std::vector<std::string> names;
    bool synthesized;
  } cases[] = {
      {{"Shape harmonics - Level 1"}, false},
      {{"Post-processor - Harmonize"}, true},
      {{"Generator - Slope", "Smoothness"}, true},
      {{"Generator - Slope", "Harmonics - Level 1"}, false},
      {{"Harmonics - Phase 1", "Generator - Slope"}, true},
  };
  // No case sets this harmonic itself, so the mark 0.123 disappears only when all harmonics are
  // made anew.
  float& magnitude = effect.tone.Harmonics.Magnitudes[2];
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::PrintToString(c.names));
    magnitude = 0.123f;
    for (const std::string& name : c.names) Set("Tone - " + name, 0.4);
    // There is something to render in every case, even when the harmonics stay.
    EXPECT_TRUE(effect.tone.RenderIfPending());
    EXPECT_EQ(magnitude != 0.123f, c.synthesized);
  }
}

TEST_F(SpecialRecords, KeepPointsInOrderAndHeedTheirFlags) {
  using Point = ZEnvelope::ControlPoint;
  // A point stops 1e-10 short of its neighbours: 0.9 would be X = 9, but the third point is at 8.
  // The last point may go to the end of the range, and between two points at the same place there
  // is no room at all. XFixed and YFixed hold one coordinate, and Locked holds the curvature too.
  const struct {
    ZEnvelope envelope;
    uint8_t flags;
    const char* aspect;
    double position;
    Point expected;
  } cases[] = {
      {MakeEnvelope({2, 5, 8}), 0, "X", 0.9, {.X = 8 - 1e-10}},
      {MakeEnvelope({2, 5, 8}), 0, "X", 0.1, {.X = 2 + 1e-10}},
      {MakeEnvelope({2, 5}), 0, "X", 1, {.X = 10}},
      {MakeEnvelope({0, 0, 0}), 0, "X", 0.5, {.X = 0}},
      {MakeEnvelope({2, 5, 8}), ZEnvelope::XFixed, "X", 0.6, {.X = 5}},
      {MakeEnvelope({2, 5, 8}), ZEnvelope::XFixed, "Y", 1, {.X = 5, .Y = 2}},
      {MakeEnvelope({2, 5, 8}), ZEnvelope::YFixed, "Y", 1, {.X = 5}},
      {MakeEnvelope({2, 5, 8}), ZEnvelope::Locked, "X", 0.6, {.X = 5}},
      {MakeEnvelope({2, 5, 8}), ZEnvelope::Locked, "curvature", 1, {.X = 5}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    ZEnvelope expected = effect.curve = c.envelope;
    expected.Points[1] = c.expected;
    expected.Points[1].Flags = effect.curve.Points[1].Flags = c.flags;
    Set(std::string("Curve - Point 2 ") + c.aspect, c.position);
    // Compares the whole envelope, so the neighbours must not have moved either.
    EXPECT_EQ(effect.curve, expected);
    // The effect is told even when a flag has kept the point in place.
    EXPECT_EQ(std::exchange(effect.changes, 0), 1);
  }
}

TEST_F(SpecialRecords, RampPointsAndEndWhereTheyWereSet) {
  plugin.SetMaxBlockSize(1024);
  ASSERT_TRUE(plugin.InitProcessing());
  TestBlock block(1024);
  block[0];
  block[1];
  // A first block with the old settings, from which the ramps of the next one start.
  plugin.ProcessHostBlock(block, block, 1024);

  // The first point goes past where the second one was; the user rounds one side of a corner.
  Set("Curve - Point 2 X", 0.7);
  // 6.9 lies beyond the 5 where the second point was, so that one had to be moved first; otherwise
  // this point would have stopped just before 5.
  Set("Curve - Point 1 X", 0.69);
  Set("Curve - Point 3 Y", 1);
  Set("Curve - Point 1 Y", 1);  // a modulator ends this ramp alone
  // Written straight into the envelope, not through a parameter. The end of the ramps must not
  // overwrite it.
  effect.curve.Points[1].SmoothX1 = 0.5;
  ZEnvelope expected = effect.curve;
  const int height = ID("Curve - Point 3 Y"), modulated = ID("Curve - Point 1 Y");
  std::vector<double> heights;
  plugin.effect = [&](auto, auto, int) {
    plugin.DriveParameter(modulated, 0);
    heights.push_back(effect.curve.Points[2].Y);
    // While the height is still on its way, the parameter already reports the value that was set.
    EXPECT_EQ(plugin.GetParameter(height), 1);
  };
  plugin.ProcessHostBlock(block, block, 1024);
  // The block is processed in four parts, and the height goes from 0 to 2 in steps of 0.5. The 2
  // itself is reached after the last part, as the comparison of the whole curve shows.
  EXPECT_EQ(heights, (std::vector<double>{0, 0.5, 1, 1.5}));
  // The modulator's position 0 is the lower end of the range. It wins over the 1 that was set,
  // while the other ramps go on.
  expected.Points[0].Y = -2;
  EXPECT_EQ(effect.curve, expected);
}

TEST_F(SpecialRecords, RampNeighboursTogetherInEitherDirection) {
  plugin.SetMaxBlockSize(1024);
  ASSERT_TRUE(plugin.InitProcessing());
  TestBlock block(1024);
  block[0];
  block[1];
  const auto& points = effect.curve.Points;
  std::vector<double> places;
  plugin.effect = [&](auto, auto, int) {
    places.push_back(points[0].X);
    // The points are 0.5 apart but move by 2 in each part of the block. If one were held back by
    // where its neighbour had been, the distances would change.
    EXPECT_NEAR(points[1].X, points[0].X + 0.5, 1e-9);
    EXPECT_NEAR(points[2].X, points[0].X + 1, 1e-9);
  };
  const auto moveTo = [&](double x) {
    // Changes the envelope directly, so the plug-in has to notice the new places by itself and
    // ramp to them.
    for (int n = 0; n < 3; n++) effect.curve.Points[n].X = x + n * 0.5;
    places.clear();
    plugin.ProcessHostBlock(block, block, 1024);
  };
  moveTo(0);
  for (const auto& expected : {std::vector<double>{0, 2, 4, 6}, std::vector<double>{8, 6, 4, 2}}) {
    // The first list starts at 0 and moves to 8, the second starts at 8 and moves back to 0.
    moveTo(8 - expected[0]);
    ASSERT_EQ(places.size(), expected.size());
    for (size_t i = 0; i < places.size(); i++) EXPECT_NEAR(places[i], expected[i], 1e-9);
  }
}

TEST_F(SpecialRecords, TellTheHostWhatEditorsChange) {
  SignalEditor signal;
  Graph graph(effect.curve);
  GraphEditor editor;
  plugin.ConnectEvents();
  // Nobody is attached to the slot yet, so the event must go nowhere.
  effect.drawnGraph.EnvelopeChanged.Fire(&editor);
  EXPECT_TRUE(host.changes.empty()) << "no editor yet";
  const ZViewLink signalLink = effect.toneEditor.Attach(signal);
  const ZViewLink graphLink = effect.curveGraph.Attach(graph);
  const ZViewLink editorLink = effect.drawnEditor.Attach(editor);
  plugin.ConnectEvents();
  // Connecting again must not make an event report twice.
  plugin.ConnectEvents();

  const struct {
    std::function<void()> edit;
    const char* first;
    int count;
  } cases[] = {
      {[&] {
         signal.AddedHarmonicLevelChanged.Fire({{}, 3});
       },
       "Tone - Shape harmonics - Level 4", 1},
      {[&] {
         signal.AddedHarmonicPhaseChanged.Fire({{}, 6});
       },
       "Tone - Shape harmonics - Phase 7", 1},
      {[&] { signal.Randomized.Fire(&signal); }, "Tone - Generator - Harmonicity", 10},
      {[&] {
         signal.HarmonicMagnitudeChanged.Fire({{}, 0});
       },
       "Tone - Harmonics - Level 1", 1},
      {[&] {
         signal.HarmonicPhaseChanged.Fire({{}, 63});
       },
       "Tone - Harmonics - Phase 64", 1},
      {[&] {
         // Harmonics count from 0 here, so 64 is the one after the last that has parameters.
         signal.HarmonicMagnitudeChanged.Fire({{}, 64});
       },
       "a harmonic that hosts don't know", 0},
      {[&] { graph.EnvelopeChanged.Fire(&graph); }, "Curve - Point 1 X", 20},
      {[&] { effect.drawnGraph.EnvelopeChanged.Fire(&editor); }, "Drawn - Point 1 X", 20},
  };
  for (const auto& c : cases) {
    std::vector<double> known;
    // Remembers what the host knows, then sets each parameter to something clearly different
    // without telling the host. The event alone has to make the plug-in report it.
    for (int i = 0; i < c.count; i++) known.push_back(plugin.GetParameter(ID(c.first) + i));
    for (int i = 0; i < c.count; i++) plugin.SetParameter(ID(c.first) + i, known[i] > 0.5 ? 0.2 : 0.8);
    c.edit();
    TestHost::Changes expected;  // points that the envelope lacks stay as they are
    for (int i = 0; i < c.count; i++)
      if (const double value = plugin.GetParameter(ID(c.first) + i); value != known[i])
        expected.emplace_back(ID(c.first) + i, value);
    // With a count of 0 the loops don't run, so the text that stands in place of a name is never
    // looked up.
    EXPECT_EQ(expected.empty(), c.count == 0) << c.first;
    EXPECT_EQ(std::exchange(host.changes, {}), expected) << c.first;
  }
  graph.EnvelopeChanged.Fire(&graph);
  EXPECT_EQ(host.changes, TestHost::Changes{}) << "the host knows all values";
}

TEST_F(SpecialRecords, HaveEditorsShowWhatHostsChange) {
  using Window = ZSignalEditorSlot::Window;
  SignalEditor signal;
  Graph graph(effect.curve);
  GraphEditor curveEditor, drawnEditor;
  const ZViewLink signalLink = effect.toneEditor.Attach(signal);
  const ZViewLink graphLink = effect.curveGraph.Attach(graph);
  const ZViewLink curveEditorLink = effect.curveEditor.Attach(curveEditor);
  const ZViewLink drawnEditorLink = effect.drawnEditor.Attach(drawnEditor);
  // The curve has no fourth point, so only its first one reaches the graph and the editor. Drawn
  // has six, so both of its changes arrive. Note and Wave have no editor to be told.
  for (const char* name :
       {"Tone - Shape harmonics - Level 2", "Tone - Harmonics - Level 2", "Curve - Point 1 Y", "Curve - Point 4 Y",
        "Drawn - Point 1 Y", "Drawn - Point 4 Y", "Note - Hold", "Second - First - Wave - Shape"}) {
    Set(name, 0.3);
    // Editors are updated after each name, so that two changes can't be shown as one.
    plugin.UpdateEditors();
  }
  EXPECT_EQ(signal.windows, (std::vector{Window::Advanced, Window::HarmonicsGenerator}));
  EXPECT_EQ(graph.pointsSet, 1);
  EXPECT_EQ(curveEditor.shown, 1);
  EXPECT_EQ(effect.drawnGraph.pointsSet, 2);
  EXPECT_EQ(drawnEditor.shown, 2);
}

TEST_F(SpecialRecords, DoNotRandomizePointsOrShapeHarmonics) {
  // Randomizes the whole adapter to which the named parameter belongs, not that parameter alone.
  const auto randomize = [&](const char* name) { plugin.FindAutomationAdapter(ID(name))->Randomize(1); };
  for (const char* name : {"Curve - Point 1 X", "Drawn - Point 1 X", "Tone - Shape harmonics - Level 1"})
    randomize(name);
  EXPECT_EQ(effect.changes, 0);
  EXPECT_EQ(effect.curve, MakeEnvelope({2, 5, 8}));

  const auto before = effect.tone.Harmonics;
  // A fixed state makes the random values the same in each run.
  SetRandomState(1);
  randomize("Tone - Generator - Slope");
  EXPECT_EQ(effect.changes, 1);
  // Randomizing only changes the settings; the magnitudes follow when the signal is rendered.
  effect.tone.RenderIfPending();
  EXPECT_NE(effect.tone.Harmonics.Slope, before.Slope);
  EXPECT_NE(effect.tone.Harmonics.Magnitudes, before.Magnitudes);
}

TEST_F(SpecialRecords, AreRealTimeSafe) {
  if (!AudioThreadGuard::IsAvailable()) GTEST_SKIP();
  // Outlives the guard, which notes in it what it has caught. The check comes after the inner
  // block, where the guard no longer watches the test's own work.
  std::string forbidden;
  {
    // The lock given to the guard is the one that the plug-in shares with the tone generator.
    AudioThreadGuard guard(forbidden, {&plugin.channelCountLock});
    for (double position : {0.0, 0.4, 1.0})
      for (int i = 0; i < plugin.GetParameterCount(); i++) {
        plugin.SetParameter(i, position);
        int index = 0;
        AutomationAdapter* const adapter = plugin.FindAutomationAdapter(i, &index);
        // Ramps to the mirrored value and ends the ramp at once, so both paths run for each
        // parameter, including reserved ones and missing points.
        adapter->SetRamp(index, 1 - plugin.GetParameter(i));
        adapter->ClearRamp(index);
      }
  }
  EXPECT_EQ(forbidden, "");
}

}  // namespace
