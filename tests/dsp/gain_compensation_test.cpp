#include "dsp/levels/gain_compensation.h"

#include <gtest/gtest.h>

#include "dsp/filters/biquad_design.h"
#include "dsp/math/vector_ops.h"
#include "tests/dsp/signals.h"

namespace {

TEST(MovingAverage, IsTheMeanOfTheNewestValues) {
  const std::vector<float> noise = Noise(5000);
  ZMovingAverage average;
  average.SetLength(100.9);
  int done = 0;
  for (const int n : {1, 50, 60, 99, 100, 101, 1000}) {
    average.Add(noise.data() + done, n);
    done += n;
    double sum = 0;
    for (int i = std::max(done - 100, 0); i < done; ++i) sum += noise[i];
    EXPECT_NEAR(average.Mean(), std::max(sum / 100, 0.0), 1e-12) << n;
  }
}

TEST(MovingAverage, ForgetsLoudAndBrokenValues) {
  ZMovingAverage average;
  average.SetLength(1000);
  std::vector<float> values = Noise(1500);
  for (float& x : values) x = x * x * 1e20f;
  values[700] = NAN;
  values[800] = INFINITY;
  average.Add(values.data(), 900);
  EXPECT_GT(average.Mean(), 1e19);
  EXPECT_LT(average.Mean(), 1e20);
  const std::vector<float> silence(300);
  for (int i = 0; i < 8; ++i) average.Add(silence.data(), 300);
  EXPECT_EQ(average.Mean(), 0);
}

TEST(LoudnessWeighting, MatchesTheKWeightingCurve) {
  for (const double rate : {44100.0, 48000.0, 192000.0}) {
    const auto sections = ZAudioFilters::DesignLoudnessWeighting(rate);
    EXPECT_NEAR(ZAudioFilters::ResponseInDecibels(sections, 38.05, rate), -6, 0.1);
    EXPECT_NEAR(ZAudioFilters::ResponseInDecibels(sections, 1000, rate), 0.7, 0.2);
    EXPECT_NEAR(ZAudioFilters::ResponseInDecibels(sections, 10000, rate), 4, 0.1);
  }
}

/// Seconds of noise in stereo through the compensation; `effect` stands for what lies between.
template <class Effect>
double FinalGain(ZAutomaticGainCompensation& compensation, double seconds, const Effect& effect, float level = 0.1f) {
  const int frames = 480;
  double gain = 0;
  for (int block = 0; block < seconds * 100; ++block) {
    std::vector<float> left = Noise(frames, block + 1);
    vec::scale(left.data(), level, frames);
    std::vector<float> right = left;
    float* channels[] = {left.data(), right.data()};
    compensation.MeasureInput(channels, frames, 2);
    for (float* channel : channels)
      for (int i = 0; i < frames; ++i) channel[i] = effect(channel[i]);
    const float before = left[frames - 1];
    compensation.ProcessOutput(channels, frames, 2);
    gain = left[frames - 1] / before;
    for (const float x : left) EXPECT_TRUE(std::isfinite(x));
  }
  return gain;
}

TEST(GainCompensation, MakesTheOutputAsLoudAsTheInput) {
  ZAutomaticGainCompensation compensation;
  compensation.Setup(48000, 2, 0);
  const auto times = [](float factor) { return [factor](float x) { return x * factor; }; };
  EXPECT_NEAR(FinalGain(compensation, 0.01, times(1)), 1, 1e-3);      // a sound begins at once
  EXPECT_NEAR(FinalGain(compensation, 0.38, times(0.25f)), 1, 1e-3);  // what little is known does not make it louder
  EXPECT_NEAR(FinalGain(compensation, 1, times(2)), 0.5, 1e-3);
  EXPECT_NEAR(FinalGain(compensation, 1, times(0.25f)), 4, 1e-2);
  EXPECT_NEAR(FinalGain(compensation, 1, times(1000)), 0.01, 1e-4);
  // Broken and silent signals leave no trace.
  int count = 0;
  FinalGain(compensation, 0.1, [&](float x) { return ++count == 100 ? 1e25f : x; });
  EXPECT_NEAR(FinalGain(compensation, 1, times(2)), 0.5, 1e-3);
  FinalGain(compensation, 1, times(0), 0);
  EXPECT_NEAR(FinalGain(compensation, 1, times(2)), 0.5, 1e-3);
}

// What is suddenly far louder than the window knows, such as a sound that a filter has taken away, must not overshoot.
// But what the weighting hardly hears may stay as loud as the effect makes it.
TEST(GainCompensation, HoldsDownWhatBecomesLoudAtOnce) {
  const struct {
    float before, after;
    double hertz, held, kept;  // the loudest while it becomes loud, and half a second later
  } cases[] = {{0.01f, 1, 100, 8, 1.2}, {1, 100, 100, 8, 1.2}, {1, 30, 5, 100, 64}};
  for (const auto& c : cases) {
    ZAutomaticGainCompensation compensation;
    compensation.Setup(48000, 1, 0);
    std::vector<float> sound(96000);
    for (int at = 0; at < 96000; at += 480) {
      float* channel = &sound[at];
      const auto play = [&](double hertz, double gain) {
        for (int i = 0; i < 480; i++) channel[i] = float(gain * std::sin(2 * M_PI * hertz * (at + i) / 48000));
      };
      play(1000, 1);
      compensation.MeasureInput(&channel, 480, 1);
      play(c.hertz, at < 48000 ? c.before : c.after);
      compensation.ProcessOutput(&channel, 480, 1);
    }
    EXPECT_LT(vec::maxAbs(&sound[48000], 24000), c.held) << c.hertz << " Hz, " << c.after;
    EXPECT_NEAR(vec::maxAbs(&sound[72000], 24000), c.kept, 0.05 * c.kept) << c.hertz << " Hz, " << c.after;
  }
}

// A loud effect is found out as soon in long blocks as in short ones.
TEST(GainCompensation, BlocksOfAnyLengthSoundTheSame) {
  const auto play = [](const std::vector<int>& blocks) {
    ZAutomaticGainCompensation compensation;
    compensation.Setup(48000, 1, 0);
    std::vector<float> sound = Noise(48000);
    for (int at = 0, turn = 0, end = int(sound.size()); at < end; turn++) {
      const int frames = std::min(blocks[turn % blocks.size()], end - at);
      float* channel = &sound[at];
      compensation.MeasureInput(&channel, frames, 1);
      for (int i = at; i < at + frames; i++) sound[i] *= i < 24000 ? 8 : 0.5f;
      compensation.ProcessOutput(&channel, frames, 1);
      at += frames;
    }
    return sound;
  };
  const std::vector<float> expected = play({32});
  EXPECT_LT(vec::maxAbs(&expected[64], 20000), 1.5);
  for (const std::vector<int>& blocks : {std::vector{8192}, {480}, {1, 47, 432}})
    EXPECT_LT(LargestDifference(play(blocks), expected), 1e-5) << blocks[0];
}

TEST(GainCompensation, CompensatesForLatency) {
  // The output comes half a second later than the input. It plays when the compensation is switched on, and still does
  // when the input has become silent.
  const int delay = 24000;
  ZAutomaticGainCompensation compensation;
  compensation.Setup(48000, 1, delay);
  ZAudioFilters::Delay effect;
  effect.SetLength(delay);
  double lowest = 1;
  for (int block = 0; block < 350; ++block) {
    std::vector<float> x = block < 250 ? Noise(480, block + 1) : std::vector<float>(480);
    float* channel = x.data();
    if (block >= 50) compensation.MeasureInput(&channel, 480, 1);
    effect.Process(x.data(), x.data(), 480);
    if (block < 50) continue;
    const float before = x[479];
    compensation.ProcessOutput(&channel, 480, 1);
    if (before != 0) lowest = std::min<double>(lowest, x[479] / before);
  }
  EXPECT_NEAR(lowest, 1, 1e-3);
}

TEST(GainCompensation, MeasuresPlainPowerOverAChosenWindow) {
  // The weighting would take all of a constant signal away.
  ZAutomaticGainCompensation compensation;
  compensation.weightingOn = false;
  compensation.windowLength = 0.01;
  compensation.Setup(48000, 1, 0);
  for (const float level : {0.1f, 0.25f}) {
    std::vector<float> in(480, level), out(480, 0.5f);
    float *input = in.data(), *output = out.data();
    compensation.MeasureInput(&input, 480, 1);
    compensation.ProcessOutput(&output, 480, 1);
    EXPECT_NEAR(compensation.Gain(), level / 0.5, 1e-6);
  }
}

}  // namespace
