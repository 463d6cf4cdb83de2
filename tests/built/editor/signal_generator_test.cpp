// A modulator's shape is built in the built plug-in with mouse and keys, and read back from the sound.

#include <complex>
#include <filesystem>
#include <numbers>

#include "tests/support/driver/editor_driver.h"
#include "tools/host/loop_player.h"

namespace {

constexpr double TwoPi = 2 * std::numbers::pi;
constexpr int Period = 48000;  // frames of the modulator's 1 Hz

/// Modulator 1 moves the output gain from 0 to 12 dB, and its window is open.
struct SignalGenerator : BuiltEditorTest {
  SignalGenerator() : BuiltEditorTest(VirtualDisplay::WindowManager::Openbox) {
    const std::string state = R"(<settings MaxLFOBlockSize="32"><LFOs><LFO0 Enabled="1" Frequency="1">
        <Parameter ParameterName="Output gain" Value="0.5" MaxValue="0.75" FullRange="4"/></LFO0></LFOs></settings>)";
    editor.session->player->BetweenBlocks([&] {
      EXPECT_TRUE(editor.plugin->LoadState({reinterpret_cast<const uint8_t*>(state.data()), state.size()}));
    });
    editor.Click("lfo0");
  }

  /// One period of the shape, -1 to 1, from the gain that a constant signal gets. It begins at any phase.
  std::vector<double> HearShape() {
    constexpr float Level = 0.1f;
    const ZSound input{.channels = {2, std::vector<float>(2 * Period, Level)}};
    editor.Inspect();
    const ZSound output = editor.session->player->BetweenBlocks([&] { return Play(*editor.plugin, input, 512); });
    std::vector<double> shape;
    for (const float sample : std::span(output.channels[0]).subspan(Period / 2, Period))
      shape.push_back(20 * std::log10(sample / Level) / 6 - 1);
    return shape;
  }
  static double Amplitude(const std::vector<double>& shape, int harmonic) {
    std::complex<double> sum;
    for (int i = 0; i < Period; i++) sum += std::polar(1.0, TwoPi * harmonic * i / Period) * shape[i];
    return 2 * std::abs(sum) / Period;
  }
  /// The part of the period that the shape spends near a value. It is a little less than drawn, since gains glide.
  static double ShareNear(const std::vector<double>& shape, double value) {
    return double(std::ranges::count_if(shape, [=](double at) { return std::abs(at - value) < 0.1; })) / Period;
  }

  /// Of the visible controls whose paths end alike.
  SeenControl FindNth(const std::string& ending, size_t index) {
    editor.Find("SignalGenerator");
    std::vector<SeenControl> controls = editor.Inspect();
    std::erase_if(controls, [&](const SeenControl& control) { return !control.path.ends_with(ending); });
    return controls.at(index);
  }
  void ShowHarmonics() { editor.Click(FindNth("SignalGenerator/ModeNormal", 2).At()); }

  /// Writes 250 Hz with its third harmonic at half the amplitude into the home folder, and chooses that file.
  void ChooseTone(const std::string& button, int frames) {
    ZSound tone{.channels = {{}}};
    for (int i = 0; i < frames; i++)
      tone.channels[0].push_back(float(0.5 * std::sin(TwoPi * i / 192) + 0.25 * std::sin(3 * TwoPi * i / 192)));
    WriteWav(std::filesystem::path(getenv("HOME")) / "tone.wav", tone);
    editor.Click(button);
    editor.Click("DirectoryTree/2");  // "Home"
    editor.Choose("tone.wav");
    editor.Click("AudioFileAnalysis/ok");
    EXPECT_TRUE(editor.IsGone("AudioFileAnalysis"));
  }
};
BRENVIK_BOTH_FORMATS(SignalGenerator);

TEST_P(SignalGenerator, ShapeFromSteps) {
  EXPECT_NEAR(Amplitude(HearShape(), 1), 1, 0.01);
  editor.SaveScreenshot("generator-built-shape");
  editor.TypeValue("StepDepth", "100");
  EXPECT_TRUE(editor.WasEdited(GetParam() == PluginFormat::VST2 ? "LFO 1 Steps" : "LFO 1 Shape Step"));
  EXPECT_NEAR(ShareNear(HearShape(), 1), 4.0 / 8, 0.04);  // the steps alternate at first

  editor.Click(FindNth("Trackers/edit", 1).At());
  editor.Click(editor.Find("StepSequencerEditor/graph").At(0.22, 0.01));
  editor.Click("StepSequencerEditor/okbutton");
  const auto shape = HearShape();
  EXPECT_NEAR(ShareNear(shape, 1), 5.0 / 8, 0.04);
  EXPECT_NEAR(ShareNear(shape, -1), 3.0 / 8, 0.04);
}

TEST_P(SignalGenerator, ShapeFromHarmonics) {
  editor.Click("Viewer", EditorDriver::Right);
  editor.SaveScreenshot("generator-built-menu");
  editor.Choose("Rectangle");
  EXPECT_TRUE(editor.Shows("Trackers/Shape", "Rectangle"));
  editor.Click(FindNth("SignalGenerator/ModeNormal", 1).At());
  editor.TypeValue("ModeHarmonics/Count", "4");
  auto shape = HearShape();
  EXPECT_NEAR(Amplitude(shape, 3) / Amplitude(shape, 1), 1.0 / 3, 0.02);
  EXPECT_NEAR(Amplitude(shape, 5), 0, 0.01);

  const SeenControl bars = editor.Find("Magnitudes");
  editor.Click(bars.At(0.6, 0.3), EditorDriver::Right);
  editor.Drag(bars.At(0.38, 0.3), {0, bars.At(0, 0).y - bars.At(0, 0.3).y});
  editor.SaveScreenshot("generator-built-harmonics");
  shape = HearShape();
  EXPECT_NEAR(Amplitude(shape, 2) / Amplitude(shape, 1), 1, 0.05);
  EXPECT_NEAR(Amplitude(shape, 3), 0, 0.01);
}

TEST_P(SignalGenerator, HarmonicsFromAnAudioFile) {
  ShowHarmonics();
  editor.Click("ModeHarmonics/Generator");
  ChooseTone("SampleAnalyzer/File", 48000);
  ASSERT_TRUE(editor.WaitUntil([&] { return editor.Find("Log").text.find("250") != std::string::npos; }));
  editor.SaveScreenshot("generator-built-file");
  const auto shape = HearShape();
  EXPECT_NEAR(Amplitude(shape, 3) / Amplitude(shape, 1), 0.5, 0.05);
  EXPECT_NEAR(Amplitude(shape, 2), 0, 0.02);

  // The host closes the editor under the file dialog.
  editor.Click("SampleAnalyzer/File");
  editor.Find("AudioFileAnalysis");
  editor.Close();
  editor.Open();
  EXPECT_NEAR(Amplitude(HearShape(), 3), Amplitude(shape, 3), 0.01);
}

TEST_P(SignalGenerator, AudioFileAsTheShapeItself) {
  editor.Click("Trackers/Advanced");
  ChooseTone("CustomSample/Load", 192);
  ASSERT_TRUE(editor.WaitUntil([&] { return editor.Find("CustomSample/Depth").enabled; }));
  editor.TypeValue("CustomSample/Depth", "100");
  editor.SaveScreenshot("generator-built-advanced");
  const auto shape = HearShape();
  EXPECT_NEAR(Amplitude(shape, 3) / Amplitude(shape, 1), 0.5, 0.02);
}

}  // namespace
