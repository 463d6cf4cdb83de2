// The ADSR editor, the synchronization panel and the follower's window, on a modulator of the real plug-in.

#include "editor/modulation/follower_settings.h"
#include "editor/modulation/sync_panel.h"
#include "editor/shapes/adsr_editor.h"
#include "editor/shapes/envelope_editor.h"
#include "editor/shapes/envelope_parameter_link.h"
#include "gui/graphs/graph_editor.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/selector.h"
#include "gui/widgets/value_button.h"
#include "plugin/automation/model_families.h"
#include "plugin/modulators/follower.h"
#include "tests/support/editor/editor_test.h"

namespace {

// Puts the editors of one modulator on screen, works them with mouse, keyboard and host
// automation, and compares the widgets, the model and the names reported to the host. ShowADSR
// builds its editor over the MIDI envelope of the first modulator, and At turns graph units into
// the pixel that the mouse needs. Reading the edited names empties their list, so a check covers
// just the edits since the previous reading. Resets with CreateValues bypass the widgets, which
// catch up in the following Tick. The last case registers host parameters for an envelope of its
// own.
class ModulatorPanels : public EditorTest {
 protected:
  ZADSREditor& ShowADSR(ZValueControlKind kind, const ZADSREditorOptions& options = {}) {
    auto& editor = window.Add<ZADSREditor>("ADSR", lfo.MIDIEnvelope, kind, options);
    editor.SetCaption("Shape");
    editor.AttachTo(lfo.envelopeEditor);
    plugin.ConnectEvents();
    window.SetClientControl(&editor);
    Show(window, {500, 450});
    return editor;
  }
  // The mapping is asked for at the call, so a spot is right for the ranges and size the graph has
  // then, and must be taken again after they change.
  static Spot At(ZGraphEditor& editor, double x, double y) {
    return {editor, editor.GetGraphs()[0]->GetMapping(editor).ToNearestPixel({x, y})};
  }
  // Takes the whole list: names other than the one asked for are dropped too, and a second call
  // sees only later edits.
  bool WasEdited(const std::string& name) { return std::ranges::count(TakeEditedNames(), name) > 0; }

