/*
 * Checks how 256 harmonic magnitudes come about, from seeded draws shaped by settings or from a
 * recorded sound. SynthesizeHarmonics writes Magnitudes and Phases into the settings it is given
 * and returns a message; AnalyzeSamplePitch works on Harmonics.Sample, which has to be set before.
 * The same seed gives the same draws, and the tests rely on it: they rebuild the draws themselves,
 * or change one setting and compare with the plain result.
 */
#include "dsp/generator/harmonics_synthesis.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

namespace {

using Harmonics = ZSignalGeneratorSettings::HarmonicsSettings;
using Sound = ZSignalGeneratorSettings::Sound;

// A saw of `period` samples, rising from -0.5 to 0.5.
std::shared_ptr<const Sound> Saw(int length, int period, double sampleRate) {
  // The half step centres the saw: with a period of 100 it runs from -0.495 to 0.495 and has a
  // mean of 0.
  auto sound = std::make_shared<Sound>(Sound{std::vector<float>(length), sampleRate});
  for (int i = 0; i < length; i++) sound->samples[i] = static_cast<float>((i % period + 0.5) / period - 0.5);
  return sound;
}

TEST(HarmonicsSynthesis, DrawsFromItsSeed) {
  Harmonics harmonics;
  harmonics.Harmonicity = harmonics.Slope = harmonics.FundamentalMinimum = 0;
  harmonics.Fullness = 1;
  harmonics.Seed = 5;
  const ZHarmonicsSynthesis result = SynthesizeHarmonics(harmonics);
  EXPECT_EQ(result.message, "Sample not loaded or too short.");

  // Nothing is weighted: the draws themselves, with a phase before each but the first.
  uint64_t state = 6 * (5 * uint64_t{2882400018});
  // A linear congruential step that wraps modulo 2^64, divided by 2^64 to lie between 0 and 1.
  // Each call moves state on, so the order of the draws is part of what is checked.
  const auto draw = [&] { return (state = state * 214013 + 2531011) / 18446744073709551616.0; };
  std::vector<double> magnitudes = {draw()}, phases = {0};
  for (int k = 1; k < 256; k++) {
    phases.push_back(draw());
    magnitudes.push_back(draw());
  }
  const double largest = *std::max_element(magnitudes.begin(), magnitudes.end());
  for (int k = 0; k < 256; k++) {
    ASSERT_NEAR(harmonics.Phases[k], phases[k], 1e-6) << k;
    ASSERT_NEAR(harmonics.Magnitudes[k], magnitudes[k] / largest, 1e-6) << k;
  }
}

TEST(HarmonicsSynthesis, FollowsItsSettings) {
  const auto synthesize = [](auto set) {
    Harmonics harmonics;
    harmonics.Slope = harmonics.Harmonicity = 0;
    harmonics.Fullness = 1;
    harmonics.Seed = 99;
    set(harmonics);
    SynthesizeHarmonics(harmonics);
    return harmonics.Magnitudes;
  };
  const auto sum = [](const auto& values, int from, int to) {
    return std::accumulate(values.begin() + from, values.begin() + to, 0.0);
  };
  const auto plain = synthesize([](auto&) {});

  const auto falling = synthesize([](auto& h) { h.Slope = -1; });
  EXPECT_GT(sum(falling, 1, 20), 100 * sum(falling, 128, 256));
  const auto rising = synthesize([](auto& h) { h.Slope = 1; });
  EXPECT_GT(sum(rising, 200, 256), 100 * sum(rising, 1, 128));

  // An octave sounds well, the seventh harmonic lies between the tones.
  const auto consonant = synthesize([](auto& h) { h.Harmonicity = 1; });
  // Index k is harmonic k + 1: 1 is the octave, 6 the seventh harmonic.
  EXPECT_GT(consonant[1], 0);
  EXPECT_LT(consonant[6], 0.01);
  const auto dissonant = synthesize([](auto& h) { h.Harmonicity = -1; });
  EXPECT_EQ(dissonant[1], 0);
  EXPECT_GT(dissonant[6], 0);

  const auto sparse = synthesize([](auto& h) { h.Fullness = 0; });
  // The fundamental is left out; of the other 255 harmonics, 179 to 242 must be silent.
  const auto silent = std::count(sparse.begin() + 1, sparse.end(), 0.0f);
  EXPECT_GT(silent, 255 * 0.7);
  EXPECT_LT(silent, 255 * 0.95);

  const auto sharpened = synthesize([](auto& h) { h.PostProcess.Sharpen = 0.5; });
  const auto noisy = synthesize([](auto& h) { h.PostProcess.Noise = 0.5; });
  const auto clean = synthesize([](auto& h) { h.PostProcess.Clean = 0.5; });
  const auto compressed = synthesize([](auto& h) { h.PostProcess.Compress = 1; });
  const auto harmonized = synthesize([](auto& h) { h.PostProcess.Harmonize = 0.5; });
  EXPECT_EQ(noisy[0], plain[0]);
  EXPECT_NE(noisy[1], plain[1]);
  for (int k = 0; k < 256; k++) {
    const double x = plain[k];
    ASSERT_NEAR(sharpened[k], x * x, 1e-5) << k;
    // A ramp joins the cut to the unchanged part: 0.47 becomes 0.02 * 10 = 0.2, and at 0.5 the
    // ramp meets x.
    ASSERT_NEAR(clean[k], x < 0.45 ? 0 : x < 0.5 ? (x - 0.45) * 10 : x, 1e-5) << k;
    // Two straight pieces that meet at (0.001, 0.999): 0.0005 becomes 0.4995, and 1 stays 1.
    ASSERT_NEAR(compressed[k], x < 0.001 ? x * 999 : (x - 0.001) * 0.001 / 0.999 + 0.999, 1e-4) << k;
  }
  EXPECT_EQ(harmonized[2], plain[2]);
  // A harmonic takes from those whole octaves below it, halved per octave: the sixth from the
  // third, the fourth from the second and the first. The third has none below and stays as it was.
  EXPECT_NEAR(harmonized[5], std::min(plain[5] + 0.5 * plain[2], 1.0), 1e-5);
  EXPECT_NEAR(harmonized[3], std::min(plain[3] + 0.5 * plain[1] + 0.25 * plain[0], 1.0), 1e-5);
}

TEST(HarmonicsSynthesis, TakesOverTheHarmonicsOfASound) {
  ZSignalGenerator generator;
  // 44100 / 100 is 441 Hz; the message is compared only up to the digits 44.
  generator.Harmonics.Sample = Saw(44100, 100, 44100);
  generator.AnalyzeSamplePitch();
  EXPECT_EQ(generator.Mode, ZSignalGeneratorMode::Harmonics);
  const std::string message = generator.GetMessage().ToUTF8();
  EXPECT_NE(message.find("Detected pitch 44"), std::string::npos) << message;
  EXPECT_NE(message.find("length of a period 101 samples"), std::string::npos) << message;
  ASSERT_TRUE(generator.GetSamplePeriod());
  EXPECT_NEAR((*generator.GetSamplePeriod())[2048], 0.25, 0.02);
  // The amplitudes of a saw are 1, 1/2, 1/3 and so on; a magnitude is the root.
  for (int k : {0, 1, 2, 8}) EXPECT_NEAR(generator.Harmonics.Magnitudes[k], 1 / std::sqrt(k + 1), 0.07) << k;

  Harmonics synthetic = generator.Harmonics, alone = generator.Harmonics;
  // A SampleRatio of 0 has to shut the sound out entirely, so that its presence makes no
  // difference.
  synthetic.SampleRatio = alone.SampleRatio = 0;
  alone.Sample = nullptr;
  SynthesizeHarmonics(synthetic);
  SynthesizeHarmonics(alone);
  for (int k = 0; k < 256; k++) ASSERT_NEAR(synthetic.Magnitudes[k], alone.Magnitudes[k], 1e-6);
}

// The lengths lie around 8192 and up to beyond its double, the rates include 0 and NAN, and a
// period of 20000 leaves shorter sounds without one full tooth.
TEST(HarmonicsSynthesis, StaysInsideTheSound) {
  for (int length : {0, 1, 8191, 8192, 8193, 12000, 16384, 20000})
    for (double rate : {0.0, 1.0, 199.0, 400.0, 8000.0, 44100.0, 1e12, double(NAN)})
      for (int period : {2, 3, 90, 20000}) {
        for (double position : {0.0, 0.7, 1.0}) {
          ZSignalGenerator generator;
          generator.Harmonics.Sample = Saw(length, period, rate);
          generator.Harmonics.SamplePosition = position;
          generator.AnalyzeSamplePitch();
          // Written so that NAN fails too, as both comparisons are false for it.
          for (const float magnitude : generator.Harmonics.Magnitudes) ASSERT_TRUE(magnitude >= 0 && magnitude <= 1);
        }
      }
}

}  // namespace
