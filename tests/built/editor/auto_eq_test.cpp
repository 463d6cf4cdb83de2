// The automatic equalizer's workflow, proven by the sound.

#include <numbers>

#include "tests/built/built_plugin.h"
#include "tests/support/driver/editor_driver.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/x11/desktop.h"

namespace {

/// Noise that is some 12 dB louder around `hertz`, at another sample rate than the host's.
ZSound MakeResonantNoise(double hertz) {
  ZSound sound{44100, {}};
  MakeSound("noise", 3, sound);
  // A band-pass with a Q of 2, since alpha is sin(omega) / (2 * Q). Its gain is 1 at the centre.
  const double omega = 2 * std::numbers::pi * hertz / sound.sampleRate, alpha = std::sin(omega) / 4;
  for (auto& channel : sound.channels) {
    double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
    for (float& sample : channel) {
      const double band = (alpha * (sample - x2) + 2 * std::cos(omega) * y1 - (1 - alpha) * y2) / (1 + alpha);
      // The history keeps the unfiltered sample, so this has to come before the sample is
      // overwritten.
      x2 = std::exchange(x1, sample);
      y2 = std::exchange(y1, band);
      // At the centre the band equals the sample, which gives 0.5 * (1 + 3) = 2. Far away only 0.5
      // remains, a quarter of that or 12 dB less.
      sample = float(0.5 * (sample + 3 * band));
    }
  }
  return sound;
}

struct AutoEq : BuiltEditorTest {
  AutoEq() {
    editor.Click("AutoEqualizer/Collapse");
    editor.Find("AutoEqualizer/LoadSourceAnalysis");
  }

  /// The panel's buttons share their names, so they go by their texts.
  SeenControl Button(const std::string& text) {
    // The first control that contains the text wins, and upper and lower case matter.
    for (const SeenControl& control : editor.Inspect())
      if (control.path.find("AutoEqualizer/") != std::string::npos && control.text.find(text) != std::string::npos &&
          (control.path.ends_with("/analyse") || control.path.ends_with("/equalize")))
        return control;
    throw std::runtime_error("There is no button '" + text + "'");
  }
  void Click(const std::string& text) {
    // Buttons such as Equalize are disabled until there is something to work with. The button is
    // looked up again for the click.
    ASSERT_TRUE(editor.WaitUntil([&] { return Button(text).enabled; })) << text;
    editor.Click(Button(text).At(0.1));
  }

  std::string WriteSource(const std::string& name, double hertz) {
    const std::string path = folder.GetPath(name).ToUTF8();
    WriteWav(path, MakeResonantNoise(hertz));
    return path;
  }
  void Drop(const std::string& path) {
    // DragAndDrop gets no position, so the pointer is put over the source button beforehand.
    editor.MoveTo(Button("source").At(0.1));
    const XWindow fileManager = x.CreateHostWindow({1400, 800, 50, 50});
    const XWindow target = x.GetChildren(editor.session->window->GetHandle()).at(0);
    // Each entry of a text/uri-list ends with CR and LF.
    EXPECT_TRUE(DragAndDrop(x, fileManager, target, "text/uri-list", "file://" + path + "\r\n"));
    x.Destroy(fileManager);
  }
  void CaptureTarget() {
    Click("target");
    ASSERT_TRUE(editor.WaitUntil([&] { return Button("target").on; }));
    // The length is counted in played frames and not in time, so a slow machine captures as much
    // sound as a fast one.
    const int64_t end = editor.session->player->GetPlayedFrames() + 72000;
    ASSERT_TRUE(editor.WaitUntil([&] { return editor.session->player->GetPlayedFrames() > end; }));
    Click("target");
  }
  /// The gain at a frequency over the mean of those two octaves below and above.
  double MeasureBump(double hertz) {
    // For 1000 Hz the neighbours are 250 and 4000 Hz. Gains of 8, -3 and -1 dB give 8 - (-2) = 10,
    // so a change of the overall level cancels out.
    return editor.MeasureGain(hertz) - (editor.MeasureGain(hertz / 4) + editor.MeasureGain(hertz * 4)) / 2;
  }
  void Apply(const std::string& button) {
    // Earlier edits are dropped first, so that the one found below can only come from this button.
    editor.ForgetEdits();
    Click(button);
    EXPECT_TRUE(editor.WasEdited("band 1 gain")) << "the host can record the result";
  }

