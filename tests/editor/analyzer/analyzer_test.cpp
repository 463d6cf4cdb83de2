/*
 * Tests the spectrum analyzer in three stages: peaks and levels computed from plain arrays, the
 * curves, labels and sonogram painted in a graph, and the buttons, settings windows and automatic
 * equalizer of the whole editor. Sound goes in mostly as sine waves, an explicit Process call does
 * the analysis, and a timer tick lets the display take the result over, so pixels have to be read
 * after these steps in this order. Results come back as pixels, as a comparison curve that went
 * through the clipboard, or as fields of the analyzer. Frequencies are compared as positions on a
 * logarithmic axis.
 */
#include <fstream>
#include <future>
#include <numbers>

#include "core/io/clipboard.h"
#include "core/io/path_text.h"
#include "editor/analyzer/analyzer_view.h"
#include "editor/equalizer/areas_graph.h"
#include "editor/product/auto_eq_settings.h"
#include "gui/base/caption_button.h"
#include "gui/graphs/graph_editor.h"
#include "gui/styledtext/document.h"
#include "gui/widgets/button.h"
#include "gui/widgets/tab_set.h"
#include "plugin/equalizer/areas.h"
#include "product/analysis_files.h"
#include "product/auto_eq_parameters.h"
#include "product/effect.h"
#include "tests/support/editor/editor_test.h"
#include "tests/support/gui/test_display.h"

namespace {

constexpr ZColor Magenta(255, 0, 255);

// The length is cut to whole samples. A frequency of 0 gives silence of the full length, since
// sin(0) is 0; the tests below use this to play a pause.
std::vector<float> Sine(double hertz, float amplitude, double seconds, double rate) {
  std::vector<float> samples(size_t(seconds * rate));
  for (size_t i = 0; i < samples.size(); i++)
    samples[i] = amplitude * float(std::sin(2 * std::numbers::pi * hertz * double(i) / rate));
  return samples;
}

// The axis spans three decades, with 20 Hz at 0 and 20 kHz at 1, so 632 Hz lies at log10(31.6) / 3
// = 0.5. The frequency must be above 0, where the logarithm would become infinite.
double PositionOf(double hertz) {
  return std::log10(hertz / 20) / 3;
}

TEST(SpectrumPeaks, AreTheFourStrongestAndLieBetweenTheirBins) {
  Spectrum spectrum;
  spectrum.fill(1e-3f);
  const std::pair<int, float> bins[] = {{100, 0.3f}, {200, 1}, {300, 0.5f}, {400, 0.2f}, {500, 0.4f}, {600, 0.05f}};
  // Four peaks are kept. Bin 100 with 0.3 is the fourth strongest, so bin 400 with 0.2 drops out.
  for (const auto& [bin, magnitude] : bins) spectrum[bin] = magnitude;
  // Two neighbours of almost the same height form one peak on the edge they share, at 301. A bin
  // that stands alone is reported at its centre, such as 200.5 for bin 200.
  spectrum[301] = 0.4999f;
  const std::vector<ZSpectrumPeak> peaks = FindPeaks(spectrum, {-60});
  const double expected[] = {200.5, 301, 500.5, 100.5};
  ASSERT_EQ(peaks.size(), 4u);
  for (int i = 0; i < 4; i++) EXPECT_NEAR(peaks[i].position * SpectrumBins, expected[i], 0.01);
  // 0.5 is -6.02 dB, and on a scale that starts at -60 dB this is 1 - 6.02 / 60 = 0.9.
  EXPECT_NEAR(peaks[1].level, 0.9, 0.001);

  // 0.09 is -20.9 dB against the 1 in bin 200, just beyond the limit, which leaves the peaks at
  // 200 and 301.
  for (const int bin : {100, 400, 500}) spectrum[bin] = 0.09f;
  EXPECT_EQ(FindPeaks(spectrum, {-60}).size(), 2u) << "more than 20 dB below the strongest";
  EXPECT_TRUE(FindPeaks({}, {-60}).empty());
}

TEST(SpectrumPeaks, TellTheFrequencyOfATone) {
  for (const bool superResolution : {false, true})
    for (const double rate : {44100, 48000, 192000}) {
      ZSpectralAnalyzerAdvanced analyzer;
      analyzer.sampleRate = rate;
      analyzer.superResolution = superResolution;
      analyzer.Update();
      for (const double hertz : {110.0, 440.0, 1000.0, 3000.0, 5000.0, 12345.0}) {
        const std::vector<float> sine = Sine(hertz, 0.1f, 1.5, rate);
        analyzer.AddSamples(analyzer.GetDisplaySet(), sine.data(), int(sine.size()));
        Spectrum spectrum;
        analyzer.GetSpectrum(analyzer.GetDisplaySet(), spectrum, BlockProcessorKind::Average);
        analyzer.PostProcess(spectrum);
        const std::vector<ZSpectrumPeak> peaks = FindPeaks(spectrum, ZSpectrumScale::Of(analyzer));
        ASSERT_FALSE(peaks.empty());
        // The bound is relative: 1.1 Hz for the tone of 110 Hz, the one below 400 Hz, and 4 Hz for
        // that of 1000 Hz.
        EXPECT_NEAR(peaks[0].GetFrequency() / hertz, 1, hertz < 400 ? 0.01 : 0.004)
            << hertz << " Hz at " << rate << ", super-resolution " << superResolution;
      }
    }
}

TEST(SpectrumLevels, NarrowPeakKeepsItsHeightAtEveryWidth) {
  Spectrum spectrum = {};
  spectrum[613] = 0.1f;
  const ZSpectrumLevels levels(spectrum, {-60});
  // At 40 columns many bins share one column, and a single loud bin must not be averaged away or
  // skipped there.
  for (const int width : {40, 300, 700, 1024, 5000}) {
    std::vector<float> columns(width);
    levels.GetColumns({{}, {}, {0, 0, width - 1, 9}}, 0, columns);
    const auto highest = std::ranges::max_element(columns);
    // 0.1 is -20 dB, hence 1 - 20 / 60 = 2/3 of the height.
    EXPECT_NEAR(*highest, 2 / 3.0, 1e-4) << width;
    // The centre of the bin seldom falls exactly on a column, so half a column is allowed for
    // rounding.
    EXPECT_NEAR(highest - columns.begin(), 613.5 / SpectrumBins * (width - 1), 0.51) << width;
  }
}

/// An analyzer with the main axes, in a window of its own. The test feeds it and does the worker's job.
struct AnalyzerView : GuiTest {
  // With slope and smoothness at 0 the curve shows a tone without tilt or blur. Peaks, fill and
  // colour values are off and the colour is fixed, so that FindTop meets the magenta of the curve
  // and nothing else.
  AnalyzerView() {
    window.SetClientControl(&graph);
    analyzer.slope = analyzer.smoothness = 0;
    analyzer.processors[0].peaks = analyzer.processors[0].showColorValues = analyzer.processors[0].fill = false;
    analyzer.processors[0].overrideColor = true;
    analyzer.processors[0].color = Magenta;
    analyzer.Update();
    window.PaintedCallback.AddHandler(&window, [this](auto&) { paints++; });
    Show(window, {700, 400});
  }

