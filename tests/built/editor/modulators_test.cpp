// Modulators and multiparameters, set up with mouse and keys in the built plug-in and judged by its sound.

#include <cmath>

#include "tests/support/driver/editor_driver.h"

namespace {

struct Modulation : BuiltEditorTest {
  /// The left part of a button's title, clear of its check box, pencil and slider.
  NativePoint TitleOf(const std::string& button) { return editor.Find(button).At(0.3, 0.25); }
  void OpenWindow(const std::string& button, const std::string& window) {
    editor.Click(TitleOf(button));
    editor.Find(window);
  }
  void CloseWindow(const std::string& window) {
    editor.Key("Escape");
    ASSERT_TRUE(editor.IsGone(window));
  }
  struct Move {
    const char *control, *from, *to;
  };
  void Learn(const std::string& button, const char* command, std::initializer_list<Move> moves) {
    editor.Click(TitleOf(button), EditorDriver::Right);
    editor.Choose(command);
    ASSERT_TRUE(editor.Shows(button, "REC"));
    for (const Move& move : moves)
      for (const char* text : {move.from, move.to}) editor.TypeValue(move.control, text);
    editor.Click(TitleOf(button));
  }
  /// Modulator 1 runs, moves the output gain from -12 to 0 dB, and has its window open on a mode's page.
  void ModulateOutputGain(int tab) {
    Learn("lfo0", "Clear & Learn", {{"GainOut", "-12", "0"}});
    editor.Click("lfo0/enable0");
    OpenWindow("lfo0", "ModulatorEditor1");
    editor.Click("CRight/Mode/" + std::to_string(tab));
  }