  ZLFO& lfo = plugin.Modulators[0];
  ZWindow window{"Panels"};
};

TEST_F(ModulatorPanels, ADSRValuesGoBothWaysBetweenEditorAndHost) {
  auto& editor = ShowADSR(ZValueControlKind::Tracker);
  int changes = 0;
  editor.OnNotify.AddHandler(&window, [&](auto&) { changes++; });
  TypeValue(Find(editor, "EditorNormal/Attack"), "2000");
  // The field takes milliseconds and the model keeps samples: 2000 ms are 2 * SampleRate.
  EXPECT_DOUBLE_EQ(lfo.MIDIEnvelope.GetEnds().Attack, 2 * SampleRate);
  EXPECT_DOUBLE_EQ(Find<ZGraphEditor>(editor, "envelope").GetGraphs()[0]->GetRanges().MaxX, 1);
  EXPECT_TRUE(WasEdited("LFO 1 - Envelope - Attack"));

  Automate("LFO 1 - Envelope - Smoothing", "25%");
  EXPECT_EQ(TextOf(Find(editor, "Smoothing")), "25.0%");
  EXPECT_EQ(TakeEditedNames(), Names{});
  // Typing the attack gave the one notification. The automated smoothing must not add another, or
  // a change by the host would pass for one by the user.
  EXPECT_EQ(changes, 1);
}

TEST_F(ModulatorPanels, ADSRShapesAreDrawnIntoTheModelButThePreviewIsNot) {
  auto& editor = ShowADSR(ZValueControlKind::Knob, {.graphInLayout = true, .compact = true});
  EXPECT_EQ(TextOf(*Find<ZValueButton>(editor, "DecayShape").LinkedControl.Get()), "Decay shape");
  Click(Find(editor, "CustomShape"));
  ASSERT_TRUE(lfo.MIDIEnvelope.CustomShape);
  EXPECT_FALSE(Find(editor, "EditorNormal").IsVisible());

  auto& graph = Find<ZGraphEditor>(editor, "EditorCustom/envelope");
  const ZEnvelope before = lfo.MIDIEnvelope.GetEnvelope();
  // Until a stage is picked the graph shows a preview of the whole envelope, so this gesture must
  // leave the model equal to the copy taken before.
  DoubleClick(At(graph, 0.8, 0.9));
  EXPECT_EQ(lfo.MIDIEnvelope.GetEnvelope(), before);
  Click(Find(editor, "Selector"));  // the middle item, "Attack"
  Drag(At(graph, 0.5, 1), At(graph, 0.5, 0.25).point - At(graph, 0.5, 1).point, 0, 4);
  // The point at x = 0.5 of the attack lies 5 ms into the envelope, and the drag took it from 1
  // down to 0.25.
  EXPECT_NEAR(lfo.MIDIEnvelope.GetEnvelope().GetValueAt(0.005 * SampleRate), 0.25, 0.01);

  lfo.CreateValues();
  Tick();
  EXPECT_TRUE(Find(editor, "EditorNormal").IsShowing());
}

TEST_F(ModulatorPanels, SyncControlsWorkOnlyWhileSwitchedOnAndTellTheHost) {
  auto& panel = window.Add<ZPanel>("Sync");
  BuildSynchronizationPanel(lfo, panel);
  window.SetClientControl(&panel);
  Show(window);
  EXPECT_FALSE(Find(panel, "synclength").IsEnabledInTree());
  Click(Find(panel, "enabled"));
  EXPECT_TRUE(lfo.HostSync.enabled);
  Wheel(Find(panel, "synclength"), 1);
  EXPECT_NE(lfo.SyncLength.Index(), 9);
  // The click on "enabled" came after the last reading as well, so this also proves that switching
  // the synchronization on reports no parameter.
  EXPECT_EQ(TakeEditedNames(), Names{"LFO 1 - Length"});

  Automate("LFO 1 - Type", "Dotted");
  EXPECT_EQ(TextOf(Find(panel, "synctype")), "Dotted");
  lfo.CreateValues();
  Tick();
  EXPECT_EQ(TextOf(Find(panel, "synclength")), "1 / 4");
  EXPECT_FALSE(Find(panel, "synclength").IsEnabledInTree());
  EXPECT_EQ(TakeEditedNames(), Names{});
}

TEST_F(ModulatorPanels, FollowerWindowEditsTheFollowerAndFollowsLoads) {
  ZModulatorFollower& follower = lfo.GetFollower();
  // How far the level has risen after a millisecond of full scale.
  const auto rise = [&] {
    const std::vector<float> samples(48, 1);
    const float* channels[] = {samples.data()};
    lfo.Follower.Mode = ZLFOFollowerMode::Linear;
    // Both measurements prepare the follower anew with the same samples and mode, so their levels
    // differ only by the attack's shape.
    follower.Prepare(SampleRate);
    follower.Process(lfo.Follower, channels, 1, 48);
    return follower.GetLevel();
  };
  ZDynamicsProcessorAdvancedSettings settings(&Editor(), lfo);
  settings.TopLevel.ShowModeless(&Editor());
  Settle();
  auto& attack = Find<ZGraphEditor>(settings, "AttackShape");
  EXPECT_FALSE(attack.IsEnabled());
  Click(Find(settings, "AttackMode"));
  ChooseFromMenu("Custom");
  EXPECT_FALSE(Find(settings, "ReleaseShape").IsEnabled());
  // Measured with the custom mode already chosen, so that the drag is the only difference between
  // the two levels.
  const double neutral = rise();
  Drag(At(attack, 1, 1), At(attack, 1, 4).point - At(attack, 1, 1).point);
  EXPECT_GT(rise(), 2 * neutral);

  EXPECT_FALSE(Find(settings, "EqEditor").IsEnabledInTree());
  for (const char* name : {"TrueRMS", "ThreePhaseFiltering", "SideChainEq/Enabled"}) Click(Find(settings, name));
  EXPECT_TRUE(Find(settings, "EqEditor").IsEnabledInTree());
  // The whole set of options is compared, so anything not named here must still have its default.
  // TrueRMS starts switched on, and the click turned it off.
  EXPECT_EQ(follower.GetOptions(), (ZDetectorOptions{.TrueRMS = false,
                                                     .SpectralSmoothing = true,
                                                     .SideChainEqEnabled = true,
                                                     .AttackMode = ZAttackReleaseMode::Custom}));
  // Stores the window's state while these choices are made. The second window, opened below for
  // another modulator, must still show that modulator's own options.
  settings.TopLevel.WriteStateFile();

  lfo.CreateValues();
  Tick();
  EXPECT_TRUE(Find<ZCheckBox>(settings, "TrueRMS").IsChecked());
  EXPECT_FALSE(attack.IsEnabled());
  Click(Find(settings, "okbutton"));

  ZDynamicsProcessorAdvancedSettings second(&Editor(), plugin.Modulators[1]);
  second.TopLevel.ShowModeless(&Editor());
  Settle();
  Click(Find(second, "TrueRMS"));
  EXPECT_EQ(plugin.Modulators[1].GetFollower().GetOptions(), ZDetectorOptions{.TrueRMS = false});
}

TEST_F(ModulatorPanels, FollowerWindowFitsTheScreenOrScrolls) {
  // At double scale the window needs more pixels, which makes the work area a real limit for it.
  SetScale(2);
  ZDynamicsProcessorAdvancedSettings settings(&Editor(), lfo);
  settings.TopLevel.ShowModeless(&Editor());
  Settle();
  const ZRect screen = settings.GetWorkArea();
  EXPECT_LE(settings.Size.x, screen.Width());
  EXPECT_LE(settings.Size.y, screen.Height());
}

/// An effect's envelope, which outlives the plug-in that has parameters for it.
struct MadeUpCurve {
  ZEnvelope curve;
  ZViewSlot<ZEnvelopeGraphSlot> graphSlot;
  ZViewSlot<ZParameterEditorSlot> editorSlot;
};
// The order of the bases matters: the curve and its slots are constructed before the plug-in and
// destroyed after it, so the parameters never point to a dead envelope.
class EnvelopeParameters : protected MadeUpCurve, public ModulatorPanels {};

TEST_F(EnvelopeParameters, PointsGoBothWaysBetweenGraphAndHost) {
  ResetCurveToLine(curve, 0.25, 0.25);
  AddModelParameters(plugin, {"Test", "Curve", 1000}, ZEnvelopeModel{&curve, &graphSlot, &editorSlot});
  plugin.UpdateAutomationAdapters();
  auto& control = window.Add<ZEnvelopeEditorControl>("Curve", SharedEnvelope());
  int rebuilds = 0;
  ZEnvelopeParameterLink link(control.Graph, curve, plugin.channelCountLock, [&] { rebuilds++; });
  // Declared after the link they attach, so they are destroyed before it.
  const ZViewLink graphLink = graphSlot.Attach(link), editorLink = editorSlot.Attach(link);
  plugin.ConnectEvents();
  window.SetClientControl(&control);
  Show(window);

  Automate("Test - Curve - Point 2 Y", "50%");
  EXPECT_EQ(rebuilds, 1);
  EXPECT_EQ(TakeEditedNames(), Names{});
  // Starts on the point that automation has just put at 0.5. The 500 pixels upwards overshoot the
  // graph, so Y has to stop at exactly 1.
  Drag(At(control.GraphEditor, 1, 0.5), {0, -500});
  // The host's names count points from one, so "Point 2" is Points[1].
  EXPECT_EQ(curve.Points[1].Y, 1);
  EXPECT_TRUE(WasEdited("Test - Curve - Point 2 Y"));
}

}  // namespace