  // The whole sound goes in as one block of a single channel and is analysed at once. The tick
  // afterwards is what makes the view notice the new spectrum.
  void Play(double hertz, float amplitude, double seconds = 0.5) {
    const std::vector<float> samples = Sine(hertz, amplitude, seconds, analyzer.sampleRate);
    const float* const channel = samples.data();
    analyzer.FeedAnalyzerInput(&channel, int(samples.size()), 1);
    analyzer.Process();
    Advance(ZGuiTimer::TickMilliseconds);
  }
  /// The topmost pixel of the curve, normalized. Its colour has more red than of `other`.
  ZGraphPoint FindTop(uint8_t ZColor::*other = &ZColor::green) {
    const ZBitmap pixels = GetPixels(graph);
    // Rows are searched from the top, so the first match is the highest point and the leftmost in
    // its row. Magenta has much less green than red; with blue as the other component the search
    // finds yellow instead. Without a match the result lies outside the axes, so that comparisons
    // with a real position fail.
    for (int y = 0; y < pixels.GetHeight(); y++)
      for (int x = 0; x < pixels.GetWidth(); x++)
        if (pixels.GetRow(y)[x].red > pixels.GetRow(y)[x].*other + 100) return graph.GetViewMapping().ToValue({x, y});
    return {-1, -1};
  }
  bool HasPeakLabelOf(ZColor curve) {
    const ZBitmap pixels = GetPixels(graph);
    // A label is recognized by a straight edge, 20 equal pixels in a row, in the colour that
    // contrasts with its curve.
    const std::vector<ZColor> edge(20, GetContrastColor(curve));
    return !std::ranges::search(pixels.GetPixels(), edge).empty();
  }
  bool IsSonogramLoud(double hertz, int rowsFromBottom) {
    // New rows enter at the bottom, so a larger distance from there looks further back in time.
    // Loud sound is painted in colours with little blue.
    const int x = int(graph.GetViewMapping().ToPixelX(PositionOf(hertz)));
    const ZColor color = GetPixel({graph, {x, graph.GetGraphArea().bottom - rowsFromBottom}});
    return color.blue < 60;
  }

