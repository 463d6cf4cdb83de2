// The envelope menu, the step sequencer, the ADSR editor and the follower's window in the built plug-in, judged by its
// sound.

#include "tests/support/driver/editor_driver.h"
#include "tests/support/x11/desktop.h"

namespace {

// Draws envelope shapes in the nested windows of the editor and measures the gain that results. A
// band's dynamics or modulator 1 turns each shape into decibels, so a known shape has a known
// gain. The tests leave the windows in different ways, by OK, by cancelling or by closing the
// editor, and check which shapes remain. OpenModulator loads the settings the modulator tests
// start from, and has to run before they touch its controls.
constexpr double BandFrequency = 632.456;  // of band 4

struct EnvelopeEditors : BuiltEditorTest {
  /// Opens modulator 1, which moves the output gain from 0 to 12 dB.
  void OpenModulator(const std::string& mode) {
    const std::string state = R"(<settings><LFOs><LFO0 Enabled="1" Frequency="0.5" HiSpeed="1" Mode=")" + mode + R"(">
        <Parameter ParameterName="Output gain" Value="0.5" MaxValue="0.75" FullRange="4"/>
        <Envelope FollowerMode="Logarithmic" Project="0"/><AudioEnvelope Project="0"/></LFO0></LFOs></settings>)";
    // The state is loaded between two blocks, so it cannot change in the middle of processing.
    editor.session->player->BetweenBlocks([&] {
      EXPECT_TRUE(editor.plugin->LoadState({reinterpret_cast<const uint8_t*>(state.data()), state.size()}));
    });
    editor.Click("lfo0");
  }
  /// Drags along the top of a step sequencer's eight bars.
  void RaiseAllSteps(const std::string& window) {
    const SeenControl bars = editor.Find(window + "/graph");
    // The drag runs at 1 percent of the height, where a bar has nearly its full value, from within
    // the first bar to within the last.
    editor.Drag(bars.At(0.09, 0.01), {bars.At(0.92).x - bars.At(0.09).x, 0}, 20);
  }
};
BRENVIK_BOTH_FORMATS(EnvelopeEditors);

TEST_P(EnvelopeEditors, StaircaseFromTheMenuShapesTheDynamicGain) {
  editor.Automate("band 4 - Dynamics", "-12 dB");
  editor.Click("type4");
  editor.Click("Dynamics/Advanced");
  editor.Click("GainShapeGraph/Enable");
  // The button decides whether the staircase is kept. Without raising, the sequencer's bars stay
  // as they appear.
  const auto buildStaircase = [&](bool raised, const char* button) {
    editor.Click(editor.Find("GainShapeGraph/Graph").At(0.3, 0.3), EditorDriver::Right);
    editor.Click("EnvelopeMenu/StepSequencer");
    if (raised) RaiseAllSteps("EnvelopeStepSequencerEditor");
    editor.SaveScreenshot("envelope-menu");
    editor.Click(std::string("EnvelopeStepSequencerEditor/") + button);
  };

  // OK closes the menu together with the sequencer, and the bars as they appear give no gain
  // change.
  buildStaircase(false, "okbutton");
  EXPECT_TRUE(editor.IsGone("EnvelopeMenu"));
  EXPECT_NEAR(editor.MeasureGain(BandFrequency), 0, 0.1);
  buildStaircase(true, "cancelbutton");
  // Cancel leaves the menu open, so it gets its own OK. Even that must not bring back the raised
  // bars.
  editor.Click("EnvelopeMenu/okbutton");
  EXPECT_NEAR(editor.MeasureGain(BandFrequency), 0, 0.1);
  buildStaircase(true, "okbutton");
  // With all steps at the top, the band reaches the whole -12 dB of its dynamics.
  EXPECT_NEAR(editor.MeasureGain(BandFrequency), -12, 0.3);

  // The host closes the editor under two nested modal windows.
  editor.Click(editor.Find("GainShapeGraph/Graph").At(0.3, 0.3), EditorDriver::Right);
  editor.Click("EnvelopeMenu/StepSequencer");
  editor.Find("EnvelopeStepSequencerEditor");
  editor.Close();
  editor.Open();
  EXPECT_NEAR(editor.MeasureGain(BandFrequency), -12, 0.3);
}

