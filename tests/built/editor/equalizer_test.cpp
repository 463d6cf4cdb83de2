// The equalizer of the built plug-in, worked with mouse and keys and judged by its sound.

#include <complex>
#include <numbers>

#include "tests/support/driver/editor_driver.h"

namespace {

// Works the equalizer's graph, list and band window with mouse and keys, then compares the sound,
// the parameters and the picture. MeasureGraph finds the scale of the graph by experiment, and the
// Mapping it returns turns frequencies and gains into the pixels that the tests click or read. It
// holds only for the zoom at which it was measured. Settings are changed between the player's
// blocks, and gains are measured from processed sound, so the drawing is checked against something
// independent of it.
constexpr int BlockSize = 512, BandCount = 7;
constexpr const char* BandWindow = "EqBandSettingsDynamic";

std::string OfBand(int band, const std::string& name) {
  return "band " + std::to_string(band) + " - " + name;
}

/// Frequency in log10 of Hz, gain in dB.
struct Position {
  double frequency, gain;
};

/// Between positions and pixels of the screen.
struct Mapping {
  NativePoint origin;
  // The gain per pixel is negative, because rows count downwards while the gain grows upwards.
  Position atOrigin, perPixel;

  // Frequencies are logarithmic here, so the scale is linear. With column 200 at 100 Hz (2.0) and
  // 0.005 per pixel, 1000 Hz (3.0) lies at 200 + 1 / 0.005 = 400.
  double X(double frequency) const { return origin.x + (frequency - atOrigin.frequency) / perPixel.frequency; }
  double Y(double gain) const { return origin.y + (gain - atOrigin.gain) / perPixel.gain; }
  // The inverse of X, but in Hz: column 400 of that example gives 10^(2 + 200 * 0.005) = 1000.
  double HertzAt(int x) const { return std::pow(10, atOrigin.frequency + (x - origin.x) * perPixel.frequency); }
  NativePoint At(double hertz, double gain) const {
    return {static_cast<int>(std::lround(X(std::log10(hertz)))), static_cast<int>(std::lround(Y(gain)))};
  }
};

/// The middle of the dark line in a column of pixels; NaN without one. The area under the curve is lighter.
double FindCurve(const ZBitmap& picture, int x, int top, int bottom) {
  constexpr int LightestRed = 125;
  double ink = 0, moment = 0;
  for (int y = top; y <= bottom; y++) {
    // Darker pixels weigh more, and those with a red of 125 or above not at all. Reds of 25 and 75
    // in rows 10 and 11 weigh 100 and 50, which puts the line at 1550 / 150 = 10.33.
    const int amount = std::max(LightestRed - picture.GetRow(y)[x].red, 0);
    ink += amount;
    moment += amount * y;
  }
  // Without any dark pixel this is 0 / 0, the NaN that callers rely on.
  return moment / ink;
}

double GetGain(std::span<const float> impulseResponse, double cyclesPerSample) {
  const std::complex<double> step = std::polar(1.0, -2 * std::numbers::pi * cyclesPerSample);
  std::complex<double> sum, phase = 1;
  // One term of the Fourier sum for each sample. The exchange uses the current phase and then
  // turns it by one step, so the first sample has phase 1. A response of a single 0.5 gives -6.02
  // dB at every frequency.
  for (const float sample : impulseResponse) sum += double(sample) * std::exchange(phase, phase * step);
  return 20 * std::log10(std::abs(sum));
}

struct Equalizer : BuiltEditorTest {
  double Value(const std::string& parameter) {
    return editor.plugin->GetValue(editor.plugin->FindParameter(parameter));
  }
  void SetValue(const std::string& parameter, double value) {
    editor.session->player->BetweenBlocks(
        [&] { editor.plugin->SetValue(editor.plugin->FindParameter(parameter), value); });
  }
  Position GetPosition(int band) {
    // Undoes the normalizing: a frequency of 0.5 is 20 * 10^1.5 = 632.456 Hz, and a gain of 0.6875
    // is 48 * 0.6875 - 24 = 9 dB.
    return {std::log10(20) + 3 * Value(OfBand(band, "Frequency")), 48 * Value(OfBand(band, "Gain")) - 24};
  }