  ZSpectralAnalyzerAdvanced analyzer;
  ZSonogramHistory history{analyzer};
  ZWindow window;
  ZGraphEditor& graph = window.Add<ZGraphEditor>("Graph");
  // Declared after the analyzer, the history and the graph that it is built from, so it is
  // destroyed before them. It is optional so that a test can close the view while the other three
  // live on.
  std::optional<ZAnalyzerView> view{std::in_place, analyzer, history, graph, ZAnalyzerView::Axes::Main};
  int paints = 0;
};

TEST_F(AnalyzerView, ToneStandsAtItsFrequencyAlsoBelow40kHz) {
  for (const double rate : {16000, 32000, 192000}) {
    analyzer.sampleRate = rate;
    analyzer.Update();
    // The duration shrinks as the rate grows, from 0.7 s at 16 kHz to about 0.24 s at 192 kHz.
    // That is still about 11,200 samples for the first and 45,700 for the last.
    Play(5000, 0.1f, 0.6 * std::min(1.0, 44100 / rate) + 0.1);
    EXPECT_NEAR(FindTop().x, PositionOf(5000), 0.004) << rate;
    EXPECT_NEAR(FindTop().y, 1, 0.005) << "normalized";
  }
}

TEST_F(AnalyzerView, CopiedToneStandsAtItsFrequencyAlsoBelow40kHz) {
  analyzer.comparisonLook.color = Magenta;
  for (const double rate : {16000, 32000, 44100}) {
    analyzer.sampleRate = rate;
    analyzer.enabled = true;
    analyzer.Update();
    Play(5000, 0.1f, 0.7);
    CopyComparison(analyzer);
    // With the live curve off, the pasted one is what FindTop meets.
    analyzer.enabled = false;
    PasteComparison(analyzer);
    Advance(ZGuiTimer::TickMilliseconds);
    EXPECT_NEAR(FindTop().x, PositionOf(5000), 0.004) << rate;
    // The last bin lies just below 20 kHz, which a signal can hold only at a rate above 40 kHz. Of
    // the three rates that is 44100 alone.
    EXPECT_EQ(analyzer.comparison.back() > 0, rate > 40000) << "nothing is known above half the rate";
  }
  analyzer.enabled = true;
  // Blue contains no red, so FindTop passes over the live curve. The live tone is 20 dB louder
  // than the copied one, yet the copied curve must still reach the top: its normalization is its
  // own.
  analyzer.processors[0].color = ZColor(0, 0, 255);
  analyzer.Update();
  Play(200, 1);
  EXPECT_NEAR(FindTop().y, 1, 0.005) << "whatever plays beside it";
}

TEST_F(AnalyzerView, LeftAndRightAreTwoCurvesNormalizedTogether) {
  analyzer.channelMode = ZSpectralAnalyzerChannelMode::LeftAndRight;
  analyzer.Update();
  // Both tones complete whole cycles in 4096 samples, 28 at about 301.5 Hz and 465 at about 5006.5
  // Hz.
  const double low = 44100.0 * 28 / 4096, high = 44100.0 * 465 / 4096;
  const std::vector<float> left = Sine(low, 0.05f, 0.5, 44100), right = Sine(high, 0.5f, 0.5, 44100);
  const float* const channels[] = {left.data(), right.data()};
  analyzer.FeedAnalyzerInput(channels, int(left.size()), 2);
  analyzer.Process();
  Advance(ZGuiTimer::TickMilliseconds);
  const ZGraphPoint yellow = FindTop(&ZColor::blue), magenta = FindTop();
  EXPECT_NEAR(yellow.x, PositionOf(low), 0.004) << "the left one has another hue";
  // The left tone has a tenth of the right one's amplitude and so stands 20 dB lower. If each
  // channel were normalized by itself, both would reach the top.
  EXPECT_NEAR(yellow.y, 1 - 20.0 / 60, 0.01);
  EXPECT_NEAR(magenta.x, PositionOf(high), 0.004);
  EXPECT_NEAR(magenta.y, 1, 0.005);
}

TEST_F(AnalyzerView, PeakLabelsOfTwoCurvesNeverCoverEachOther) {
  constexpr ZColor Yellow(255, 255, 0);  // its labels are black, those of magenta white
  analyzer.processors[0].peaks = analyzer.comparisonLook.peaks = analyzer.comparisonLook.overrideColor = true;
  analyzer.comparisonLook.color = Yellow;
  analyzer.Update();
  Play(5000, 0.1f);
  CopyComparison(analyzer);
  PasteComparison(analyzer);
  Advance(ZGuiTimer::TickMilliseconds);
  // Both curves peak at the same place, so one label has to give way: exactly one of the two may
  // be visible.
  EXPECT_NE(HasPeakLabelOf(Magenta), HasPeakLabelOf(Yellow));
  // Ten seconds of the new tone move the live peak to 200 Hz, while the pasted curve keeps its
  // peak at 5000 Hz.
  for (int i = 0; i < 20; i++) Play(200, 0.1f);
  EXPECT_TRUE(HasPeakLabelOf(Magenta) && HasPeakLabelOf(Yellow)) << "far apart";
}

TEST_F(AnalyzerView, PeakLabelsKeepClearOfTheNamesOfAreas) {
  ZAreas areas;
  areas.alpha = 1;
  // The limits are logarithms of the frequency, 2 and 3 here, so the middle of the area is 10^2.5
  // = 316 Hz.
  areas.items = {{.name = "Violoncello", .minimum = std::log10(100), .maximum = std::log10(1000)}};
  areas.items[0].color = ZColor(128, 128, 128);  // lies below the labels
  ZAreasGraph names(areas);
  names.Layer = ZGraph::ZLayer::Top;
  graph.AddGraph(names);
  const ZRect& area = graph.GetGraphArea();
  const int middle = int(graph.GetViewMapping().ToPixelX(PositionOf(316)));
  const auto getName = [&] {
    std::vector<ZColor> pixels;
    for (int y = area.top + 4; y < area.top + 14; y++)
      for (int x = middle - 10; x < middle + 25; x++) pixels.push_back(GetPixel({graph, {x, y}}));
    return pixels;
  };
  Play(230, 0.1f, 1);  // with the label where the name is
  // The name is recorded with the curve already in place but peaks still off. The second recording
  // can then differ only if the label covers the name.
  const std::vector<ZColor> name = getName();
  ASSERT_FALSE(HasPeakLabelOf(Magenta));
  analyzer.processors[0].peaks = true;
  Play(230, 0.1f, 1);
  EXPECT_TRUE(HasPeakLabelOf(Magenta));
  EXPECT_TRUE(getName() == name);
}

TEST_F(AnalyzerView, DecayFallsOnceForEachTickHoweverOftenItIsPainted) {
  analyzer.normalize = false;
  analyzer.decay = 0.25;  // 6 dB a tick
  Play(44100.0 * 465 / 4096, 1);
  // Silence follows the tone, so from here on the curve can only fall.
  Play(0, 0);
  for (int i = 0; i < 5; i++) {
    graph.Invalidate();
    Settle();
  }
  // Two falls of 6.02 dB make 12.04 dB, which puts the curve at 1 - 12.04 / 60 = 0.8. If the five
  // forced paints counted as well, it would lie far lower.
  EXPECT_NEAR(FindTop().y, 1 - 12.04 / 60, 0.005);
}

TEST_F(AnalyzerView, NothingIsPaintedWhileNothingChanges) {
  analyzer.sonogramEnabled = true;
  analyzer.processors[0].peaks = analyzer.processors[0].showColorValues = true;
  analyzer.Update();
  // Takes up the paints that the changed settings cause, so that the counts below start from a
  // display at rest.
  Play(0, 0);
  const auto countPaints = [&](const std::function<void()>& action) {
    paints = 0;
    action();
    return paints;
  };
  EXPECT_EQ(countPaints([&] { Play(0, 0); }), 0) << "silence";
  EXPECT_EQ(countPaints([&] { Play(1000, 1); }), 1);
  EXPECT_EQ(countPaints([&] { Advance(500); }), 0) << "the host has stopped";
  // The fall of the curve after the tone is a change too. It happens here, uncounted, so that the
  // next paint is due to the sonogram.
  Play(0, 0);
  EXPECT_EQ(countPaints([&] { Play(0, 0); }), 1) << "the tone still scrolls through the sonogram";
  // These are 10 seconds, about 430 rows at 43 a second, more than the 400 pixels of the window's
  // height.
  for (int i = 0; i < 20; i++) Play(0, 0);
  EXPECT_EQ(countPaints([&] { Play(0, 0); }), 0) << "it has left";
}

TEST_F(AnalyzerView, SonogramScrollsUpAndOutlivesTheEditor) {
  analyzer.enabled = false;
  analyzer.sonogramEnabled = true;
  analyzer.smoothness = 0.02;
  analyzer.Update();
  Play(0, 0);
  Play(200, 1, 1);  // 43 rows
  Play(1900, 1, 1);
  // With 43 rows a second, row 10 lies in the latest second, row 53 in the one before it, and row
  // 96 further below in the one before that.
  EXPECT_TRUE(IsSonogramLoud(1900, 10) && !IsSonogramLoud(200, 10));
  EXPECT_TRUE(IsSonogramLoud(200, 53) && !IsSonogramLoud(1900, 53));

  // This sound is played while no view exists. The new view can show it only because the history
  // recorded it.
  view.reset();
  Play(600, 1, 1);
  view.emplace(analyzer, history, graph, ZAnalyzerView::Axes::Main);
  // The narrower range keeps the three tones in sight, at 0.33, 0.49 and 0.66 of the full axis,
  // but moves them to other columns. Older rows have to follow the new axis as well.
  graph.SetView({0.2, 0.8, 0, 1});
  Settle();
  EXPECT_TRUE(IsSonogramLoud(600, 10) && IsSonogramLoud(1900, 53) && IsSonogramLoud(200, 96));

  // Off and on again without a tick in between: the switch must clear the sonogram even though it
  // is on again when the timer next looks.
  for (const bool on : {false, true}) {
    analyzer.sonogramEnabled = on;
    analyzer.Update();
  }
  Advance(ZGuiTimer::TickMilliseconds);
  EXPECT_FALSE(IsSonogramLoud(1900, 53)) << "switching it off clears it";
}

TEST_F(AnalyzerView, NonFiniteComparisonIsDrawnAsSilence) {
  analyzer.enabled = false;
  analyzer.comparisonEnabled = analyzer.comparisonLook.peaks = analyzer.comparisonLook.showColorValues = true;
  analyzer.comparisonLook.color = Magenta;
  analyzer.comparison.fill(NAN);
  // A single infinite bin would ruin a search for the maximum or a normalization, just as NaN
  // would. The curve must lie on the floor of the graph instead.
  analyzer.comparison[300] = INFINITY;
  Advance(ZGuiTimer::TickMilliseconds);
  EXPECT_NEAR(FindTop().y, 0, 0.005);
}

// Works on the analyzer of a running plug-in with its editor open. The tests press the real
// buttons and then look at the fields behind them, or change the fields and look at the buttons.
struct AnalyzerEditor : EditorTest {
  FelquistCore& Core() const { return Effect().GetAutomaticEqualizer(); }
  ZSpectralAnalyzerAdvanced& Analyzer() const { return Core().analyzer; }
  ZString SaveSettings() const {
    ZXMLItem item("Analyzer");
    Analyzer().SerializeSettings({true, item});
    return item.ToHexText(false);
  }
  /// The buttons of the automatic equalizer that are enabled.
  std::string ListEnabled() {
    std::string list;
    // Visits parents before their children, so the names come in the order of the controls. A
    // disabled parent disables its buttons too, which is why the state in the tree is asked for.
    const std::function<void(ZControl&)> visit = [&](ZControl& control) {
      const std::string text = TextOf(control);
      // "Analyse " has eight characters with its blank, so "Analyse source" is listed as "source".
      // Other buttons are listed by their first word.
      if (dynamic_cast<ZButton*>(&control) && control.IsEnabledInTree())
        list += (text.starts_with("Analyse") ? text.substr(8) : text.substr(0, text.find(' '))) + " ";
      for (ZControl* child : control.Children)
        if (child->Name != "CaptionPanel") visit(*child);
    };
    visit(Get("AutoEqualizer"));
    return list;
  }
  /// Plays a tone on the inputs and another on the side-chain, and waits for the analysis.
  void Play(double hertz, double sideChainHertz = 0) {
    constexpr int Block = 256, SideChain = ZAudioPlugin::BusStride;
    const std::vector<float> main = Sine(hertz, 0.1f, 0.4, SampleRate),
                             side = Sine(sideChainHertz, 0.1f, 0.4, SampleRate);
    float left[Block], right[Block];
    float* outputs[ZAudioPlugin::SlotCount] = {left, right};
    // A rest of fewer than 256 samples is dropped. The analysis runs after each block on this
    // thread, so it keeps up with the sound whatever the timing.
    for (size_t at = 0; at + Block <= main.size(); at += Block) {
      const float* inputs[ZAudioPlugin::SlotCount] = {&main[at], &main[at]};
      // Both channels of a bus get the same samples. The slots of the side-chain begin one bus
      // stride after those of the main input.
      inputs[SideChain] = inputs[SideChain + 1] = &side[at];
      plugin.ProcessHostBlock(inputs, outputs, Block);
      Analyzer().Process();
    }
    Tick();
  }
  /// The strongest bin of what the header's buttons copy and paste: its position, and its level in dB.
  ZGraphPoint CopyPeak() {
    Click(Get("Graph/Copy"));
    Click(Get("Graph/Paste"));
    const Spectrum& pasted = Analyzer().comparison;
    const auto peak = std::ranges::max_element(pasted);
    // The half leads from the start of the bin to its centre. 1e-10 keeps the logarithm finite: an
    // empty spectrum reads -200 dB.
    return {(double(peak - pasted.begin()) + 0.5) / SpectrumBins, 20 * std::log10(*peak + 1e-10)};
  }
  void OpenPanel() {
    Effect().autoEqPanelCollapsed = false;
    Tick();
  }
};

TEST_F(AnalyzerEditor, FillSwitchesTheAnalyzerOnAndButtonsFollowALoad) {
  const ZBitmap off = GetPixels(Get("Graph/Analyzer"));
  Click(Get("Graph/Fill"));
  // The second click leaves the fill off, but the analyzer has to stay on.
  Click(Get("Graph/Fill"));
  EXPECT_TRUE(Analyzer().enabled);
  EXPECT_FALSE(Analyzer().processors[0].showColorValuesFill);
  EXPECT_NE(GetPixels(Get("Graph/Analyzer")).GetPixels(), off.GetPixels());
  // Changes the field without the button, as loading a state would. The button catches up at the
  // next tick.
  Analyzer().enabled = false;
  Tick();
  EXPECT_EQ(GetPixels(Get("Graph/Analyzer")).GetPixels(), off.GetPixels());
}

TEST_F(AnalyzerEditor, SettingsWindowChangesNothingByOpeningAndFollowsALoad) {
  // The script is queued and runs when the click on the settings button opens the window, so it
  // must be handed over before that click.
  InModal([&](ZControl& window) {
    TypeValue(Find(window, "Slope"), "-2");
    Click(Find(window, "SuperResolution"));
    Click(Find(window, "okbutton"));
  });
  Click(Get("Graph/Settings"));
  EXPECT_EQ(Analyzer().slope, -2);
  EXPECT_TRUE(Analyzer().superResolution);

  Analyzer().slope = 50;  // as a state may hold it
  Analyzer().superResolution = false;
  // A control may limit a value such as 50 to its own range. If opening the window wrote that
  // back, the saved settings would differ from this text.
  const ZString before = SaveSettings();
  InModal([&](ZControl& window) {
    EXPECT_EQ(SaveSettings(), before);
    EXPECT_FALSE(Find(window, "Maximum/ShowPeaks").IsEnabled());
    // Changes the settings under the open window, as a load would. 2 to the power of 14 is the
    // 16384 that must appear.
    Analyzer().blockSizePower = 14;
    Analyzer().processors[2].enabled = true;
    Tick();
    EXPECT_EQ(TextOf(Find(window, "FFTSize")), "16384");
    EXPECT_TRUE(Find(window, "Maximum/ShowPeaks").IsEnabled());
    Click(Find(window, "okbutton"));
  });
  Click(Get("Graph/Settings"));
}

TEST_F(AnalyzerEditor, PresetOfTheSettingsLeavesTheSmoothnessToItsKnob) {
  const ZString path = CombinePaths(Editor().GetModule().GetMakerDataPath(), "ZSpectralAnalyzerpresets.xml");
  // Written before the window opens. The preset holds a slope and a smoothness, and just the slope
  // may reach the analyzer.
  std::ofstream(path.ToUTF8()) << R"(<presets><preset name="a" Slope="-2" Smoothness="0.2"/></presets>)";
  const double smoothness = Analyzer().smoothness;
  InModal([&](ZControl& window) {
    for (const auto& button : window.CaptionButtons)
      if (button->Name == "presetnext") Click(*button->Button);
    EXPECT_EQ(TextOf(Find(window, "Slope")), "-2.00 dB");
    EXPECT_EQ(Analyzer().smoothness, smoothness);
    Click(Find(window, "okbutton"));
  });
  Click(Get("Graph/Settings"));
}

TEST_F(AnalyzerEditor, SettingsWindowThatIsTooHighForTheScreenScrolls) {
  SetScale(2);
  InModal([&](ZControl& window) {
    EXPECT_LE(window.Size.y, window.GetWorkArea().Height());
    const ZControl &lowest = Find(window, "Sonogram/Opacity"), &ok = Find(window, "okbutton");
    EXPECT_GT(lowest.AbsPos.y, ok.AbsPos.y);
    // The wheel moves the settings but not the OK button, so the lowest setting passes from below
    // the button to above it.
    Wheel(Find(window, "SlopeLabel"), -20);
    EXPECT_LT(lowest.AbsPos.y, ok.AbsPos.y);
    Click(Find(window, "okbutton"));
  });
  Click(Get("Graph/Settings"));
}

TEST_F(AnalyzerEditor, CopiedCurveIsPastedAsTheComparison) {
  // Text that is no spectrum must be ignored by the first paste and must not switch the comparison
  // on.
  ZClipboard::SetText("no spectrum");
  Click(Get("Graph/Analyzer"));
  MeasureGain(1000);
  Analyzer().Process();
  InModal([&](ZControl& window) {
    Click(Find(window, "comparepaste"));
    EXPECT_FALSE(Analyzer().comparisonEnabled) << "there is nothing to paste";
    Click(Find(window, "Average/comparecopy"));
    Click(Find(window, "comparepaste"));
    EXPECT_TRUE(Find(window, "Comparison/ShowPeaks").IsEnabled());
    Click(Find(window, "okbutton"));
  });
  Click(Get("Graph/Settings"));
  const Spectrum& pasted = Analyzer().comparison;
  EXPECT_NEAR(std::ranges::max_element(pasted) - pasted.begin(), PositionOf(1000) * SpectrumBins, 2);
}

TEST_F(AnalyzerEditor, HeaderButtonsChoosePauseAndResetWhatIsAnalysed) {
  Click(Get("Graph/Analyzer"));
  // The gain makes the output differ from the input, so that the level tells which of the two is
  // analysed.
  Automate("Equalizer band 4 - Gain 4", "12");
  Play(632, 3000);
  const ZGraphPoint output = CopyPeak();
  EXPECT_TRUE(Analyzer().comparisonEnabled);
  EXPECT_NEAR(output.x, PositionOf(632), 0.004);

  // Ahead of the equalizer the tone lacks its 12 dB. The second click, after the measurement,
  // returns to the output.
  Click(Get("Graph/Pre"));
  Play(632, 3000);
  EXPECT_NEAR(CopyPeak().y, output.y - 12, 0.2);
  Click(Get("Graph/Pre"));

  Click(Get("Graph/Side-chain"));
  Play(632, 3000);
  EXPECT_NEAR(CopyPeak().x, PositionOf(3000), 0.004);

  // The side-chain now plays 200 Hz, but the paused analysis must still show 3000 Hz. Reset
  // empties it even during the pause.
  Click(Get("Graph/Pause"));
  Play(632, 200);
  EXPECT_NEAR(CopyPeak().x, PositionOf(3000), 0.004);
  Click(Get("Graph/Reset"));
  EXPECT_LT(CopyPeak().y, -120);
  Click(Get("Graph/Pause"));
  Play(632, 200);
  EXPECT_NEAR(CopyPeak().x, PositionOf(200), 0.005);
}

TEST_F(AnalyzerEditor, DraggedPrefilterWeightsTheDisplay) {
  Click(Get("Graph/Analyzer"));
  InModal([&](ZControl& window) {
    auto& tabs = Find<ZTabSet>(window, "Header");
    tabs.SetFocus();
    window.TopLevel.SetWorksByKeyboard(true);
    Key(ZKeyCode::Right);
    auto& graph = Find<ZGraphEditor>(window, "PrefilteringPage/Prefiltering");
    // The vertical axis runs from -90 to 20 dB, so 0 dB lies at 90 / 110 = 0.82 and -30 dB at
    // 0.55.
    const auto at = [&](double decibels) { return graph.GetViewMapping().ToNearestPixel({0, (decibels + 90) / 110}); };
    Drag({graph, at(0)}, at(-30) - at(0));
    Click(Find(window, "okbutton"));
  });
  Click(Get("Graph/Settings"));
  Spectrum spectrum;
  spectrum.fill(1);
  Analyzer().ApplyPrefilterWeights(spectrum);
  // The weights undo the drawn curve: its low end at -30 dB raises the spectrum there by 30 dB.
  // The high end was not dragged and stays at 0.
  EXPECT_NEAR(20 * std::log10(spectrum.front()), 30, 0.5);
  EXPECT_NEAR(20 * std::log10(spectrum.back()), 0, 0.5);
}

TEST_F(AnalyzerEditor, PaintingHoldsNoLockThatSoundOrAnalysisNeed) {
  struct Probe : ZGraph {
    std::function<void()> onPaint;
    void Paint(ZGraphEditor&, ZDrawer&) override { onPaint(); }
  } probe;
  for (const char* button : {"Graph/Analyzer", "Graph/Sonogram"}) Click(Get(button));
  // The future of std::async waits for its task when destroyed. Kept out here, a blocked attempt
  // does not hang the paint, which can end and give back its locks.
  std::vector<std::future<void>> attempts;
  probe.onPaint = [&] {
    // The locks are requested from another thread, because a lock that the painting thread can
    // enter twice would hide the conflict. If painting held one of them, the wait below would time
    // out.
    attempts.push_back(std::async(std::launch::async, [&] {
      const ZSynchronizerGuard sound(Effect().GetLock()), analysis(Analyzer().GetLock());
    }));
    EXPECT_EQ(attempts.back().wait_for(std::chrono::seconds(10)), std::future_status::ready);
  };
  Get<ZGraphEditor>("Graph").InsertGraph(5, probe);
  MeasureGain(1000);
  // Had nothing been painted, the checks inside the probe would not have run.
  EXPECT_FALSE(attempts.empty());
}

TEST_F(AnalyzerEditor, PanelOffersWhatCanBeDoneInEachState) {
  OpenPanel();
  ZControl &panel = Get("AutoEqualizer"), &source = *panel.Children[0], &target = *panel.Children[1];
  const auto clickSource = [&] { Click({source, {8, 8}}); };
  EXPECT_EQ(ListEnabled(), "source Load File Draw target ");
  clickSource();
  // The first click started an analysis and the next one ends it without sound in between, which
  // brings up this box.
  InModal([&](ZControl& box) {
    EXPECT_TRUE(TextOf(Find(box, "Info")).starts_with("No sound was heard.")) << "an older analysis would pass for new";
    Click(Find(box, "okbutton"));
  });
  clickSource();
  EXPECT_EQ(ListEnabled(), "source Load File Draw target ");
  // While an analysis runs, its own button is the one that stays enabled. Sound before the next
  // click makes it succeed, and Save is offered from then on.
  clickSource();
  EXPECT_EQ(ListEnabled(), "source ");
  MeasureGain(1000);
  clickSource();
  EXPECT_EQ(ListEnabled(), "source Load Save File Draw target ");
  Click(target);
  EXPECT_EQ(ListEnabled(), "target ");
  MeasureGain(1000);
  Click(target);
  // Equalize and Separate need a source and a target, so they appear now that both exist.
  EXPECT_EQ(ListEnabled(), "source Load Save File Draw target Equalize Separate ");
  Click(Get("DrawSourceAnalysis"));
  EXPECT_EQ(ListEnabled(), "source Draw ");
}

// There they would select and delete all tracks.
TEST_F(AnalyzerEditor, KeysThatDeletePointsOfTheDrawnSourceNeverReachTheHost) {
  OpenPanel();
  Click(Get("DrawSourceAnalysis"));
  Click(Get("Graph"));
  // Forgets the keys and clicks of the preparation, so the list covers the three strokes below.
  GetDisplay().unusedKeys.clear();
  Key(ZKeyCode::Delete);
  Key('A', ZKeys::Ctrl);
  Key(ZKeyCode::Delete);
  EXPECT_EQ(GetDisplay().unusedKeys, std::vector<uint32_t>());
}

TEST_F(AnalyzerEditor, DrawnSourceIsSavedAndLoaded) {
  OpenPanel();
  auto& graph = Get<ZGraphEditor>("Graph");
  Click(Get("DrawSourceAnalysis"));
  const ZPoint point = graph.GetViewMapping().ToNearestPixel({PositionOf(1000), 1});
  Drag({graph, point}, {0, graph.GetGraphArea().Height() / 2});
  Click(Get("DrawSourceAnalysis"));
  const Spectrum drawn = Core().GetAnalysis(FelquistCore::Analysis::Source).value();
  // The graph is tilted by 3 dB per octave from 20 Hz, which is 16.9 dB at 1000 Hz. Half the
  // height of 60 dB is -30 dB on the screen, so the stored level is about -46.9 dB, and adding the
  // tilt gives -30 again.
  const double slope = 3 * std::log2(1000 / 20.0);
  EXPECT_NEAR(20 * std::log10(drawn[int(PositionOf(1000) * SpectrumBins)]) + slope, -30, 1.5);

  InModal([&](ZControl& dialog) {
    Click(Find(dialog, "filename"));
    Type("mine");
    Click(Find(dialog, "ok"));
  });
  Click(Get("SaveSourceAnalysis"));
  // Replaces the drawn source with a measured one, so that loading has something to bring back.
  Core().ToggleAnalysis(FelquistCore::Analysis::Source);
  MeasureGain(100);
  Core().ToggleAnalysis(FelquistCore::Analysis::Source);
  Settle();
  ASSERT_NE(Core().GetAnalysis(FelquistCore::Analysis::Source), drawn);
  InModal([&](ZControl& dialog) { Click(Find(dialog, "ok")); });  // the dialog remembers the file
  Click(Get("LoadSourceAnalysis"));
  EXPECT_EQ(Core().GetAnalysis(FelquistCore::Analysis::Source), drawn);
}

TEST_F(AnalyzerEditor, LongFileAnalysisShowsProgressAndCanBeCancelled) {
  OpenPanel();
  // As long as this thread holds the lock, the worker is stuck in the update and the file waits
  // behind it. The progress window therefore stays up however short the file is.
  const ZSynchronizerGuard stall(Analyzer().GetLock());
  Core().RequestUpdate();  // needs the lock, and goes first
  DropFiles({*Get("AutoEqualizer").Children[1], {8, 8}}, {GetHome().Write("long.wav", "")});
  InModal([&](ZControl& progress) {
    EXPECT_EQ(TextOf(Find(progress, "info")), "Loading the file...");
    // Queued before the click on cancel, because that click opens the question.
    InModal([&](ZControl& question) { Click(Find(question, "yesbutton")); });
    Click(Find(progress, "cancel"));
    InModal([&](ZControl& box) {
      EXPECT_EQ(TextOf(Find(box, "Info")), "Processing has been cancelled.");
      Click(Find(box, "closebutton"));
    });
    Tick();
  });
  Advance(300);
  // A negative progress means that no job is left. The lock is still held here, so the cancelled
  // job did not have to wait for it.
  EXPECT_LT(Core().GetProgress(), 0);
}

TEST_F(AnalyzerEditor, ClosingTheEditorEndsTheProgressWindowAndTheJob) {
  OpenPanel();
  const ZSynchronizerGuard stall(Analyzer().GetLock());
  Core().RequestUpdate();
  DropFiles({*Get("AutoEqualizer").Children[0], {8, 8}}, {GetHome().Write("long.wav", "")});
  // The editor closes from inside its own modal window, which must go with it.
  InModal([&](ZControl&) { CloseEditor(); });
  Advance(300);
  EXPECT_LT(Core().GetProgress(), 0);
  EXPECT_EQ(FindWindow("Wait please..."), nullptr);
}

TEST_F(AnalyzerEditor, HelpTextsAreValidMarkup) {
  const std::function<void(ZControl&)> parse = [&](ZControl& control) {
    // Markup that cannot be parsed makes the constructor throw.
    EXPECT_NO_THROW(ZSTML{control.Help}) << control.Name.ToUTF8();
    for (ZControl* child : control.Children) parse(*child);
  };
  for (const char* path : {"Graph", "AutoEqualizer"}) parse(Get(path));
  for (const char* button : {"Graph/Settings", "AutoEqualizer/settings"}) {
    InModal([&](ZControl& window) {
      parse(window);
      Click(Find(window, "okbutton"));
    });
    Click(Get(button));
  }
}

TEST_F(AnalyzerEditor, AutoEqSettingsStayAfterCancel) {
  InModal([&](ZControl& window) {
    TypeValue(Find(window, "maxbands"), "7");
    Click(Find(window, "neveramplify"));
    // Cancel closes this window but does not take back what was entered.
    Click(Find(window, "cancelbutton"));
  });
  Click(Get("AutoEqualizer/settings"));
  EXPECT_EQ(Core().maximumBands, 7);
  EXPECT_TRUE(Core().neverAmplify);
}

TEST_F(AnalyzerEditor, PassNotchChoiceIsShownAndStoredOnlyWhereAProductOffersIt) {
  FelquistCore offering(Effect().GetEqualizer(), false);
  for (FelquistCore* core : {&Core(), &offering}) {
    const bool offered = core == &offering;
    // The core that offers the choice starts with false, and the click on the box makes it true.
    // The other starts with true, to show that its value is not saved.
    core->disablePassNotch = !offered;
    InModal([&](ZControl& window) {
      ZControl* const box = window.FindControl("disablepassnotch");
      EXPECT_EQ(box != nullptr, offered);
      if (box) Click(*box);
      Click(Find(window, "okbutton"));
    });
    ShowAutoEqSettingsWindow(Editor(), *core, ZValueControlKind::Knob);
    Settle();

    ZXMLItem state;
    core->Serialize({true, state});
    EXPECT_EQ(state.GetAttribute("DisablePassNotch"), offered ? "1" : "");
    state.SetAttribute("DisablePassNotch", false);
    core->Serialize({false, state});
    // The loaded false reaches the core that offers the choice. The other ignores the attribute
    // and keeps its true.
    EXPECT_EQ(core->disablePassNotch, !offered);
  }
}

TEST_F(AnalyzerEditor, AverageLengthParameterSlowsTheDisplay) {
  Click(Get("Graph/Analyzer"));
  const auto levelAfterTheTone = [&] {
    Play(1000);
    Play(0);
    return CopyPeak().y;
  };
  // With the short average the tone has largely faded after 0.4 s of silence. With the longer one,
  // at least 20 dB more of it must remain.
  const double quick = levelAfterTheTone();
  Core().SetAverageLength(MakeAverageLengthParameter().Get());
  EXPECT_GT(levelAfterTheTone(), quick + 20);
}

}  // namespace
