/*
 * Compares the fast level follower, which handles a stretch of Length samples at once, with the
 * law it stands for, worked out one sample at a time. Follow replaces the samples by levels and
 * moves the level on, or returns false and leaves both alone; the caller then has to do that
 * stretch itself. The tests play this caller, so accepted and refused stretches can alternate
 * without a break in the level.
 */
#include "dsp/levels/stretch_follower.h"

#include <gtest/gtest.h>

#include "tests/dsp/signals.h"

namespace {

constexpr int Length = ZStretchFollower::Length;

// Noise, then a low tone, both loud and quiet by turns, then silence.
std::vector<float> Amplitudes() {
  std::vector<float> samples = Noise(3000 * Length);
  for (int i = 0; i < std::ssize(samples); i++) {
    // The tiny offset below keeps silence above zero, since the release divides by the level and
    // takes powers of the ratio.
    const double sound = i < 40000 ? samples[i] : i < 80000 ? std::sin(i * 0.02) : 0;
    samples[i] = static_cast<float>(std::abs(sound) * (i / 7000 % 2 ? 0.03 : 1) + 1e-15);
  }
  return samples;
}

TEST(StretchFollower, SIMDMatchesTheScalarFollower) {
  const std::vector<float> input = Amplitudes();
  const struct {
    double attack, release;  // samples
  } cases[] = {{480, 4800}, {44, 1440}, {150, 400}, {4800, 480}, {192000, 192000}};
  for (const int width : {4, 8, 16})
    for (const auto& c : cases) {
      const double attack = 1 - std::exp(-1 / c.attack), release = 1 - std::exp(-1 / c.release);
      const ZStretchFollower follower(attack, release, width);
      // The attack closes a fixed part of the difference, the release a fixed part of the ratio.
      // With a release of 0.5, a level of 1 falls towards 0.01 by way of 0.1.
      const auto step = [&](double y, double x) { return x > y ? y + (x - y) * attack : y * std::pow(x / y, release); };
      std::vector<float> levels = input;
      double level = 0.1, expected = level;
      size_t followed = 0;
      for (size_t start = 0; start < input.size(); start += Length) {
        const bool isFollowed = follower.Follow(&levels[start], level);
        for (size_t i = start; i < start + Length; i++) {
          // This reference never takes over a value from the follower, so errors that add up from
          // stretch to stretch would show.
          expected = step(expected, input[i]);
          if (isFollowed) {
            ASSERT_NEAR(levels[i], expected, expected * 3e-5) << width << " " << c.attack << " " << i;
            followed++;
          } else {
            ASSERT_EQ(levels[i], input[i]) << "what is refused stays";
            level = step(level, input[i]);
          }
        }
      }
      // A follower that refused everything would pass the checks above.
      EXPECT_GT(followed, input.size() / 2) << width << " " << c.attack;
    }
}

// The farther away the input, the more a step depends on the level, however slow the release.
TEST(StretchFollower, FallsIntoSilenceAsTheLawSays) {
  for (const double time : {6000.0, 12000.0, 48000.0}) {  // samples
    const double part = 1 - std::exp(-1 / time);
    const ZStretchFollower follower(part, part);
    // The logarithm of the ratio decays exponentially: from 1 at the start to 1e-15 * 10^5.52, or
    // 3.3e-10, after one time constant.
    const auto levelAfter = [&](int samples) { return 1e-15 * std::pow(1e15, std::exp(-samples / time)); };
    double level = 1;
    for (int done = 0; done < 5 * time; done += Length) {
      std::vector<float> levels(Length, 1e-15f);
      const double expected = levelAfter(done + Length);
      if (!follower.Follow(levels.data(), level)) level = expected;
      ASSERT_NEAR(level, expected, expected * 1e-4) << time << " " << done;
    }
  }
}

TEST(StretchFollower, RefusesFastAttackOrRelease) {
  EXPECT_FALSE(ZStretchFollower(0.1, 0.001).IsUsable());
  EXPECT_FALSE(ZStretchFollower(0.001, 1).IsUsable());
  // Level and input lie 34 decades apart, once upwards and once downwards.
  for (const double start : {1e-15, 1e19}) {
    std::vector<float> levels(Length, start < 1 ? 1e19f : 1e-15f);
    double level = start;
    EXPECT_FALSE(ZStretchFollower(0.003, 0.003).Follow(levels.data(), level)) << start;
    EXPECT_EQ(level, start);
  }
}

}  // namespace
