// The analyzer's picture, read from the screen.

#include <numbers>

#include "tests/built/built_plugin.h"
#include "tests/support/audio_thread_guard.h"
#include "tests/support/driver/editor_driver.h"

namespace {

constexpr int FFTSize = 4096, BlockSize = 512;

bool IsCurve(ZColor c) {
  return c.green > c.red + 30 && c.green > c.blue + 20 && c.red < 130;
}

bool IsPassLine(ZColor c) {
  return c.red > c.green + 45 && c.red > c.blue + 45 && c.green < 130;
}

/// Loops without a seam.
ZSound MakeSine(double rate, int fftBin, float amplitude) {
  std::vector<float> samples(4 * FFTSize);
  for (size_t i = 0; i < samples.size(); i++)
    samples[i] = amplitude * float(std::sin(2 * std::numbers::pi * fftBin * double(i) / FFTSize));
  return {rate, {samples, samples}};
}

struct Analyzer : BuiltEditorTest {
  /// Two pixel columns whose frequencies are known, and the rows of the graph area.
  struct Ruler {
    double lowColumn, highColumn, lowHertz, highHertz;
    int top, bottom;

    double PixelsPerDecade() const { return (highColumn - lowColumn) / std::log10(highHertz / lowHertz); }
    double ColumnOf(double hertz) const { return lowColumn + PixelsPerDecade() * std::log10(hertz / lowHertz); }
  };

  /// An opaque curve of the input, without normalizing, slope, smoothing, labels and strip.
  void ShowPlainCurve() {
    for (const char* button : {"Graph/Analyzer", "Graph/Pre", "Graph/Normalize", "Graph/Settings"})
      editor.Click(button);
    editor.TypeValue("AnalyzerSettings/Slope", "0");
    editor.TypeValue("AnalyzerSettings/Opacity", "100");
    for (const char* control : {"Average/ShowPeaks", "Average/ShowColorValues", "AnalyzerSettings/okbutton"})
      editor.Click(control);
    ASSERT_TRUE(editor.IsGone("AnalyzerSettings"));
    editor.Automate("Smoothness", "0%");
  }

  void Play(ZSound sound) {
    editor.session->player.reset();
    editor.plugin->Prepare(sound.sampleRate, BlockSize);
    editor.session->player = std::make_unique<ZLoopPlayer>(*editor.plugin, std::move(sound), BlockSize);
    // Longer than an FFT block and the average.
    ASSERT_TRUE(editor.WaitUntil([&] { return editor.session->player->GetPlayedFrames() > 6 * FFTSize; }));
  }

  /// The pixels below the graph's buttons that fit, row by row. The levels at the right have the colour of the curve.
  std::vector<ZPoint> FindPixels(bool (*fits)(ZColor)) {
    constexpr int LevelWidth = 78;
    const NativeBox graph = editor.Find("Graph").box, button = editor.Find("Graph/Analyzer").box;
    const ZBitmap screen = editor.Screenshot();
    std::vector<ZPoint> found;
    for (int y = button.y + button.height; y < graph.y + graph.height; y++)
      for (int column = graph.x; column < graph.x + graph.width - LevelWidth; column++)
        if (fits(screen.GetRow(y)[column])) found.push_back({column, y});
    return found;
  }

  /// Measures the graph by the lines of the pass filters, which the equalizer draws.
  Ruler Measure(int lowHertz, int highHertz) {
    editor.Automate("High-pass", std::to_string(lowHertz) + " Hz");
    editor.Automate("Low-pass", std::to_string(highHertz) + " Hz");
    const int64_t shown = editor.session->player->GetPlayedFrames() + 4 * FFTSize;  // after some ticks
    EXPECT_TRUE(editor.WaitUntil([&] { return editor.session->player->GetPlayedFrames() > shown; }));
    const std::vector<ZPoint> pixels = FindPixels(IsPassLine);
    if (pixels.empty()) throw std::runtime_error("The lines of the pass filters are not shown");
    const auto [left, right] = std::ranges::minmax(pixels, {}, &ZPoint::x);
    double sums[2] = {}, counts[2] = {};
    for (const ZPoint pixel : pixels) {
      const bool isHigh = 2 * pixel.x > left.x + right.x;
      sums[isHigh] += pixel.x;
      counts[isHigh]++;
    }
    return {sums[0] / counts[0], sums[1] / counts[1], double(lowHertz),
            double(highHertz),   pixels.front().y,    pixels.back().y};
  }

