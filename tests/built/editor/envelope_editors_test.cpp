// The envelope menu, the step sequencer, the ADSR editor and the follower's window in the built plug-in, judged by its
// sound.

#include "tests/support/driver/editor_driver.h"

namespace {

constexpr double BandFrequency = 632.456;  // of band 4

struct EnvelopeEditors : BuiltEditorTest {
  /// Drags along the top of a step sequencer's eight bars.
  void RaiseAllSteps(const std::string& window) {
    const SeenControl bars = editor.Find(window + "/graph");
    editor.Drag(bars.At(0.09, 0.01), {bars.At(0.92).x - bars.At(0.09).x, 0}, 20);
  }
};
BRENVIK_BOTH_FORMATS(EnvelopeEditors);

TEST_P(EnvelopeEditors, StaircaseFromTheMenuShapesTheDynamicGain) {
  editor.Automate("band 4 - Dynamics", "-12 dB");
  editor.Click("type4");
  editor.Click("Dynamics/Advanced");
  editor.Click("GainShapeGraph/Enable");
  const auto buildStaircase = [&](bool raised, const char* button) {
    editor.Click(editor.Find("GainShapeGraph/Graph").At(0.3, 0.3), EditorDriver::Right);
    editor.Click("EnvelopeMenu/StepSequencer");
    if (raised) RaiseAllSteps("EnvelopeStepSequencerEditor");
    editor.SaveScreenshot("envelope-menu");
    editor.Click(std::string("EnvelopeStepSequencerEditor/") + button);
  };

  buildStaircase(false, "okbutton");
  EXPECT_TRUE(editor.IsGone("EnvelopeMenu"));
  EXPECT_NEAR(editor.MeasureGain(BandFrequency), 0, 0.1);
  buildStaircase(true, "cancelbutton");
  editor.Click("EnvelopeMenu/okbutton");
  EXPECT_NEAR(editor.MeasureGain(BandFrequency), 0, 0.1);
  buildStaircase(true, "okbutton");
  EXPECT_NEAR(editor.MeasureGain(BandFrequency), -12, 0.3);

  // The host closes the editor under two nested modal windows.
  editor.Click(editor.Find("GainShapeGraph/Graph").At(0.3, 0.3), EditorDriver::Right);
  editor.Click("EnvelopeMenu/StepSequencer");
  editor.Find("EnvelopeStepSequencerEditor");
  editor.Close();
  editor.Open();
  EXPECT_NEAR(editor.MeasureGain(BandFrequency), -12, 0.3);
}

}  // namespace
