/*
 * Compares the level follower with a plain model, written out sample by sample in Step, and then
 * with known answers for detectors, release times, broken input and block maxima. Samples go in as
 * squares and are replaced by levels in place, while the state carries the level from block to
 * block. The settings are made first, then the state, then the blocks are run. Feed continues from
 * the state it is given, so calls in a row play one long sound.
 */
#include "dsp/levels/level_follower.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

using Follower = ZDynamicsProcessorFollower;
using Mode = ZAttackReleaseMode;

constexpr double Rate = 48000;

// One sample of each law as it is defined: y is the level, x the input, c what is left of the distance.
double Step(Mode mode, bool attack, double y, double x, double c) {
  // A weighted geometric mean: w = 0 stays at y, w = 1 lands on x. Both must be above 0, or the
  // logarithms are not finite.
  auto blend = [&](double w) { return std::exp(std::log(y) * (1 - w) + std::log(x) * w); };
  const double d = std::abs(x - y), speed = 1 - c;
  // The same step taken on different measures of the level. From 0 towards 1 with c = 0.5, plain
  // levels give 0.5, squares 0.707 and roots 0.25. The last one, even, goes faster the farther it
  // has to go, and its limit of 1 keeps it from passing the input.
  const double logarithmic = blend(speed), linear = (y - x) * c + x, power = std::sqrt((y * y - x * x) * c + x * x),
               root = std::pow((std::sqrt(y) - std::sqrt(x)) * c + std::sqrt(x), 2),
               even = blend(std::min((d + 0.9) * speed, 1.0));
  switch (mode) {
    case Mode::Slowest:
      return attack ? logarithmic : power;
    case Mode::Slow:
      return attack ? root : linear;
    case Mode::Medium:
      return attack ? even : root;
    case Mode::Fast:
      return attack ? linear : logarithmic;
    case Mode::Fastest:
      return attack ? power : even;
    case Mode::Extreme:
      // At a distance of 0.5 the speed is multiplied by 2.9 in the attack and by 1.75 squared,
      // about 3.06, in the release. The limit of 1 again stops the level at the input.
      return blend(std::min((attack ? d * 4 + 0.9 : std::pow(std::max(0.9, d * 2.1 + 0.7), 2)) * speed, 1.0));
    case Mode::Custom:
      return linear;
    case Mode::CustomLogarithmic:
      return logarithmic;
  }
  return 0;
}

// Bursts of a decaying tone, squared.
std::vector<float> Bursts(int count) {
  std::vector<float> samples(count);
  for (int i = 0; i < count; i++) {
    // Fades to 1/e in 700 samples and starts anew after 3000. Every second burst is five times
    // quieter, which makes it 25 times smaller in the squares.
    double sample = std::sin(i * 0.05) * std::exp(-(i % 3000) / 700.0) * (i % 6000 < 3000 ? 1 : 0.2);
    samples[i] = static_cast<float>(sample * sample);
  }
  return samples;
}