TEST_P(EnvelopeEditors, OnlyOkKeepsADrawnShape) {
  OpenModulator("Normal");
  editor.TypeValue("EnvelopeDepth", "100");
  const auto drawAlongTheTop = [&] {
    editor.Click("Trackers/edit");
    const SeenControl graph = editor.Find("signalenvelopeeditor/graph");
    // Control stays down until the lambda returns and so covers both drags.
    const auto pencil = editor.Hold("Control_L");
    editor.Drag(graph.At(0.5, 0.01), {graph.At(0.01).x - graph.At(0.5).x, 0});
    // The second drag starts at 45 percent, left of where the first began, so that no gap remains
    // in the middle.
    editor.Drag(graph.At(0.45, 0.01), {graph.At(0.99).x - graph.At(0.45).x, 0});
  };
  const std::function<void()> waysOut[] = {
      [&] { editor.Click("signalenvelopeeditor/cancelbutton"); },
      [&] { editor.Key("Escape"); },
      [&] { x.RequestClose(FindTitleWith(x, "signal shape")); },
      [&] {
        editor.Close();
        editor.Open();
        // The reopened editor needs the modulator's page again, for the check below and the next
        // drawing.
        editor.Click("lfo0");
      },
  };
  for (const auto& leave : waysOut) {
    drawAlongTheTop();
    // The drawn shape is already heard while its window is open, at nearly the full 12 dB. After
    // leaving, the gain has to fall back.
    EXPECT_GT(editor.MeasureGain(1000), 11);
    leave();
    EXPECT_TRUE(editor.IsGone("signalenvelopeeditor"));
    // The message gives the index of the way out, from 0 for the cancel button to 3 for closing
    // the editor.
    EXPECT_LT(editor.MeasureGain(1000), 8) << &leave - waysOut;
  }
  drawAlongTheTop();
  editor.Click("signalenvelopeeditor/okbutton");
  EXPECT_GT(editor.MeasureGain(1000), 11);
}

TEST_P(EnvelopeEditors, SustainAndDrawnAttackSetTheLevelOfAHeldNote) {
  OpenModulator("MIDI Envelope");
  EXPECT_NEAR(editor.MeasureGain(1000, -3), 6, 0.1);
  // -12.04 dB is a factor of 0.25, and a quarter of the modulator's 12 dB is 3 dB. The 6 dB before
  // were half of them.
  editor.TypeValue("Envelope.ADSR/Sustain", "-12.04");
  EXPECT_TRUE(editor.WasEdited("LFO 1 Envelope Sustain"));
  EXPECT_NEAR(editor.MeasureGain(1000, -3), 3, 0.1);
  editor.SaveScreenshot("envelope-adsr");

  editor.Click("Envelope.ADSR/CustomShape");
  editor.Click("Envelope.ADSR/Selector/1");
  const SeenControl graph = editor.Find("EditorCustom/envelope");
  // Takes the right end of the shape, 6 pixels inside the edge, from the middle to the top. The
  // held note then gets the full 12 dB.
  editor.Drag(NativePoint{graph.At(1).x - 6, graph.At().y}, {0, graph.At(0, 0).y - graph.At().y});
  EXPECT_NEAR(editor.MeasureGain(1000, -3), 12, 0.1);
}

TEST_P(EnvelopeEditors, SideChainEqualizerChangesWhatTheFollowerHears) {
  OpenModulator("Envelope");
  constexpr double Frequency = 1100, Level = -30;  // near band 4, the one that is on
  const double plain = editor.MeasureGain(Frequency, Level);
  editor.Click("Follower/Advanced");
  editor.Click("SideChainEq/Enabled");
  // A side-chain equalizer that is on but still flat must not change the level.
  EXPECT_NEAR(editor.MeasureGain(Frequency, Level), plain, 0.05);
  const SeenControl graph = editor.Find("EqEditor");
  // Pulls the band up to the top edge, which should add 12 * 24 / 50 = 5.76 dB to the output.
  editor.Drag(graph.At(0.575, 0.452), {0, graph.At(0, 0).y - graph.At().y});
  editor.SaveScreenshot("envelope-follower");
  // 24 dB of the follower's 50 are that part of the 12 dB.
  EXPECT_NEAR(editor.MeasureGain(Frequency, Level), plain + 12 * 24 / 50.0, 0.2);
  editor.Click("SideChainEq/Enabled");
  EXPECT_NEAR(editor.MeasureGain(Frequency, Level), plain, 0.05);
}

}  // namespace