  /// Learns the graph's scale as a user would: a double click on empty space puts a band there, whose parameters tell
  /// the position. The settings are as before afterwards.
  Mapping MeasureGraph() {
    const auto probe = [&](NativePoint point) {
      const std::vector<uint8_t> state = editor.plugin->SaveState();
      // With all bands off, the one found on afterwards must be the one from the double click.
      for (int band = 1; band <= BandCount; band++) SetValue(OfBand(band, "Enable"), 0);
      editor.DoubleClick(point);
      // NaN stands for no band yet and ends the wait below once it is replaced.
      Position position{NAN, NAN};
      EXPECT_TRUE(editor.WaitUntil([&] {
        for (int band = 1; band <= BandCount; band++)
          if (Value(OfBand(band, "Enable")) > 0) position = GetPosition(band);
        return !std::isnan(position.gain);
      }));
      editor.GetEdits();
      // The band is taken away again before the next probe, which also needs the old settings as
      // its starting point.
      editor.session->player->BetweenBlocks([&] { editor.plugin->LoadState(state); });
      return position;
    };
    const SeenControl graph = editor.Find("Graph");
    // The points differ in both directions, as the scale is divided by both distances.
    const NativePoint a = graph.At(0.2, 0.2), b = graph.At(0.8, 0.7);
    const Position atA = probe(a), atB = probe(b);
    // Band 4 was switched off for the probes. Its field is enabled again when the editor shows the
    // restored settings, so band 4 has to be on whenever this method is called.
    EXPECT_TRUE(editor.WaitUntil([&] { return editor.Find("freq4").enabled; }));
    editor.ForgetEdits();
    return {a, atA, {(atB.frequency - atA.frequency) / (b.x - a.x), (atB.gain - atA.gain) / (b.y - a.y)}};
  }

  /// The height of the drawn response at a frequency, in dB. Looks between -20 and +20 dB.
  double ReadCurve(const Mapping& graph, double hertz) {
    // The row of +20 dB is the upper one. If no line is found, the NaN makes every comparison by
    // the caller false, so a wait goes on.
    const double y = FindCurve(editor.Screenshot(), graph.At(hertz, 0).x, int(graph.Y(20)), int(graph.Y(-20)));
    return graph.atOrigin.gain + (y - graph.origin.y) * graph.perPixel.gain;
  }

  /// The gain of a tone while the side-chain gets the same tone at another level, in dB.
  double MeasureWithSideChain(double hertz, double levelDb, double sideChainDb) {
    constexpr int Blocks = 100;
    float main[BlockSize], side[BlockSize], left[BlockSize], right[BlockSize];
    // Both channels of a pair read the same buffer. The second pair is the side-chain.
    const float* const inputs[] = {main, main, side, side};
    float* const outputs[] = {left, right};
    double inputPower = 0, outputPower = 0;
    editor.Inspect();
    // All blocks run in one call, so the player cannot put its own sound between them.
    editor.session->player->BetweenBlocks([&] {
      for (int block = 0; block < Blocks; block++) {
        for (int i = 0; i < BlockSize; i++) {
          // The sample index runs on across blocks, which keeps the sine free of jumps.
          const double sine = std::sin(2 * std::numbers::pi * hertz * (block * BlockSize + i) / editor.SampleRate);
          main[i] = static_cast<float>(sine * std::pow(10, levelDb / 20));
          side[i] = static_cast<float>(sine * std::pow(10, sideChainDb / 20));
        }
        editor.plugin->Process(inputs, outputs, BlockSize);
        // Only blocks 51 to 99 are counted, so the band's dynamics have the first half to settle.
        for (int i = 0; i < BlockSize && block > Blocks / 2; i++) {
          inputPower += main[i] * main[i];
          outputPower += left[i] * left[i];
        }
      }
    });
    // These are sums of squares, hence 10 and not 20. Only the left output is measured.
    return 10 * std::log10(outputPower / inputPower);
  }