TEST(LevelFollower, FollowsEachLaw) {
  const std::vector<float> input = Bursts(20000);
  std::vector<std::pair<Mode, Mode>> pairs = {{Mode::Fast, Mode::Fast}};  // followed in stretches where they can be
  // Each of the eight modes serves once as attack and once as release, with a different mode on
  // the other side.
  for (int mode = 0; mode < 8; mode++) pairs.emplace_back(Mode(mode), Mode(7 - mode));
  for (const auto& [attackMode, releaseMode] : pairs) {
    Follower::Settings settings;
    settings.SampleRate = Rate;
    settings.Attack = 0.002;
    settings.Release = 0.03;
    settings.AttackMode = attackMode;
    settings.ReleaseMode = releaseMode;
    Follower follower;
    follower.Setup(settings);
    Follower::State state;
    follower.AttachStateToSettings(state);
    // The model below starts from the same level. It has to be above 0 because some laws take its
    // logarithm.
    state.Level = 0.1;

    std::vector<float> levels = input;
    // The blocks are 1, 4, 13, 40, 121, 364, 93 samples long and so on, so the state has to bridge
    // cuts at uneven places. The + 1 keeps a length from becoming 0, with which the loop would not
    // end.
    for (size_t done = 0, length = 1; done < levels.size(); done += length, length = length * 3 % 1000 + 1) {
      length = std::min(length, levels.size() - done);
      follower.Process(state, levels.data() + done, static_cast<int>(length));
    }
    // What one sample leaves of the distance: 0.002 s are 96 samples, and exp(-1 / 96) taken 96
    // times leaves 1/e.
    const double attack = std::exp(-1 / (0.002 * Rate)), release = std::exp(-1 / (0.03 * Rate));
    double level = 0.1;
    for (size_t i = 0; i < input.size(); i++) {
      // The root turns the square back into an amplitude; the tiny addition keeps the logarithms
      // finite where the input is 0.
      double x = std::sqrt(input[i]) + 1e-15;
      level = x > level ? Step(attackMode, true, level, x, attack) : Step(releaseMode, false, level, x, release);
      // The tolerance shrinks with the level, since a fixed one would let nearly anything pass
      // once a burst has faded.
      ASSERT_NEAR(levels[i], level, level * 1e-5)
          << "modes " << int(attackMode) << " " << int(releaseMode) << ", sample " << i;
    }
  }
}

// Runs the follower over a constant amplitude and answers the level.
double Feed(Follower& follower, Follower::State& state, double amplitude, double seconds) {
  // Adding 0.5 rounds to the nearest count, so that a duration of 1 / Rate gives one sample even
  // if the product falls just short of 1.
  std::vector<float> samples(static_cast<size_t>(seconds * Rate + 0.5), static_cast<float>(amplitude * amplitude));
  follower.Process(state, samples.data(), static_cast<int>(samples.size()));
  return state.Level;
}

TEST(LevelFollower, DetectorsMeasureWhatTheyAreNamedAfter) {
  std::vector<float> sine(48000);
  // A period of 48 samples puts both zeros and peaks right on samples, so the bare level touches 0
  // and 1. An RMS length of 0.01 s covers ten whole periods, whose mean square is 0.5 wherever
  // they begin.
  for (size_t i = 0; i < sine.size(); i++) sine[i] = static_cast<float>(std::pow(std::sin(i * 2 * M_PI / 48), 2));
  struct {
    double rms, hold;
    bool trueRMS;
    double lowest, highest;
  } cases[] = {
      {0, 0, true, 0, 1},               // follows every swing
      {0, 1, true, 0.999, 1},           // holds the peaks
      {0.01, 0, true, 0.7071, 0.7071},  // 1 / sqrt(2)
      {0.05, 0, false, 0.7071, 0.7071},
  };
  for (auto& c : cases) {
    Follower::Settings settings;
    settings.SampleRate = Rate;
    // Without attack and release times, what remains visible in the levels is the work of the
    // detector.
    settings.Attack = settings.Release = 0;
    settings.RMSLength = c.rms;
    settings.PeakHold = c.hold;
    settings.TrueRMS = c.trueRMS;
    Follower follower;
    follower.Setup(settings);
    Follower::State state;
    follower.AttachStateToSettings(state);
    std::vector<float> levels = sine;
    follower.Process(state, levels.data(), 48000);
    auto [lowest, highest] = std::minmax_element(levels.end() - 4800, levels.end());
    EXPECT_NEAR(*lowest, c.lowest, 2e-3) << c.rms << " " << c.hold;
    EXPECT_NEAR(*highest, c.highest, 2e-3) << c.rms << " " << c.hold;
    // The longest hold is 1 s, so after 20 s of zeros neither it nor the RMS window may still keep
    // the level up.
    EXPECT_LE(Feed(follower, state, 0, 20), 1e-4) << "silence comes back";
  }
}

