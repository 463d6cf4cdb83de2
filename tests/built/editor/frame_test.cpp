// The frame of the built plug-in's editor: MIDI learn, the rows at the bottom, Bypass and Set. Proven by the sound.

#include "tests/support/driver/editor_driver.h"

namespace {

// Works the editor by pointer and keyboard under a window manager and proves the result by the
// gain of the sound that comes out, not only by the texts on the controls. The two learning tests
// take one path: open the MIDI settings, choose Output gain for a panel, select its row, enter the
// two ends of the range, press Learn and send a message. Messages sent after learning has ended
// must then move the gain within that range, or leave it alone if they are of another kind.
struct Frame : BuiltEditorTest {
  Frame() : BuiltEditorTest(VirtualDisplay::WindowManager::Openbox) {}

  void SendMIDI(uint8_t status, uint8_t data1, uint8_t data2) {
    editor.session->player->BetweenBlocks([&] { editor.plugin->SendMIDI(0, status, data1, data2); });
  }
  double GainAfter(uint8_t status, uint8_t data1, uint8_t data2) {
    SendMIDI(status, data1, data2);
    return editor.MeasureGain(1000);
  }
  void OpenMIDISettings() {
    editor.Click("/CaptionPanel/settings");
    editor.Choose("MIDI settings");
  }
  void ChooseOutputGain(const std::string& panel) {
    editor.Click(panel + "/Parameter");
    editor.Find("ParameterSelector");
    editor.Choose("Output gain");
    editor.Click("ParameterSelector/okbutton");
    ASSERT_TRUE(editor.Shows(panel + "/Parameter", "Output gain"));
  }
  // Clicks 10 pixels from the row's left edge, at the row's own height, rather than in its middle.
  void CheckFirstRow(const std::string& list) {
    const SeenControl row = editor.Find(list + "/0");
    editor.Click(NativePoint{row.At(0).x + 10, row.At().y});
  }
};
BRENVIK_BOTH_FORMATS(Frame);

TEST_P(Frame, LearnedControllerMovesItsParameter) {
  editor.SaveScreenshot("editor");
  OpenMIDISettings();
  ChooseOutputGain("Controllers");
  editor.Click("Controllers/Enable");
  CheckFirstRow("Controllers/Controllers");
  editor.TypeValue("Controllers/Value", "-12");
  editor.TypeValue("Controllers/MaxValue", "6");
  EXPECT_TRUE(editor.Shows("Controllers/MaxValue", "+6.00 dB"));

  editor.Click("Controllers/MIDI/Learn");
  // The low half of the status byte counts channels from 0, so 0xB2 is a controller message on the
  // channel shown as 3.
  SendMIDI(0xB2, 74, 64);
  ASSERT_TRUE(editor.Shows("Controllers/MIDI/Controller", "74 - Brightness"));
  const bool hasChannels = GetParam() == PluginFormat::VST2;  // in VST 3 one parameter serves all channels
  EXPECT_TRUE(editor.Shows("Controllers/MIDI/Channel", hasChannels ? "3" : "1"));
  editor.SaveScreenshot("midi");
  // Learning has to end here, or the messages below could be learned instead of moving the gain.
  editor.Click("Controllers/MIDI/Learn");

  EXPECT_NEAR(GainAfter(0xB2, 74, 0), -12, 0.05);
  EXPECT_NEAR(GainAfter(0xB2, 1, 127), -12, 0.05) << "another controller";
  // Value 127 would give the upper end, 6 dB. VST 2 ignores it on this channel and stays at -12,
  // VST 3 follows it. The next line returns both to -12, so that the last check, with the editor
  // closed, sees a real change.
  EXPECT_NEAR(GainAfter(0xB0, 74, 127), hasChannels ? -12 : 6, 0.05) << "another channel";
  EXPECT_NEAR(GainAfter(0xB2, 74, 0), -12, 0.05);
  editor.Close();
  EXPECT_NEAR(GainAfter(0xB2, 74, 127), 6, 0.05);
}

TEST_P(Frame, LearnedNoteSwitchesItsParameter) {
  OpenMIDISettings();
  ChooseOutputGain("Notes");
  editor.Click("Notes/Enable");
  CheckFirstRow("NoteControllers");
  editor.Click("Notes/Mode");
  editor.Choose("On/Off");
  editor.TypeValue("Notes/MinValue", "0");
  editor.TypeValue("Notes/MaxValue", "-9");

  editor.Click("Notes/Learn");
  SendMIDI(0x91, 64, 100);
  ASSERT_TRUE(editor.Shows("Notes/Channel", "2"));
  editor.Click("MIDISettings/okbutton");  // which ends learning
  ASSERT_TRUE(editor.IsGone("MIDISettings"));

  // 0x81 is the note-off to the learned 0x91: off gives the first value, 0 dB, and on gives the
  // second, -9 dB.
  EXPECT_NEAR(GainAfter(0x81, 64, 0), 0, 0.05);
  EXPECT_NEAR(GainAfter(0x91, 65, 100), 0, 0.05) << "another note";
  EXPECT_NEAR(GainAfter(0x91, 64, 100), -9, 0.05);
  EXPECT_NEAR(GainAfter(0x81, 64, 0), 0, 0.05);
}

TEST_P(Frame, MultiParameterFollowsItsSliderAndAnAttachedController) {
  editor.Click("multiparam1/Menu");
  editor.Choose("Clear & Learn");
  ASSERT_TRUE(editor.Shows("multiparam1", "REC"));
  // The two values entered while recording become the ends of the range, -12 and -4 dB. At 25% the
  // gain is -12 + 0.25 * 8 = -10 dB, and at 100%, which controller value 127 gives, it is -4 dB.
  editor.TypeValue("GainOut", "-12");
  editor.TypeValue("GainOut", "-4");
  editor.Click(editor.Find("multiparam1").At(0.4, 0.25));
  ASSERT_TRUE(editor.Shows("multiparam1", "Multiparameter 2"));

  editor.TypeValue("multiparam1/value", "25");
  EXPECT_TRUE(editor.WasEdited("MultiParameter 2"));
  EXPECT_NEAR(editor.MeasureGain(1000), -10, 0.05);

  editor.Click("multiparam1/Menu");
  editor.Choose("Attach MIDI controller");
  ASSERT_TRUE(editor.Shows("Controllers/Parameter", "MultiParameter 2"));
  SendMIDI(0xB0, 7, 0);
  ASSERT_TRUE(editor.Shows("Controllers/MIDI/Controller", "7 - Main volume"));
  EXPECT_NEAR(GainAfter(0xB0, 7, 127), -4, 0.05);
  EXPECT_TRUE(editor.Shows("multiparam1/value", "100.0%"));
}

TEST_P(Frame, BypassAndSetRestoreTheLoudness) {
  editor.TypeValue("Gain", "-9");
  editor.Click("Bypass");
  EXPECT_NEAR(editor.MeasureGain(1000), 0, 0.05);
  editor.Click("Bypass");
  EXPECT_NEAR(editor.MeasureGain(1000), -9, 0.05);

  editor.Click("SetAGC");
  editor.Find("progress");
  editor.SaveScreenshot("set");
  ASSERT_TRUE(editor.IsGone("progress"));
  EXPECT_TRUE(editor.WasEdited("Output gain"));
  // With AGC off, the 9 dB that Gain takes away can only have been given back by the edit of
  // Output gain.
  EXPECT_FALSE(editor.Find("AGC").on);
  EXPECT_NEAR(editor.MeasureGain(1000), 0, 0.3);
}

}  // namespace