  std::vector<float> MeasureImpulseResponse(double sampleRate) {
    constexpr int Silence = 16384, Length = 8192;
    // The silence ahead of the impulse lets what earlier sound has left in the filters die away.
    // It is cut off again below, which leaves the 8192 samples from the impulse on.
    std::vector<float> impulse(Silence + Length);
    impulse[Silence] = 1;
    const ZSound result = editor.session->player->BetweenBlocks([&] {
      return Play(*editor.plugin, {sampleRate, {impulse, impulse}}, BlockSize);
    });
    return {result.channels[0].begin() + Silence, result.channels[0].end()};
  }

  /// The type buttons of the open band window, by type.
  NativePoint TypeButton(int type) {
    editor.Find("bandtype");
    for (const SeenControl& control : editor.Inspect())
      if (control.path.find("/bandtype/") != std::string::npos && !control.text.empty() && type-- == 0)
        return control.At();
    throw std::runtime_error("There is no such type button");
  }
};
BRENVIK_BOTH_FORMATS(Equalizer);

TEST_P(Equalizer, BandIsSwitchedOnShapedAndHeardAlone) {
  const Mapping graph = MeasureGraph();
  // 3557 Hz is 20 * 10^2.25, or 0.75 of the frequency scale. That is where band 6 stands.
  const NativePoint start = graph.At(3557, 0), end = graph.At(2000, 9);
  editor.DoubleClick(start);
  EXPECT_TRUE(editor.WasEdited(OfBand(6, "Enable")));
  editor.Drag(start, {end.x - start.x, end.y - start.y});
  EXPECT_TRUE(editor.WasEdited(OfBand(6, "Frequency")));
  EXPECT_TRUE(editor.WasEdited(OfBand(6, "Gain")));
  EXPECT_NEAR(editor.MeasureGain(2000), 9, 0.2);

  const double beside = editor.MeasureGain(1000);
  // Starts 30 pixels beside the marker, where a drag changes the width and not the position.
  editor.Drag(NativePoint{end.x + 30, end.y}, {-80, 0});
  EXPECT_TRUE(editor.WasEdited(OfBand(6, "Q")));
  EXPECT_LT(editor.MeasureGain(1000), beside - 1) << "the band is narrower";
  EXPECT_NEAR(editor.MeasureGain(2000), 9, 0.2);

  editor.Click("AutoListen");
  editor.Press(end);
  // The button stays down from here to Release, and the measurements between them hear the band
  // alone.
  editor.MoveBy({1, 0});
  EXPECT_LT(editor.MeasureGain(100), -20) << "only the band is heard";
  EXPECT_GT(editor.MeasureGain(2000), -3);
  editor.SaveScreenshot("equalizer-solo");
  editor.Release();
  EXPECT_NEAR(editor.MeasureGain(100), 0, 0.1);

  constexpr int HighShelf = 4;
  editor.Click(end, EditorDriver::Right);
  // A double click chooses the type and closes the window as well.
  editor.DoubleClick(TypeButton(HighShelf));
  EXPECT_TRUE(editor.IsGone(BandWindow));
  EXPECT_TRUE(editor.WasEdited(OfBand(6, "Type")));
  // A high shelf lifts everything above its frequency, so 15 kHz gets the 9 dB that only the
  // surroundings of 2 kHz had before.
  EXPECT_NEAR(editor.MeasureGain(15000), 9, 0.3);
  EXPECT_NEAR(editor.MeasureGain(100), 0, 0.1);
}

TEST_P(Equalizer, DynamicBandTamesALoudToneAndFollowsTheSideChain) {
  constexpr double Harsh = 3557, Loud = -6, Quiet = -60;
  const Mapping graph = MeasureGraph();
  editor.Click("enable6");
  // Starts 15 pixels below the marker's middle, where a drag sets the dynamics and leaves the gain
  // alone.
  editor.Drag(NativePoint{graph.At(Harsh, 0).x, graph.At(Harsh, 0).y + 15}, {0, 75});
  EXPECT_TRUE(editor.Shows("dynamics6", "-18.00 dB"));
  // The threshold lies between the two test levels of -6 and -60 dB, so only the loud tone is
  // turned down.
  editor.TypeValue("threshold6", "-40");
  editor.TypeValue("release6", "20");
  EXPECT_LT(editor.MeasureGain(Harsh, Loud), -8);
  EXPECT_NEAR(editor.MeasureGain(Harsh, Quiet), 0, 0.05);

  // The curve is read beside the marker and its handles.
  editor.Play("sine:100");
  // A tone at 100 Hz is far from the band and leaves the curve flat. The tone at 3557 Hz then has
  // to pull the drawn curve down.
  EXPECT_TRUE(editor.WaitUntil([&] { return std::abs(ReadCurve(graph, 1700)) < 0.3; }));
  editor.Play("sine:3557");
  EXPECT_TRUE(editor.WaitUntil([&] { return ReadCurve(graph, 1700) < -1; }));

  editor.Click("type6");
  // Reads the number at the start of the text. A text without one counts as 0, which fails the
  // comparisons below.
  const auto meter = [&](const char* name) { return std::atof(editor.Find(name).text.c_str()); };
  EXPECT_TRUE(editor.WaitUntil([&] { return meter("meters/Gain/Channel0/text") < -3; }));
  EXPECT_TRUE(editor.WaitUntil([&] { return meter("meters/Level/Channel0/text") < -3; }));
  editor.SaveScreenshot("equalizer-dynamic");

  // The side-chain is still off, so its loud tone must not matter. Once it is on, it alone
  // decides: the quiet tone is turned down and the loud one is left as it is.
  EXPECT_NEAR(MeasureWithSideChain(Harsh, Quiet, Loud), 0, 0.05);
  editor.Click("Dynamics/SideChain");
  EXPECT_LT(MeasureWithSideChain(Harsh, Quiet, Loud), -8);
  EXPECT_NEAR(MeasureWithSideChain(Harsh, Loud, Quiet), 0, 0.05);
}

TEST_P(Equalizer, GraphListWindowAndHostAgreeWhoeverChangesTheBand) {
  const Mapping graph = MeasureGraph();
  const auto expectEverywhere = [&](const std::string& text) {
    EXPECT_TRUE(editor.Shows("gain4", text));
    EXPECT_TRUE(editor.Shows("settings/Gain", text));
    EXPECT_EQ(editor.ParameterText(OfBand(4, "Gain")), text);
    // std::stod stops at the unit, so "+6.00 dB" becomes 6.
    EXPECT_NEAR(editor.MeasureGain(632.456), std::stod(text), 0.02);
    const NativePoint marker = graph.At(632.456, std::stod(text));
    EXPECT_TRUE(editor.WaitUntil([&] {
      // Looks 6 pixels right of the marker's middle.
      const ZColor pixel = editor.Screenshot().GetRow(marker.y)[marker.x + 6];
      return pixel.green > pixel.red + 40 && pixel.green > 200;
    })) << "the green marker at "
        << text;
  };
  editor.Click("type4");
  const SeenControl window = editor.Find(BandWindow), whole = editor.Find("Bands");
  // Moves the band window by its title bar until its left edge is 150 pixels short of the right
  // edge of the list. From column 300, with the list ending at 1000, that is a move of 550. The
  // graph is then free for the drags and the marker.
  editor.Drag(NativePoint{window.box.x + 200, window.box.y + 12},
              {whole.box.x + whole.box.width - 150 - window.box.x, 0});

  editor.TypeValue("gain4", "6");
  expectEverywhere("+6.00 dB");
  EXPECT_TRUE(editor.WasEdited(OfBand(4, "Gain")));
  // Kept from here to be loaded last, since a loaded state has to reach every display too.
  const std::vector<uint8_t> state = editor.plugin->SaveState();

  editor.TypeValue("settings/Gain", "-3");
  expectEverywhere("-3.00 dB");
  EXPECT_TRUE(editor.WasEdited(OfBand(4, "Gain")));

  editor.Drag(graph.At(632.456, -3), {0, 40});
  EXPECT_TRUE(editor.WasEdited(OfBand(4, "Gain")));
  expectEverywhere(editor.ParameterText(OfBand(4, "Gain")));

  editor.ForgetEdits();
  editor.Automate(OfBand(4, "Gain"), "12 dB");
  expectEverywhere("+12.00 dB");
  EXPECT_TRUE(editor.GetEdits().empty()) << "automation is not reported back";

  editor.session->player->BetweenBlocks([&] { editor.plugin->LoadState(state); });
  expectEverywhere("+6.00 dB");
}

TEST_P(Equalizer, HostHearsOfWhatHasChangedAndOfNothingElse) {
  const auto expectOnly = [&](const std::string& parameter) {
    EXPECT_TRUE(editor.WasEdited(parameter));
    const int identifier = editor.plugin->FindParameter(parameter);
    // Several edits may arrive, but all of them must belong to this parameter.
    for (const auto& edit : editor.GetEdits()) EXPECT_EQ(edit.index, identifier);
    editor.ForgetEdits();
  };
  editor.TypeValue("gain4", "6");
  expectOnly(OfBand(4, "Gain"));
  editor.Click("Bands/CaptionPanel/Reset");
  editor.Click("yesbutton");
  EXPECT_TRUE(editor.Shows("gain4", "0.00 dB"));
  // Only the gain of band 4 differed from the default, so the reset has nothing else to report.
  expectOnly(OfBand(4, "Gain"));

  editor.TypeValue("GainOut", "-6");
  expectOnly("Output gain");
  editor.Click("container/presets/1");
  EXPECT_TRUE(editor.Shows("GainOut", "0.00 dB"));
  // Choosing a preset also sets every parameter, yet only the output gain has changed.
  expectOnly("Output gain");

  // What is no parameter has to be saved too.
  const int told = editor.plugin->stateChanges;
  editor.Click("type4");
  editor.Click("Channels/0");
  EXPECT_TRUE(editor.WaitUntil([&] { return editor.plugin->stateChanges > told; }));
  // The change of channels is announced as a change of the state and not as a parameter's edit.
  EXPECT_TRUE(editor.GetEdits().empty());
}

TEST_P(Equalizer, AProjectThatComesWhileResetAsksIsNotReset) {
  editor.Automate(OfBand(4, "Gain"), "9 dB");
  const std::vector<uint8_t> project = editor.plugin->SaveState();
  editor.Click("Bands/CaptionPanel/Reset");
  editor.Find("yesbutton");
  // The project arrives while the question is still open, so the answer below belongs to settings
  // that are gone. It has to close the question and change nothing.
  editor.session->player->BetweenBlocks([&] { editor.plugin->LoadState(project); });
  editor.Click("yesbutton");
  EXPECT_TRUE(editor.IsGone("yesbutton"));
  EXPECT_EQ(editor.plugin->SaveState(), project);
}

TEST_P(Equalizer, ClosingWhileListeningLeavesTheNormalSound) {
  const Mapping graph = MeasureGraph();
  editor.TypeValue("gain4", "6");
  editor.Click("AutoListen");
  for (const NativePoint point : {graph.At(632.456, 6), graph.At(5000, 15)}) {  // on the band, and beside it
    editor.Press(point);
    editor.MoveBy({1, 0});
    EXPECT_LT(editor.MeasureGain(50), -10);
    editor.Close();
    EXPECT_NEAR(editor.MeasureGain(50), 0, 0.2);
    EXPECT_NEAR(editor.MeasureGain(632.456), 6, 0.2);
    // The mouse button is released only after the editor has gone, so closing alone has to end the
    // listening.
    editor.Release();
    editor.Open();
  }
}

TEST_P(Equalizer, OpeningEveryWindowChangesNoSetting) {
  const std::vector<uint8_t> before = editor.plugin->SaveState();
  editor.Click("type4");
  editor.Click("Dynamics/Advanced");
  editor.Find("GainShapeGraph");
  editor.SaveScreenshot("equalizer-advanced");
  editor.Close();
  editor.Open();
  // The saved states are compared byte by byte, so this also covers settings that are not
  // parameters.
  EXPECT_EQ(editor.plugin->SaveState(), before);
  EXPECT_TRUE(editor.GetEdits().empty());
  EXPECT_EQ(editor.plugin->stateChanges, 0);
}

TEST_P(Equalizer, DrawnResponseOfEveryTypeLiesWithinAPixelOfTheSound) {
  constexpr int TypeCount = 14, HandleReach = 68;
  editor.Automate(OfBand(4, "Gain"), "11 dB");
  for (int band : {1, 2, 3, 5, 6, 7}) SetValue(OfBand(band, "Frequency"), 0);  // their markers, out of the way
  const SeenControl control = editor.Find("Graph");
  const NativePoint topLeft = control.At(0.1, 0.15), bottomRight = control.At(0.87, 0.78);

  for (const bool zoomed : {false, true}) {
    if (zoomed) editor.Wheel(control.At(0.4, 0.42), 2);
    const Mapping graph = MeasureGraph();
    // The tested part of the graph spans less than two decades only when zoomed, which proves that
    // the wheel has worked.
    EXPECT_EQ(graph.perPixel.frequency * (bottomRight.x - topLeft.x) < 2, zoomed);
    // Keeps the pointer off the graph while pictures are taken.
    editor.MoveTo("Bands/headerq");
    for (const double sampleRate : {44100, 96000}) {
      // Both the response and its drawing depend on the sample rate, above all near half of it.
      editor.session->player->BetweenBlocks([&] { editor.plugin->Prepare(sampleRate, BlockSize); });
      for (int type = 0; type < TypeCount; type++) {
        // The 14 types are spread evenly from 0 to 1, so type 4 is 4 / 13.
        SetValue(OfBand(4, "Type"), type / (TypeCount - 1.0));
        const std::vector<float> response = MeasureImpulseResponse(sampleRate);
        const auto heardAt = [&](int x) { return graph.Y(GetGain(response, graph.HertzAt(x) / sampleRate)); };

        struct Point {
          int x;
          double y, slope;
        };
        std::vector<Point> heard;
        const NativePoint marker = graph.At(632.456, 11);
        for (int x = topLeft.x; x <= bottomRight.x; x += 3) {
          // The slope is the change in rows over one column. Steep places need more room to the
          // edges, because the search below reaches further there.
          const double y = heardAt(x), slope = heardAt(x + 1) - y, margin = 4 + std::abs(slope);
          // Where the filter lets nothing through, the row is infinite or NaN. These comparisons
          // are then false and the column is left out.
          const bool inSight = y > topLeft.y + margin && y < bottomRight.y - margin;
          // The handles reach far to both sides, but only at the marker's own height. Elsewhere
          // its narrow column is enough to leave out.
          const bool underMarker = std::abs(x - marker.x) < (std::abs(y - marker.y) < 16 ? HandleReach : 14);
          if (inSight && !underMarker) heard.push_back({x, y, slope});
        }
        // Without enough columns the comparison below would pass while checking next to nothing.
        ASSERT_GT(heard.size(), 10u) << "type " << type;

        double worst = 0;  // pixels, at right angles to the curve
        const auto agrees = [&] {
          const ZBitmap picture = editor.Screenshot();
          worst = 0;
          for (const auto& [x, y, slope] : heard) {
            // A line that climbs 10 rows in a column is smeared over as many, so it is searched 14
            // rows up and down.
            const int reach = 4 + int(std::abs(slope));
            const double distance = std::abs(FindCurve(picture, x, int(y) - reach, int(y) + reach) - y);
            // Dividing by the hypotenuse turns the vertical distance into the one across the line:
            // 3 rows at a slope of 3 are only 0.95 pixels. NaN is handled apart, because std::max
            // would keep the old value and a missing line would go unnoticed.
            worst = std::isnan(distance) ? INFINITY : std::max(worst, distance / std::hypot(1, slope));
          }
          return worst <= 1;
        };
        // The editor redraws some time after the parameter has changed, so new pictures are taken
        // until one fits.
        ASSERT_TRUE(editor.WaitUntil(agrees))
            << "type " << type << " at " << sampleRate << " Hz" << (zoomed ? ", zoomed: " : ": ") << worst;
      }
    }
  }
}

}  // namespace