  TemporaryFolder folder;
};
BRENVIK_BOTH_FORMATS(AutoEq);

TEST_P(AutoEq, EqualizeApproachesAChosenFileAndSeparateAvoidsIt) {
  WriteSource("source.wav", 1000);
  EXPECT_FALSE(Button("Equalize").enabled);
  Click("File");
  editor.Click("AudioFileAnalysis/path");
  {
    // Control is held only within these braces. It has to be up again before the path is typed
    // over the selected text.
    const auto control = editor.Hold("Control_L");
    editor.Key("a");
  }
  // The slash is sent by the name of its key, the other characters as text.
  for (const char c : folder.GetPath("").ToUTF8()) c == '/' ? editor.Key("slash") : editor.Type({c});
  editor.Key("Return");
  editor.Choose("source");
  editor.Click("AudioFileAnalysis/ok");
  // The analysis can be saved once it is finished, so the state of this button tells when to go
  // on.
  ASSERT_TRUE(editor.WaitUntil([&] { return editor.Find("SaveSourceAnalysis").enabled; }));

  CaptureTarget();
  Apply("Equalize");
  // The source is about 12 dB louder here, and the bands only approximate that, hence the wide
  // tolerance.
  EXPECT_NEAR(MeasureBump(1000), 10, 4);
  editor.SaveScreenshot("analyzer-equalized");
  // Separate works from the same two analyses, so the sign of the bump has to turn.
  Apply("Separate");
  EXPECT_LT(MeasureBump(1000), -2);
}

TEST_P(AutoEq, DroppedFileIsAnalysedAndADamagedOneChangesNothing) {
  Drop(WriteSource("source.wav", 3000));
  ASSERT_TRUE(editor.WaitUntil([&] { return editor.Find("SaveSourceAnalysis").enabled; }));
  for (const char* name : {"damaged.wav", "letter.txt"}) {
    Drop(folder.Write(name, "RIFF and nothing that is sound").ToUTF8());
    EXPECT_NE(editor.Find("Info").text, "");
    editor.Click("closebutton");
    ASSERT_TRUE(editor.IsGone("Info"));
  }
  CaptureTarget();
  Apply("Equalize");
  // A bump at 3000 Hz shows that the first file's analysis has outlived both failed drops.
  EXPECT_NEAR(MeasureBump(3000), 10, 4);
}

TEST_P(AutoEq, EqualizeFollowsADrawnCurveUntilASoundTakesItsPlace) {
  CaptureTarget();
  editor.Click("DrawSourceAnalysis");
  EXPECT_FALSE(Button("Equalize").enabled);
  editor.SaveScreenshot("autoeq-draw");
  // The second click ends the drawing without a stroke, so the curve is the one that drawing
  // starts with. From 500 to 8000 Hz are four octaves, which makes the limit 3 dB for each.
  editor.Click("DrawSourceAnalysis");
  Apply("Equalize");
  EXPECT_LT(editor.MeasureGain(8000) - editor.MeasureGain(500), -12) << "it falls towards the treble";

  editor.Click("DrawSourceAnalysis");
  Click("source");
  EXPECT_TRUE(editor.WaitUntil([&] { return Button("source").on && !editor.Find("DrawSourceAnalysis").on; }));
}

TEST_P(AutoEq, MissedSmallButtonStartsNoCapture) {
  const SeenControl load = editor.Find("LoadSourceAnalysis"), save = editor.Find("SaveSourceAnalysis");
  // The middle of the gap between two buttons: if one ends at row 120 and the next begins at 124,
  // the click goes to 122.
  editor.Click(NativePoint{load.At().x, (load.box.y + load.box.height + save.box.y) / 2});
  editor.Click(NativePoint{(load.box.x + load.box.width + Button("File").box.x) / 2, load.At().y});
  EXPECT_FALSE(Button("source").on);
  // The same button still answers when it is really hit, so the check above does not pass for a
  // dead one.
  Click("source");
  EXPECT_TRUE(editor.WaitUntil([&] { return Button("source").on; }));
}

TEST_P(AutoEq, ClosingWhileCapturingLeavesTheNormalSound) {
  editor.Automate("band 4 gain", "9 dB");
  Click("target");
  // The equalizer is out of the way during the capture, so the 9 dB set above disappear.
  EXPECT_TRUE(editor.WaitUntil([&] { return std::abs(editor.MeasureGain(632)) < 0.01; }));
  editor.Close();
  EXPECT_TRUE(editor.WaitUntil([&] { return std::abs(editor.MeasureGain(632) - 9) < 0.05; }));

  editor.Open();
  EXPECT_TRUE(Button("target").on) << "the capture resumes";
  // While one side is captured, the other cannot be started.
  EXPECT_FALSE(Button("source").enabled);
  Click("target");
  EXPECT_TRUE(editor.WaitUntil([&] { return !Button("target").on; }));
  EXPECT_NEAR(editor.MeasureGain(632), 9, 0.05);
}

}  // namespace