  /// Plays a sine from the start of the song, and answers its gain in dB in each of `count` equal stretches.
  std::vector<double> MeasureGains(double hertz, double seconds, int count, double tempo = 120) {
    ZSound sine{EditorDriver::SampleRate, {}};
    MakeSound("sine:" + std::to_string(hertz), seconds, sine);
    editor.Inspect();
    const ZSound played = editor.session->player->BetweenBlocks([&] {
      editor.plugin->transport = {.tempo = tempo};
      return Play(*editor.plugin, sine, 256);
    });
    std::vector<double> gains;
    for (int i = 0, length = sine.Frames() / count; i < count; i++) {
      double in = 0, out = 0;
      for (int frame = i * length; frame < (i + 1) * length; frame++) {
        in += std::pow(sine.channels[0][frame], 2);
        out += std::pow(played.channels[0][frame], 2);
      }
      gains.push_back(10 * std::log10(out / in));
    }
    return gains;
  }
  /// The middle of band 4's marker in an equalizer's graph.
  NativePoint FindGreenMarker(const std::string& graph) {
    const NativeBox box = editor.Find(graph).box;
    const ZBitmap screen = editor.Screenshot();
    int count = 0, sumX = 0, sumY = 0;
    for (int y = box.y; y < box.y + box.height; y++)
      for (int x = box.x; x < box.x + box.width; x++) {
        const auto& pixel = screen.GetRow(y)[x];
        if (pixel.green < std::max(pixel.red, pixel.blue) + 60) continue;
        count++;
        sumX += x;
        sumY += y;
      }
    if (count == 0) throw std::runtime_error("There is no green marker in " + graph);
    return {sumX / count, sumY / count};
  }
  void SendNote(bool on) {
    editor.session->player->BetweenBlocks([&] { editor.plugin->SendMIDI(0, on ? 0x90 : 0x80, 60, 100); });
  }
};
BRENVIK_BOTH_FORMATS(Modulation);

TEST_P(Modulation, LearnedBandFrequencySweepsAlongADrawnShapeInTheHostsTempo) {
  editor.TypeValue("gain4", "12");
  Learn("lfo0", "Learn", {{"freq4", "200", "5000"}});
  editor.Click("lfo0/enable0");
  OpenWindow("lfo0", "ModulatorEditor1");
  editor.Click("Sync/enabled");
  editor.TypeValue("EnvelopeDepth", "100");

  // The shape starts as a triangle. A new point takes it to the bottom, where the band is at 200 Hz, right after its
  // peak. Beats begin at the peak.
  const auto draw = [&](const char* button) {
    editor.Click("SignalGenerator/edit");
    editor.DoubleClick(editor.Find("signalenvelopeeditor/graph").At(0.39, 0.88));
    editor.SaveScreenshot("modulators-shape");
    editor.Click(std::string("signalenvelopeeditor/") + button);
  };
  draw("cancelbutton");
  EXPECT_LT(MeasureGains(200, 0.5, 8)[2], 4);
  draw("okbutton");
  for (const double tempo : {120, 75}) {
    const std::vector<double> eighths = MeasureGains(200, 2 * 60 / tempo, 16, tempo);
    for (const int beat : {0, 8}) {
      for (const int i : {2, 3}) EXPECT_NEAR(eighths[beat + i], 12, 0.5) << tempo << " " << beat + i;
      for (const int i : {6, 7}) EXPECT_LT(eighths[beat + i], 1) << tempo << " " << beat + i;
    }
  }
  editor.SaveScreenshot("modulators-normal");

  CloseWindow("ModulatorEditor1");
  editor.Click("lfo0/enable0");
  EXPECT_NEAR(editor.MeasureGain(5000), 12, 0.1) << "the band is back where the user left it";
}

TEST_P(Modulation, FollowerHearsTheLevelThroughItsSideChainEqualizer) {
  ModulateOutputGain(1);
  editor.TypeValue("LevelMin", "-40");
  editor.TypeValue("LevelMax", "-10");
  EXPECT_NEAR(editor.MeasureGain(1000, -60), -12, 0.1);
  EXPECT_NEAR(editor.MeasureGain(1000, -3), 0, 0.1);
  const double atBand = editor.MeasureGain(1000, -20), farAway = editor.MeasureGain(12345, -20);

  editor.Click("Follower/Advanced");
  editor.Click("SideChainEq/Enabled");
  editor.Drag(FindGreenMarker("EqEditor"), {0, 100});
  editor.SaveScreenshot("modulators-follower");
  EXPECT_LT(editor.MeasureGain(1000, -20), atBand - 3);
  EXPECT_NEAR(editor.MeasureGain(12345, -20), farAway, 0.3);
}

TEST_P(Modulation, NotesStartAndEndTheEnvelope) {
  ModulateOutputGain(2);
  editor.Click(editor.Find("Envelope/Mode").At(0.3));
  editor.Choose("MIDI");
  EXPECT_NEAR(editor.MeasureGain(1000), -12, 0.1);
  SendNote(true);
  EXPECT_NEAR(editor.MeasureGain(1000), -6, 0.1) << "sustain is at half";
  SendNote(false);
  EXPECT_NEAR(editor.MeasureGain(1000), -12, 0.1);
}

TEST_P(Modulation, RandomWandersAndRepeatsWithTheSong) {
  ModulateOutputGain(3);
  editor.TypeValue("Random/Speed", "100");
  const std::vector<double> first = MeasureGains(1000, 4, 16), second = MeasureGains(1000, 4, 16);
  const auto [lowest, highest] = std::ranges::minmax(first);
  EXPECT_GT(highest - lowest, 4);
  EXPECT_TRUE(lowest > -12.1 && highest < 0.1) << lowest << " " << highest;
  for (size_t i = 1; i < first.size(); i++) EXPECT_NEAR(first[i], second[i], 0.1) << i;
}

TEST_P(Modulation, PitchOfTheInputMovesTheTarget) {
  ModulateOutputGain(4);
  editor.TypeValue("Pitch/MinFrequency", "110");
  editor.TypeValue("Pitch/MaxFrequency", "880");
  EXPECT_NEAR(editor.MeasureGain(220, -6), -8, 0.3);
  EXPECT_NEAR(editor.MeasureGain(440, -6), -4, 0.3);
  editor.TypeValue("Octaves", "-1");
  EXPECT_NEAR(editor.MeasureGain(440, -6), -8, 0.3);
}

TEST_P(Modulation, OneSliderMovesThreeLearnedTargetsAndThenTheirBanks) {
  const auto slideTo = [&](const char* text) { editor.TypeValue("multiparam0/value", text); };
  const auto expectGains = [&](double low, double high) {
    EXPECT_NEAR(editor.MeasureGain(50), low, 0.15);
    EXPECT_NEAR(editor.MeasureGain(632.456), high, 0.15);  // at band 4
  };
  Learn("multiparam0", "Clear & Learn",
        {{"MainPluginParameters/Gain", "-2", "0"}, {"GainOut", "-8", "0"}, {"gain4", "-6", "6"}});
  slideTo("0");
  expectGains(-10, -16);
  slideTo("100");
  expectGains(0, 6);

  OpenWindow("multiparam0", "MultiParameterEditor1");
  EXPECT_TRUE(editor.Shows("List/2", "Equalizer band 4 - Gain 4"));
  editor.Click(editor.Find("global/Mode").At(0.3));
  editor.Choose("Banks");
  editor.Click("Scroller/1/Save");
  CloseWindow("MultiParameterEditor1");
  editor.TypeValue("MainPluginParameters/Gain", "-1");
  editor.TypeValue("GainOut", "-3");
  editor.TypeValue("gain4", "-8");
  OpenWindow("multiparam0", "MultiParameterEditor1");
  editor.Click("Scroller/2/Save");
  editor.Click("Scroller/1/Load");
  EXPECT_TRUE(editor.WasEdited("MultiParameter 1"));
  expectGains(0, 6);
  editor.SaveScreenshot("modulators-banks");
  CloseWindow("MultiParameterEditor1");
  slideTo("2");
  expectGains(-4, -12);
  slideTo("1.5");
  expectGains(-2, -3);
}

TEST_P(Modulation, HostLoadsAStateDuringADragAndClosesTheEditorUnderTheSelector) {
  const auto fresh = editor.plugin->SaveState();
  ModulateOutputGain(0);
  editor.Press(editor.Find("Normal/Frequency/Frequency").At(0.05));
  editor.MoveBy({0, -10});
  ASSERT_TRUE(editor.plugin->LoadState(fresh));
  EXPECT_TRUE(editor.Shows("List/0", "Dry/wet"));
  editor.Release();
  EXPECT_NEAR(editor.MeasureGain(1000), 0, 0.01);

  editor.Click("List/add");
  editor.Find("ParameterSelector");
  editor.Close();
  editor.Open();
  editor.ForgetEdits();
  OpenWindow("lfo0", "ModulatorEditor1");
  EXPECT_FALSE(editor.TryFind("List/1"));
  EXPECT_TRUE(editor.GetEdits().empty());
  EXPECT_NEAR(editor.MeasureGain(1000), 0, 0.01);
}

}  // namespace