TEST(LevelFollower, ReleaseAdaptsToTheLevel) {
  // Milliseconds until a level has fallen to 1/e, just after the input stopped.
  struct {
    ZReleaseTimeMode mode;
    // 50.5 ms is halfway between 1 ms and the release of 100 ms. Linear2 and Opto get there at
    // 0.65, midway from the threshold 0.3 to 1; Linear1 already at 0.475, a quarter of the way.
    double level, threshold, release, milliseconds;
  } cases[] = {
      {ZReleaseTimeMode::Manual, 0.9, 0.3, 0.1, 100},
      {ZReleaseTimeMode::Automatic, 0.9, 0.3, 0.1, 100},  // above the threshold it grows to the release
      {ZReleaseTimeMode::Automatic, 0.2, 0.3, 0.1, 1},    // below it shrinks to 1 ms
      {ZReleaseTimeMode::AutomaticFast, 0.9, 0.3, 0.1, 100},
      {ZReleaseTimeMode::AutomaticFast, 0.2, 0.3, 0.1, 1},
      {ZReleaseTimeMode::Linear1, 0.475, 0.3, 0.1, 50.5},
      {ZReleaseTimeMode::Linear2, 0.65, 0.3, 0.1, 50.5},
      {ZReleaseTimeMode::Linear2, 0.5, 0, 0.1, 50.5},
      {ZReleaseTimeMode::Opto, 0.65, 0.3, 0.1, 50.5},
      {ZReleaseTimeMode::Opto, 0.2, 0.3, 0.1, 100},
      {ZReleaseTimeMode::Opto, 1, 0, 0.1, 1},
  };
  for (auto& c : cases) {
    Follower::Settings settings;
    settings.SampleRate = Rate;
    settings.Release = c.release;
    settings.Threshold = c.threshold;
    settings.AutoReleaseSpeed = 1;
    settings.ReleaseTimeMode = c.mode;
    // This release is linear, so towards silence the level is multiplied by the same factor in
    // each sample, and one ratio is enough to tell the time.
    settings.ReleaseMode = Mode::Slow;
    Follower follower;
    follower.Setup(settings);
    Follower::State state;
    follower.AttachStateToSettings(state);
    // The sample behind shows the release that the full level has chosen.
    double before = Feed(follower, state, c.level, 16 * 4000 / Rate);
    double after = Feed(follower, state, 0, 1 / Rate);
    // Solves after / before = exp(-1 / (Rate * time)) for the time, in milliseconds. A release of
    // 100 ms, or 4800 samples, gives a ratio of about 0.99979.
    EXPECT_NEAR(-1000 / (Rate * std::log(after / before)), c.milliseconds, c.milliseconds * 0.02)
        << "type " << int(c.mode) << " at level " << c.level;
  }
}

TEST(LevelFollower, StaysFiniteForNaNAndInfiniteInput) {
  const float infinite = std::numeric_limits<float>::infinity();
  for (auto time :
       {ZReleaseTimeMode::Manual, ZReleaseTimeMode::Linear1, ZReleaseTimeMode::Linear2, ZReleaseTimeMode::Opto})
    for (double threshold : {0.0, 0.3, 1.0})
      for (double rms : {0.0, 0.001})
        for (int mode = 0; mode < 8; mode++) {
          Follower::Settings settings;
          settings.ReleaseTimeMode = time;
          settings.Threshold = threshold;
          settings.RMSLength = rms;
          settings.Release = 0;
          settings.AttackMode = settings.ReleaseMode = Mode(mode);
          Follower follower;
          follower.Setup(settings);
          Follower::State state;
          follower.AttachStateToSettings(state);
          // Infinite, undefined and negative squares stand between ordinary ones, so a bad value
          // meets a state that was good before as well as one already disturbed.
          float bad[] = {4, infinite, NAN, -infinite, -1, 4, 1e6f, 0};
          follower.Process(state, bad, 8);
          Feed(follower, state, 2, 0.1);
          // Comparisons with NaN are false, so these two expectations also fail if the level is no
          // longer a number. They ask for a fall to 1.5 and then to silence, which a level stuck
          // high would not manage.
          EXPECT_LE(Feed(follower, state, 1.5, 1), 1.51) << "type " << int(time) << " " << threshold << " " << mode;
          EXPECT_LT(Feed(follower, state, 0, 1), 0.01) << "type " << int(time) << " " << threshold << " " << mode;
        }
}