  /// The middle of the curve's topmost pixels.
  ZVector2DT<double> FindPeak() {
    std::vector<ZPoint> pixels = FindPixels(IsCurve);
    if (pixels.empty()) return {};
    std::erase_if(pixels, [top = pixels.front().y](ZPoint pixel) { return pixel.y > top; });
    return {(pixels.front().x + pixels.back().x) / 2.0, double(pixels.front().y)};
  }
};
BRENVIK_BOTH_FORMATS(Analyzer);

TEST_P(Analyzer, ToneStandsAtItsFrequencyAndLevel) {
  ShowPlainCurve();
  const struct {
    double rate;
    int fftBin;
    float amplitude;
  } cases[] = {{44100, 10, 1}, {44100, 465, 0.25f}, {96000, 5, 0.5f}, {96000, 427, 1}};
  for (const auto& c : cases) {
    const double hertz = c.fftBin * c.rate / FFTSize, decibels = 20 * std::log10(c.amplitude / 2);
    SCOPED_TRACE(testing::Message() << hertz << " Hz at " << c.rate);
    Play(MakeSine(c.rate, c.fftBin, c.amplitude));
    const Ruler whole = Measure(50, 15000);
    const double rowsPerDecibel = (whole.bottom - whole.top) / 60.0, row = whole.top - decibels * rowsPerDecibel;
    // A pixel, and what the spectrum itself leaves open: 1.5 of its 1024 bins, and 0.3 dB.
    const auto expectPeak = [&](const Ruler& ruler, double expectedRow, double zoom) {
      const ZVector2DT<double> peak = FindPeak();
      EXPECT_NEAR(peak.x, ruler.ColumnOf(hertz), 1 + 1.5 * 3 / 1024 * ruler.PixelsPerDecade());
      EXPECT_NEAR(peak.y, expectedRow, 1 + 0.3 * rowsPerDecibel * zoom);
    };
    expectPeak(whole, row, 1);

    const NativePoint pointer{int(whole.ColumnOf(hertz)), int(row)};  // stays in its place while zooming
    editor.Wheel(pointer, 6);
    const Ruler zoomed = Measure(int(hertz / 1.1), int(hertz * 1.1));
    const double zoom = zoomed.PixelsPerDecade() / whole.PixelsPerDecade();
    EXPECT_GT(zoom, 2);
    expectPeak(zoomed, pointer.y + (row - pointer.y) * zoom, zoom);
    editor.Wheel(pointer, -12);
  }
}

TEST_P(Analyzer, SilenceAndWildSamplesStayInsideTheGraph) {
  ShowPlainCurve();
  const ZSound silence = MakeSine(48000, 1, 0);
  Play(silence);
  const Ruler ruler = Measure(50, 15000);
  const auto getLeftPeak = [&] {  // left of the green band markers
    for (const ZPoint pixel : FindPixels(IsCurve))
      if (pixel.x < ruler.ColumnOf(200)) return pixel.y;
    return -1;
  };
  const auto isFlat = [&] { return getLeftPeak() >= ruler.bottom - 1; };
  EXPECT_TRUE(editor.WaitUntil(isFlat));

  for (const float value : {1.f, 3e38f, INFINITY, NAN}) {
    SCOPED_TRACE(value);
    ZSound square = silence;
    for (auto& channel : square.channels)
      for (size_t i = 0; i < channel.size(); i++) channel[i] = i & 256 ? value : -value;
    Play(square);
    if (value == 1) {
      EXPECT_TRUE(editor.WaitUntil([&] { return !isFlat(); }));
    }
    if (!std::isfinite(value)) {
      EXPECT_TRUE(editor.WaitUntil(isFlat));
    }
    const std::vector<ZPoint> pixels = FindPixels(IsCurve);
    ASSERT_FALSE(pixels.empty());
    EXPECT_GE(pixels.front().y, ruler.top);
    EXPECT_LE(pixels.back().y, ruler.bottom + 1);  // the curve hides the last row of the lines
    Play(silence);
    EXPECT_TRUE(editor.WaitUntil(isFlat)) << "nothing stays behind";
  }
}

TEST_P(Analyzer, AudioThreadDoesNoneOfTheDisplaysWork) {
  if (!AudioThreadGuard::IsAvailable() || GetParam() == PluginFormat::VST3) GTEST_SKIP();  // that host allocates
  for (const char* button : {"Graph/Analyzer", "Graph/Sonogram"}) editor.Click(button);
  editor.session->player.reset();
  vst2::Effect* const effect = dynamic_cast<ZLoadedVST2&>(*editor.plugin).effect;
  Channels in(4, BlockSize), out(2, BlockSize);
  for (int picture = 0; picture < 40; picture++) {
    in.FillWithNoise(picture);
    std::string forbidden;
    {
      AudioThreadGuard guard(forbidden, 2);  // the plug-in's own two locks, and not the analyzer's
      for (int i = 0; i < 8; i++) effect->replace(effect, in.pointers.data(), out.pointers.data(), BlockSize);
    }
    ASSERT_EQ(forbidden, "");
    editor.Inspect();
  }
}

}  // namespace
