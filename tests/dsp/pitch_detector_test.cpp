/*
 * Plays synthetic tones into the pitch detector and reads the pitch it shows at the end, where 0
 * means none. Detect writes in small pieces and does not reset anything, so a second call on the
 * same detector continues the sound; the tests of holding and gliding depend on this. Settings may
 * change between two calls.
 */
#include "dsp/analysis/pitch_detector.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

constexpr double Rate = 44100;

// A tone of harmonics with the given amplitudes.
std::vector<float> Tone(double hertz, std::vector<double> amplitudes, double seconds = 0.5) {
  std::vector<float> samples(static_cast<size_t>(seconds * Rate));
  for (size_t i = 0; i < samples.size(); i++) {
    double sum = 0;
    // The first amplitude belongs to the fundamental, the second to twice its frequency, and so
    // on.
    for (size_t h = 0; h < amplitudes.size(); h++)
      sum += amplitudes[h] * std::sin(2 * M_PI * hertz * (h + 1) * i / Rate);
    samples[i] = static_cast<float>(sum);
  }
  return samples;
}

double Detect(ZPitchDetectorFFT& detector, const std::vector<float>& samples) {
  for (size_t done = 0; done < samples.size(); done += 300)
    detector.Write(samples.data() + done, static_cast<int>(std::min<size_t>(300, samples.size() - done)));
  return detector.GetPitch();
}

TEST(PitchDetector, FindsTheFundamental) {
  struct {
    const char* what;
    double hertz;
    std::vector<double> amplitudes;
    double pitch;
  } cases[] = {
      {"sine", 440, {0.5}, 440},
      {"low voice", 82.4, {0.3, 0.2, 0.1, 0.05}, 82.4},
      {"louder second harmonic", 220, {0.1, 0.5, 0.2, 0.1}, 220},
      {"loudest third harmonic", 150, {0.2, 0.1, 0.5, 0.2}, 150},
      {"silence", 440, {0}, 0},
      {"barely a sound", 440, {0.0001}, 0},
      {"quiet below its harmonics", 1500, {0.0005, 0.01}, 1500},
      {"above the range", 3000, {0.5}, 0},
  };
  for (double overlap : {0.5, 0.9})
    for (auto& c : cases) {
      ZPitchDetectorFFT detector;
      detector.SetSampleRate(Rate);
      detector.SetOverlap(overlap);
      // The tolerance is a share of the pitch, 0.88 Hz at 440. Where no pitch is expected it is 0,
      // so the answer must be exactly 0.
      EXPECT_NEAR(Detect(detector, Tone(c.hertz, c.amplitudes)), c.pitch, c.pitch * 0.002) << c.what << " " << overlap;
    }
}

// Where they begin and end, they leak into all bins.
TEST(PitchDetector, NotesAboveTheRangeHaveNoPitchWhereTheyBeginAndEnd) {
  constexpr int Start = 10000, End = 25000, Ramp = 441;
  for (double hertz = 2050; hertz < 3000; hertz += 50) {
    std::vector<float> note = Tone(hertz, {0.5}, 0.8);
    // Silent up to sample 10000, full from 10441 to 24559, and silent again from 25000, with ramps
    // of 10 ms between.
    for (int i = 0; i < std::ssize(note); i++)
      note[i] *= std::clamp(std::min(i - Start, End - i) / float(Ramp), 0.0f, 1.0f);
    ZPitchDetectorFFT detector;
    detector.SetSampleRate(Rate);
    // A new block after every fiftieth of its length, so that many of them lie across the ramps.
    detector.SetOverlap(0.98);
    EXPECT_EQ(Detect(detector, note), 0) << hertz;
  }
}

TEST(PitchDetector, HoldsAndGlides) {
  ZPitchDetectorFFT detector;
  detector.SetSampleRate(Rate);
  detector.SetHoldTime(0.2);
  EXPECT_EQ(Detect(detector, Tone(300, {0.5}, 0.2)), 0) << "too short to count";
  // The detector still holds the state of the short tone, and this longer one outlasts the hold
  // time.
  EXPECT_NEAR(Detect(detector, Tone(300, {0.5})), 300, 1);

  detector.SetHoldTime(0);
  detector.SetSmoothing(0.5);
  // 1.26 decades a second: two blocks of 46 ms with the new tone get no further than a factor of 1.31.
  double pitch = Detect(detector, Tone(900, {0.5}, 0.14));
  EXPECT_GT(pitch, 310);
  // 1.26 decades a second for 0.14 s are a factor of 1.5, so the glide cannot be past 450 Hz yet.
  // The whole way to 900 Hz is 0.477 decades or 0.38 s, which the next half second covers.
  EXPECT_LT(pitch, 300 * std::pow(10, 1.26 * 0.14));
  EXPECT_NEAR(Detect(detector, Tone(900, {0.5})), 900, 2);
}

TEST(PitchDetector, RecoversFromNaNInput) {
  ZPitchDetectorFFT detector;
  detector.SetSampleRate(Rate);
  std::vector<float> bad = Tone(440, {0.5});
  // Both bad samples lie in the first half of the tone, so later blocks are free of them. The
  // pitch is right at the end if nothing of them stays in the detector's memory.
  bad[9000] = std::numeric_limits<float>::quiet_NaN();
  bad[100] = std::numeric_limits<float>::infinity();
  EXPECT_NEAR(Detect(detector, bad), 440, 1);
}

TEST(PitchDetector, ThresholdAndRange) {
  ZPitchDetectorFFT detector;
  detector.SetSampleRate(Rate);
  // The amplitude of 0.9 reaches 0.45, which is below this threshold and above the 0.4 that
  // follows.
  detector.LevelThreshold = 0.6;  // a sine of amplitude a reaches a / 2
  EXPECT_EQ(Detect(detector, Tone(440, {0.9})), 0);
  detector.LevelThreshold = 0.4;
  detector.LowestPitch = 500;
  EXPECT_EQ(Detect(detector, Tone(440, {0.9})), 0);
  detector.LowestPitch = 50;
  EXPECT_NEAR(Detect(detector, Tone(440, {0.9})), 440, 1);

  // Rates at which none of the searched frequencies exists.
  detector.LevelThreshold = 0;
  // At 99 Hz, half the rate is 49.5 Hz, already below the lowest pitch of 50. With the threshold
  // at 0, the level cannot be the reason for finding nothing.
  for (double rate : {99.0, 50.0, 0.0, std::nan("")}) {
    detector.SetSampleRate(rate);
    EXPECT_EQ(Detect(detector, Tone(440, {0.9})), 0) << rate;
  }
}

}  // namespace
