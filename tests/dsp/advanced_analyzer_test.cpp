/*
 * Drives ZSpectralAnalyzerAdvanced with constant signals, noise and silence, and reads back
 * spectra, settings and calls to a display. Settings are fields that Update applies. The Feed
 * methods and AddSilenceToAll hand over sound that Process analyses later, while AnalyzeChannels
 * and AddSamples need no Process before GetSpectrum. Results gather in a BlockProcessorSet: the
 * analyzer has its own for the display, and a capture brings one that AddConsumer must register
 * first.
 */
#include "dsp/analysis/advanced_analyzer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <thread>

#include "core/xml/xml_item.h"
#include "tests/dsp/signals.h"
#include "tests/support/process_use.h"

namespace {

using ChannelMode = ZSpectralAnalyzerChannelMode;

double Decibels(double magnitude) {
  return 20 * std::log10(magnitude);
}

/// A steady signal of one level has a constant part that tells which channels went into it: the lowest bins show it.
float LevelOf(ZSpectralAnalyzerAdvanced& analyzer, BlockProcessorSet& set) {
  Spectrum spectrum;
  analyzer.GetSpectrum(set, spectrum, BlockProcessorKind::Average);
  return spectrum[0];
}

}  // namespace

TEST(AdvancedAnalyzer, KeepsNoMemoryWhileItIsOff) {
  ZSpectralAnalyzerAdvanced analyzer;
  // Update is what allocates or frees the buffers, so the heap is counted after it.
  const auto countBytes = [&](bool on) {
    analyzer.enabled = on;
    analyzer.Update();
    return CountHeapBytes();
  };
  // Chosen before the first count, so that the off and on measurements differ in nothing but the
  // enabled flag.
  analyzer.superResolution = true;
  analyzer.channelMode = ChannelMode::LeftAndRight;
  const size_t off = countBytes(false);
  EXPECT_GT(countBytes(true), off + 100'000);
  // Switching off must give the memory back; the 10,000 bytes allow for small leftovers.
  EXPECT_LT(countBytes(false), off + 10'000);
}

TEST(AdvancedAnalyzer, FeedsTheChannelsOfItsMode) {
  constexpr int frames = 8192;
  const std::vector<float> one(frames, 1), two(frames, 2), six(frames, 6);
  // The null fourth channel counts as silence but still as a channel: Mix of 4 gives (1 + 2 + 6 +
  // 0) / 4 = 2.25.
  const float* const channels[] = {one.data(), two.data(), six.data(), nullptr};
  // The levels that arrive in the displayed signal, in the right one, and in the capture.
  const struct {
    // Right falls back to the first channel when there is just one. LeftAndRight keeps the two
    // apart for the display, but a capture gets their mean, (1 + 2) / 2 = 1.5.
    ChannelMode mode;
    int count;
    float display, right, capture;
  } cases[] = {
      {ChannelMode::Left, 2, 1, 0, 1},         {ChannelMode::Right, 2, 2, 0, 2},
      {ChannelMode::Right, 1, 1, 0, 1},        {ChannelMode::Mix, 1, 1, 0, 1},
      {ChannelMode::Mix, 2, 1.5, 0, 1.5},      {ChannelMode::Mix, 3, 3, 0, 3},
      {ChannelMode::Mix, 4, 2.25, 0, 2.25},    {ChannelMode::LeftAndRight, 2, 1, 2, 1.5},
      {ChannelMode::LeftAndRight, 1, 1, 0, 1},
  };
  for (const auto& c : cases) {
    ZSpectralAnalyzerAdvanced analyzer;
    BlockProcessorSet capture;
    analyzer.AddConsumer(capture, BlockProcessorKind::Average);
    analyzer.displayAttached = true;
    analyzer.channelMode = c.mode;
    analyzer.Update();
    // Two channels come first in each case, so that a count of 1, 3 or 4 is a change in the middle
    // of playing, and buffers made for two channels have to adapt.
    analyzer.FeedAnalyzerInput(channels, frames, 2);  // the sound before; the channels may change while it plays
    analyzer.Process();
    EXPECT_TRUE(analyzer.FeedAnalyzerInput(channels, frames, c.count));
    EXPECT_TRUE(analyzer.FeedAnalysisInput(channels, frames, c.count, capture));
    analyzer.Process();
    // What a signal of level 1 would read, if the display received the level in the table. The
    // other two sets are measured against it.
    const float unit = LevelOf(analyzer, analyzer.GetDisplaySet()) / c.display;
    EXPECT_GT(unit, 1e-5);
    const testing::Message where = testing::Message() << int(c.mode) << " of " << c.count;
    EXPECT_NEAR(LevelOf(analyzer, capture) / unit, c.capture, 1e-4) << where;
    EXPECT_NEAR(LevelOf(analyzer, analyzer.GetRightDisplaySet()) / unit, c.right, 1e-4) << where;

    // The unit is derived from the expected value, so a wrong display level would merely shift it.
    // This second analyzer gets the plain level 1 and gives an independent unit to compare with.
    ZSpectralAnalyzerAdvanced left;
    left.displayAttached = true;
    left.channelMode = ChannelMode::Left;
    left.Update();
    left.FeedAnalyzerInput(channels, frames, 1);
    left.Process();
    EXPECT_NEAR(LevelOf(left, left.GetDisplaySet()), unit, 1e-4 * unit) << where;
  }
}

TEST(AdvancedAnalyzer, FreezesOnlyItsDisplayAndListensOnlyWhileItIsShown) {
  const std::vector<float> noise = Noise(8192);
  const float* const channels[] = {noise.data()};
  const struct {
    // The display takes sound when it is attached, not frozen, and either the spectrum or the
    // sonogram is on. A capture needs only the attached display: freezing or switching off the
    // spectrum doesn't stop it.
    bool attached, frozen, enabled, sonogram;
    bool display, capture;
  } cases[] = {
      {true, false, true, false, true, true},   {true, false, false, true, true, true},
      {true, false, false, false, false, true}, {true, true, true, true, false, true},
      {false, false, true, true, false, false},
  };
  for (const auto& c : cases) {
    ZSpectralAnalyzerAdvanced analyzer;
    BlockProcessorSet capture;
    analyzer.AddConsumer(capture, BlockProcessorKind::AverageInfinite);
    analyzer.displayAttached = c.attached;
    analyzer.freeze = c.frozen;
    analyzer.enabled = c.enabled;
    analyzer.sonogramEnabled = c.sonogram;
    analyzer.Update();
    // The return value tells whether the sound was wanted, which is what the table's last two
    // columns list.
    EXPECT_EQ(analyzer.FeedAnalyzerInput(channels, 8192, 1), c.display);
    EXPECT_EQ(analyzer.FeedAnalysisInput(channels, 8192, 1, capture), c.capture);
    // Sound files don't ask.
    analyzer.Process();
    analyzer.Reset();
    // AnalyzeChannels works whatever the flags say. In the last case both feeds were refused, so
    // the level found below can only have come from this call.
    analyzer.AnalyzeChannels(channels, 8192, 1, capture);
    Spectrum spectrum;
    analyzer.GetSpectrum(capture, spectrum, BlockProcessorKind::AverageInfinite);
    EXPECT_GT(spectrum[500], 1e-4);
  }
}

TEST(AdvancedAnalyzer, MayGoOnWhenItsEditorIsClosed) {
  const std::vector<float> noise = Noise(8192);
  const float* const channels[] = {noise.data(), noise.data()};
  ZSpectralAnalyzerAdvanced analyzer;
  BlockProcessorSet capture;
  analyzer.AddConsumer(capture, BlockProcessorKind::AverageInfinite);
  // Called once only: the flags changed further down must be noticed by the next feed without
  // another Update.
  analyzer.Update();
  const auto feed = [&] {
    const bool isDisplayed = analyzer.FeedAnalyzerInput(channels, 8192, 2);
    const bool isCaptured = analyzer.FeedAnalysisInput(channels, 8192, 2, capture);
    analyzer.Process();
    return std::pair(isDisplayed, isCaptured);
  };
  EXPECT_EQ(feed(), std::pair(false, false)) << "never shown";
  analyzer.displayAttached = true;
  EXPECT_EQ(feed(), std::pair(true, true));
  analyzer.displayAttached = false;
  // Closing the editor ends the capture at once, while the display's analysis goes on because
  // enableWhenHidden is on by default.
  EXPECT_EQ(feed(), std::pair(true, false));
  analyzer.enableWhenHidden = false;
  EXPECT_EQ(feed(), std::pair(false, false));
}

TEST(AdvancedAnalyzer, CaptureLosesNothing) {
  // Twenty times what fits between two threads; the worker comes late, or never.
  constexpr int frames = 512, blocks = 2560;
  const std::vector<float> noise = Noise(frames * blocks);
  Spectrum expected;
  // Form 0 analyses directly and gives the reference, so it has to run first. Form 1 feeds without
  // a worker, and form 2 has a worker that pauses between its rounds.
  for (int form = 0; form < 3; form++) {
    ZSpectralAnalyzerAdvanced analyzer;
    BlockProcessorSet capture;
    // The infinite average takes in the whole sound, so a lost block anywhere would change the
    // result.
    analyzer.AddConsumer(capture, BlockProcessorKind::AverageInfinite);
    analyzer.displayAttached = true;
    analyzer.Update();
    std::atomic<bool> done = false;
    std::thread worker([&] {
      // In form 1 this loop ends at once, so the feeding thread alone has to deal with a full
      // queue.
      while (form == 2 && !done) {
        analyzer.Process();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      }
    });
    for (int i = 0; i < blocks; i++) {
      const float* const channels[] = {noise.data() + i * frames};
      if (form == 0)
        analyzer.AnalyzeChannels(channels, frames, 1, capture);
      else
        analyzer.FeedAnalysisInput(channels, frames, 1, capture);
    }
    done = true;
    // The worker must be finished before Process is called here, so that two threads don't run it
    // together. This last call analyses what is still waiting.
    worker.join();
    analyzer.Process();
    Spectrum spectrum;
    analyzer.GetSpectrum(capture, spectrum, BlockProcessorKind::AverageInfinite);
    if (form == 0)
      expected = spectrum;
    else
      EXPECT_EQ(spectrum, expected) << form;
  }
}

TEST(AdvancedAnalyzer, TellsItsDisplay) {
  struct Display final : AnalyzerDisplay {
    int spectra = 0, changes = 0;
    void OnSpectrum(BlockProcessorSet&) override { spectra++; }
    void OnSettingsChanged() override { changes++; }
  } display;
  ZSpectralAnalyzerAdvanced analyzer;
  analyzer.SetDisplay(&display);
  analyzer.displayAttached = true;
  analyzer.RequestUpdate();
  // RequestUpdate only leaves a note; the display hears of the change from the next Process.
  EXPECT_EQ(display.changes, 0);
  analyzer.Process();
  EXPECT_EQ(display.changes, 1);
  // The first block needs 4096 samples and each further 1024 complete another one, so this makes 1
  // + 3 = 4 spectra.
  EXPECT_TRUE(analyzer.AddSilenceToAll(4096 + 3 * 1024));
  analyzer.Process();
  EXPECT_EQ(display.spectra, 4);
  EXPECT_FALSE(analyzer.AddSilenceToAll(-1));
  // After this the analyzer must not call the old display, so the count stays at 4 although
  // another full block is processed.
  analyzer.SetDisplay(nullptr);
  analyzer.AddSilenceToAll(4096);
  analyzer.Process();
  EXPECT_EQ(display.spectra, 4);
}

TEST(AdvancedAnalyzer, OverlapsLessWhenLate) {
  struct Display final : AnalyzerDisplay {
    int spectra = 0;
    void OnSpectrum(BlockProcessorSet&) override { spectra++; }
    void OnSettingsChanged() override {}
  } display;
  // Declared after the display and therefore destroyed before it, as the analyzer keeps a pointer
  // to it.
  ZSpectralAnalyzerAdvanced analyzer;
  analyzer.SetDisplay(&display);
  analyzer.displayAttached = true;
  analyzer.blockSizePower = 10;
  analyzer.overlapPower = 12;  // a block every 4 samples
  analyzer.Update();
  analyzer.AddSilenceToAll(16384);
  analyzer.Process();
  // Blocks of 1024 samples begin at 0, 4, 8 and so on up to 15360, which makes 3841.
  EXPECT_EQ(display.spectra, (16384 - 1024) / 4 + 1);
  display.spectra = 0;
  analyzer.AddSilenceToAll(65536);
  analyzer.Process();
  // While more than 16384 samples wait, blocks start every 16 samples instead of every 4; the last
  // 16384 get the full overlap again. That is 3072 + 4096 = 7168 spectra, and the tolerance covers
  // the moment of switching.
  EXPECT_NEAR(display.spectra, 49152 / 16 + 16384 / 4, 100);
}

TEST(AdvancedAnalyzer, ShowsSpectraAsSet) {
  ZSpectralAnalyzerAdvanced analyzer;
  // Sends a flat spectrum with one peak of 100 at bin 500 through both steps. Update comes first
  // in each call, so the settings changed in between take effect.
  const auto show = [&] {
    analyzer.Update();
    Spectrum spectrum;
    spectrum.fill(1);
    spectrum[500] = 100;
    analyzer.ApplyPrefilterWeights(spectrum);
    analyzer.PostProcess(spectrum);
    return spectrum;
  };
  analyzer.slope = 0;
  analyzer.smoothness = 0;
  EXPECT_NEAR(show()[500], 100, 1e-3);

  analyzer.slope = 3;
  Spectrum spectrum = show();
  // At 3 dB per octave, 29.87 dB means 9.96 octaves between the first and the last bin, a
  // frequency ratio of nearly 1000.
  EXPECT_NEAR(Decibels(spectrum[1023] / spectrum[0]), 29.87, 0.01);
  analyzer.slope = 0;

  analyzer.gain = -6;
  EXPECT_NEAR(Decibels(show()[0]), -6, 1e-3);
  analyzer.gain = 0;

  // There are 30 bands over 1024 bins. Band 14 covers bins 477 to 511 and takes the value of its
  // loudest bin, not the mean.
  analyzer.viewType = ZSpectralAnalyzerAdvanced::ViewType::ThirdOctaves;
  spectrum = show();
  EXPECT_NEAR(spectrum[476], 1, 1e-5);
  EXPECT_NEAR(spectrum[477], 100, 1e-3);  // 1024 * 14 / 30
  EXPECT_NEAR(spectrum[511], 100, 1e-3);
  EXPECT_NEAR(spectrum[512], 1, 1e-5);
  analyzer.viewType = ZSpectralAnalyzerAdvanced::ViewType::Normal;

  analyzer.smoothness = 0.02;
  // Smoothing spreads the narrow peak over its neighbours; the maximized kind keeps its full
  // height.
  EXPECT_LT(show()[500], 20);
  analyzer.maximizedSmoothing = true;
  EXPECT_NEAR(show()[500], 100, 1e-3);
  analyzer.smoothness = 0;

  // The curve is an attenuation: a height of 10 lowers the level by 10 dB, and a depth of 0.5
  // halves that to 5 dB.
  ResetCurveToLine(analyzer.prefilter, 10, 10);
  EXPECT_NEAR(Decibels(show()[0]), -10, 1e-3);
  analyzer.prefilterDepth = 0.5;
  EXPECT_NEAR(Decibels(show()[1023]), -5, 1e-3);

  spectrum.fill(0.25f);
  analyzer.Normalize(spectrum, 0.5f);
  EXPECT_EQ(spectrum[0], 0.5f);
  // So small a level must leave the spectrum as it is.
  analyzer.Normalize(spectrum, 1e-7f);
  EXPECT_EQ(spectrum[0], 0.5f);
}

TEST(AdvancedAnalyzer, SettingsRoundTripThroughXML) {
  ZSpectralAnalyzerAdvanced analyzer;
  analyzer.freeze = true;  // is not saved
  ZXMLItem fresh("Analyzer");
  analyzer.SerializeSettings({true, fresh});
  std::string names;
  for (const auto& attribute : fresh.GetAttributes()) names += attribute.name.ToUTF8() + " ";
  // The exact list shows that many settings are left out while they have their defaults,
  // FFTSizePow among them.
  EXPECT_EQ(names, "AnalyzerChannelMode Enabled EnableWhenHidden Pre UseSideChain WindowType ");
  EXPECT_EQ(fresh.FindSubItem("Comparison"), nullptr);
  EXPECT_EQ(fresh.FindSubItem("Sonogram")->GetAttribute("Alpha"), "1");
  EXPECT_EQ(fresh.FindSubItem("Processor0")->GetAttribute("Color"), "0000ACFF");

  analyzer.blockSizePower = 15;
  analyzer.slope = 4.5;
  analyzer.smoothness = 0.5;
  analyzer.channelMode = ChannelMode::LeftAndRight;
  analyzer.processors[2].enabled = true;
  analyzer.comparisonEnabled = true;
  // Values such as 1/3 have no short exact form, so the stored text must keep the full precision
  // for the comparison below to be equal.
  for (int i = 0; i < SpectrumBins; i++) analyzer.comparison[i] = 1 / float(i + 3);
  analyzer.prefilter.Points[1].Y = -12;
  ZXMLItem saved("Analyzer"), again("Analyzer");
  analyzer.SerializeSettings({true, saved});
  ZSpectralAnalyzerAdvanced loaded;
  loaded.SerializeSettings({false, saved});
  EXPECT_EQ(loaded.blockSizePower, 15);
  EXPECT_EQ(loaded.smoothness, 0.5);
  EXPECT_EQ(loaded.channelMode, ChannelMode::LeftAndRight);
  EXPECT_EQ(loaded.comparison, analyzer.comparison);
  EXPECT_EQ(loaded.prefilter.Points[1].Y, -12);
  loaded.SerializeSettings({true, again});
  // Saving the loaded settings again also covers what isn't checked by name above, such as the
  // slope and the third processor.
  EXPECT_EQ(again.ToHexText(false), saved.ToHexText(false));
}

TEST(AdvancedAnalyzer, SettingsFromOutsideStayInRange) {
  const struct {
    const char *key, *text;
    // The getter that returns the value in use, after clamping. FFTSize and Overlap hold plain
    // numbers that become powers of two: 8192 gives 13, and an Overlap of 7 is rounded down to 4,
    // which gives 2.
    int (ZSpectralAnalyzerAdvanced::*inUse)() const;
    int expected;
  } cases[] = {
      {"FFTSizePow", "12", &ZSpectralAnalyzerAdvanced::GetBlockSizePower, 12},
      {"FFTSizePow", "0", &ZSpectralAnalyzerAdvanced::GetBlockSizePower, 10},
      {"FFTSizePow", "99", &ZSpectralAnalyzerAdvanced::GetBlockSizePower, 18},
      {"FFTSize", "8192", &ZSpectralAnalyzerAdvanced::GetBlockSizePower, 13},
      {"FFTSize", "-1", &ZSpectralAnalyzerAdvanced::GetBlockSizePower, 10},
      {"OverlapPow", "54", &ZSpectralAnalyzerAdvanced::GetOverlapPower, 12},
      {"Overlap", "4", &ZSpectralAnalyzerAdvanced::GetOverlapPower, 2},
      {"Overlap", "7", &ZSpectralAnalyzerAdvanced::GetOverlapPower, 2},
      {"ResolutiondB", "0", &ZSpectralAnalyzerAdvanced::GetResolution, -30},
  };
  for (const auto& c : cases) {
    ZSpectralAnalyzerAdvanced analyzer;
    ZXMLItem item("Analyzer");
    item.SetAttribute(c.key, c.text);
    item.SetAttribute("Slope", "nan");
    item.SetAttribute("AverageLength", "1e9");
    item.SetAttribute("ComparisonEnable", "1");
    item.SetAttribute("Freeze", "1");
    // Filled so that loading has to clear it: comparison is switched on in the item, but no curve
    // comes with it.
    analyzer.comparison.fill(1);
    analyzer.SerializeSettings({false, item});
    EXPECT_EQ((analyzer.*c.inUse)(), c.expected) << c.key << " " << c.text;
    // The text "nan" must not get through; the slope keeps its default.
    EXPECT_EQ(analyzer.slope, 3);
    EXPECT_EQ(analyzer.GetAverageLength(), 1);
    EXPECT_EQ(analyzer.comparison, Spectrum());  // there was none in the item
    EXPECT_FALSE(analyzer.freeze) << "songs that were saved during a pause open running";
  }
}

TEST(AdvancedAnalyzer, KeepsStoredNumbersAndClampsThemInUse) {
  // Loads the given numbers, analyses noise with them and saves the settings into the last
  // argument. Noise must return the same samples on each call for two spectra to be equal.
  const auto analyse = [](int power, double slope, int overlap, ZXMLItem& saved) {
    ZXMLItem stored;
    stored.SetAttribute("FFTSizePow", power);
    stored.SetAttribute("OverlapPow", overlap);
    stored.SetAttribute("Slope", slope);
    stored.SetAttribute("AverageLength", 2);
    ZSpectralAnalyzerAdvanced analyzer;
    analyzer.SerializeSettings({false, stored});
    analyzer.Update();
    const std::vector<float> noise = Noise(8192);
    analyzer.AddSamples(analyzer.GetDisplaySet(), noise.data(), 8192);
    Spectrum spectrum;
    analyzer.GetSpectrum(analyzer.GetDisplaySet(), spectrum, BlockProcessorKind::Average);
    analyzer.PostProcess(spectrum);
    analyzer.SerializeSettings({true, saved});
    return spectrum;
  };
  ZXMLItem saved, other;
  // Power -9 works like 10, slope 12 like 9 and overlap -70 like 0, yet the item saved afterwards
  // still holds the numbers as they were loaded.
  EXPECT_EQ(analyse(-9, 12, -70, saved), analyse(10, 9, 0, other));
  EXPECT_EQ(saved.GetAttribute("FFTSizePow"), "-9");
  EXPECT_EQ(saved.GetAttribute("Slope"), "12");
  EXPECT_EQ(saved.GetAttribute("AverageLength"), "2");
}

TEST(AdvancedAnalyzer, ServesAConsumerOfAllKindsAndAnyBandCount) {
  ZSpectralAnalyzerAdvanced analyzer;
  BlockProcessorSet set;
  // No kind given means that the set serves them all, which the loop below relies on.
  analyzer.AddConsumer(set, std::nullopt);
  analyzer.Update();
  const std::vector<float> noise = Noise(8192);
  analyzer.AddSamples(set, noise.data(), 8192);
  Spectrum spectrum;
  for (int kind = 0; kind < BlockProcessorKinds; kind++) {
    analyzer.GetSpectrum(set, spectrum, BlockProcessorKind(kind));
    EXPECT_GT(spectrum[500], 1e-4) << kind;
  }
  analyzer.viewType = ZSpectralAnalyzerAdvanced::ViewType::Octaves;
  analyzer.bandCount = 4;
  analyzer.PostProcess(spectrum);
  // std::unique joins equal neighbours, so what remains is one value per band. It overwrites the
  // spectrum, which isn't needed afterwards.
  EXPECT_EQ(std::unique(spectrum.begin(), spectrum.end()) - spectrum.begin(), 4);
}
