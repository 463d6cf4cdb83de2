/*
 * Feeds blocks or single peaks into the meter and reads back its bar, its held mark, its maximum
 * and the text for it. Time passes with the number of samples added, so the tests move the clock
 * by adding silence. The bar and the mark are positions along the meter, while the maximum stays
 * in the units of the input.
 */
#include "dsp/levels/meter_levels.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

TEST(MeterLevels, FallsAndHolds) {
  MeterLevels levels;
  levels.SetSampleRate(48000);
  std::vector<float> tone(480, -0.5f), silence(480);
  levels.AddSamples(0, tone.data(), 480);
  EXPECT_NEAR(levels.GetBar(0).to, std::sqrt(0.5), 1e-6);
  EXPECT_NEAR(levels.GetBar(0).mark, std::sqrt(0.5), 1e-6);
  for (int i = 0; i < 30; i++) levels.AddSamples(0, silence.data(), 480);
  EXPECT_NEAR(levels.GetBar(0).to, std::sqrt(0.5 * std::exp(-0.5)), 1e-6) << "0.3 s: the power has fallen to 1/e";
  // Brings the silence to 199 blocks of 10 ms, or 1.99 s. One block more reaches two seconds, and
  // the mark drops to 0 at once instead of gliding.
  for (int i = 30; i < 199; i++) levels.AddSamples(0, silence.data(), 480);
  EXPECT_NEAR(levels.GetBar(0).mark, std::sqrt(0.5), 1e-6) << "held for two seconds";
  levels.AddSamples(0, silence.data(), 480);
  EXPECT_EQ(levels.GetBar(0).mark, 0);
  EXPECT_EQ(levels.GetMaximum(), 0.5);
}

TEST(MeterLevels, ScalesAndTexts) {
  using Scale = MeterLevels::Scale;
  struct {
    Scale scale;
    // Level and Reduction place a value at its root, so 0.25 sits at 0.5. ReductionInDecibels puts
    // -5 of -20 dB at 1 - 5 / 20 = 0.75. GainRange has 0 dB in the middle: -6 of -24 gives 0.5 - 6
    // / 48 = 0.375, and 99 stops at the end while its text does not.
    double minimum, value, from, to, mark;
    const char* text;
  } cases[] = {
      {Scale::Level, 0, 0, 0, 0, 0, "silence"},
      {Scale::Level, 0, 0.25, 0, 0.5, 0.5, "-12.0"},
      {Scale::Level, 0, 0.5, 0, std::sqrt(0.5), std::sqrt(0.5), "-6.02"},
      {Scale::Reduction, 0, 1, 1, 1, 1, "0.00"},
      {Scale::Reduction, 0, 0.25, 0.5, 1, 0.5, "-12.0"},
      {Scale::Reduction, 0, 0, 0, 1, 0, "silence"},
      {Scale::ReductionInDecibels, -20, std::pow(10, -0.25), 0.75, 1, 0.75, "-5.00"},
      {Scale::ReductionInDecibels, -20, 0.01, 0, 1, 0, "-40.0"},
      {Scale::GainRange, -24, -6, 0.375, 0.5, 0.375, "-6.00"},
      {Scale::GainRange, -24, 6, 0.5, 0.625, 0.625, "+6.00"},
      {Scale::GainRange, -24, 99, 0.5, 1, 1, "+99.00"},
  };
  for (auto& c : cases) {
    MeterLevels levels(c.scale, c.minimum);
    levels.SetSampleRate(48000);
    levels.AddPeak(7, c.value, 64);
    MeterLevels::Bar bar = levels.GetBar(7);
    // The floor against denormal numbers shows as a hair at the end of an empty bar.
    EXPECT_NEAR(bar.from, c.from, 3e-4) << c.value;
    EXPECT_NEAR(bar.to, c.to, 3e-4) << c.value;
    EXPECT_NEAR(bar.mark, c.mark, 1e-6) << c.value;
    EXPECT_EQ(levels.FormatValue(levels.GetMaximum(7)), c.text) << c.value;
  }
}

TEST(MeterLevels, ResetsShowAtOnceAndHoldForTheNextBlock) {
  MeterLevels levels;
  levels.AddPeak(0, 0.8, 1);
  levels.AddPeak(1, 0.6, 1);
  levels.ResetMaxima();
  EXPECT_EQ(levels.GetMaximum(), 0);
  EXPECT_GT(levels.GetBar(0).to, 0.8) << "the level itself stays";
  // Channel 0 gets no new block, so its old 0.8 must not return to the maximum.
  levels.AddPeak(1, 0.1, 1);
  EXPECT_EQ(levels.GetMaximum(), 0.1);
  levels.Reset();
  EXPECT_EQ(levels.GetBar(1).to, 0);
  // Neither a NaN nor a peak on channel 9 may reach the maximum.
  levels.AddPeak(1, NAN, 1);
  levels.AddPeak(9, 1, 1);
  EXPECT_EQ(levels.GetMaximum(), 0);
}

}  // namespace