TEST(LevelFollower, DrawnShapesScaleTheSpeed) {
  Follower::CustomShapes shapes;
  ResetCurveToLine(shapes.Attack, 2, 2);  // four times as fast
  Follower::Settings settings;
  settings.SampleRate = Rate;
  settings.Attack = 0.1;
  settings.AttackMode = Mode::Custom;
  Follower follower;
  follower.Setup(settings, &shapes);
  Follower::State state;
  // A fourth of 0.1 s is 0.025 s, so after that time the level has covered 1 - 1/e of the way from
  // 0 to 1, about 0.632.
  EXPECT_NEAR(Feed(follower, state, 1, 0.025), 1 - std::exp(-1), 1e-3);
}

// The same tone reads the same, whether its zero crossings fall on samples or between them.
TEST(LevelFollower, ZeroCrossingsOnSamplesAreNotSilence) {
  const auto read = [](Mode release, int period, double phase, double attackSeconds) {
    std::vector<float> samples(48000);
    for (int i = 0; i < std::ssize(samples); i++) {
      // Taking i modulo the period repeats the same values exactly. With phase 0 the first sample
      // of each period is exactly 0; with 0.3 none of them is.
      const auto sample = static_cast<float>(std::sin(2 * M_PI * (i % period + phase) / period));
      samples[i] = sample * sample;
    }
    Follower::Settings settings;
    settings.SampleRate = Rate;
    settings.Attack = attackSeconds;
    settings.ReleaseMode = release;
    Follower follower;
    follower.Setup(settings);
    Follower::State state;
    follower.AttachStateToSettings(state);
    for (int done = 0; done < 48000; done += 100) follower.Process(state, samples.data() + done, 100);
    double sum = 0;
    // Averages decibels over the second half, after the level has settled. A level of 0 would make
    // the sum infinite and fail the comparison.
    for (int i = 24000; i < 48000; i++) sum += 20 * std::log10(samples[i]);
    return sum / 24000;
  };
  // In the model these releases blend logarithms, where a zero sample counts as about -300 dB and
  // could drag the level down far more than its short duration deserves.
  for (const Mode release : {Mode::Fast, Mode::Fastest, Mode::Extreme, Mode::CustomLogarithmic})
    for (const int period : {4, 6, 8, 16, 48})
      for (const double attack : {0.001, 0.01})
        EXPECT_NEAR(read(release, period, 0, attack), read(release, period, 0.3, attack), 2.5)
            << "release " << int(release) << ", a period of " << period << " samples, attack " << attack;
}

TEST(LevelFollower, TellsTheHighestLevelOfABlock) {
  ZDynamicsProcessorFollower follower;
  follower.Setup({.Attack = 0});
  ZDynamicsProcessorFollower::State state;
  follower.AttachStateToSettings(state);
  std::vector<float> squares(1000);
  // A single sample of amplitude 0.5. The 899 zeros behind it let the level sink, so the maximum
  // cannot simply be the last level.
  squares[100] = 0.25f;
  follower.ProcessWithMaximum(state, squares.data(), 1000);
  EXPECT_NEAR(state.BlockMaximum, 0.5, 1e-3);
  EXPECT_LT(state.Level, 0.4);
  // An empty block has no level, so the maximum of the block before must not remain.
  follower.ProcessWithMaximum(state, squares.data(), 0);
  EXPECT_EQ(state.BlockMaximum, 0);
}

}  // namespace
