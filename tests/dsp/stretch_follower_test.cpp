#include "dsp/stretch_follower.h"

#include <gtest/gtest.h>

#include "tests/dsp/signals.h"

namespace {

constexpr int Length = ZStretchFollower::Length;

// Noise, then a low tone, both loud and quiet by turns, then silence.
std::vector<float> Amplitudes() {
  std::vector<float> samples = Noise(3000 * Length);
  for (int i = 0; i < std::ssize(samples); i++) {
    const double sound = i < 40000 ? samples[i] : i < 80000 ? std::sin(i * 0.02) : 0;
    samples[i] = static_cast<float>(std::abs(sound) * (i / 7000 % 2 ? 0.03 : 1) + 1e-15);
  }
  return samples;
}

TEST(StretchFollower, GivesWhatOneSampleAfterTheOtherGives) {
  const std::vector<float> input = Amplitudes();
  const struct {
    double attack, release;  // samples
  } cases[] = {{480, 4800}, {44, 1440}, {150, 400}, {4800, 480}, {192000, 192000}};
  for (const int width : {4, 8, 16})
    for (const auto& c : cases) {
      const double attack = 1 - std::exp(-1 / c.attack), release = 1 - std::exp(-1 / c.release);
      const ZStretchFollower follower(attack, release, width);
      const auto step = [&](double y, double x) { return x > y ? y + (x - y) * attack : y * std::pow(x / y, release); };
      std::vector<float> levels = input;
      double level = 0.1, expected = level;
      size_t followed = 0;
      for (size_t start = 0; start < input.size(); start += Length) {
        const bool isFollowed = follower.Follow(&levels[start], level);
        for (size_t i = start; i < start + Length; i++) {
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
      EXPECT_GT(followed, input.size() / 2) << width << " " << c.attack;
    }
}

TEST(StretchFollower, RefusesWhatIsTooFast) {
  EXPECT_FALSE(ZStretchFollower(0.1, 0.001).IsUsable());
  EXPECT_FALSE(ZStretchFollower(0.001, 1).IsUsable());
  for (const double start : {1e-15, 1e19}) {
    std::vector<float> levels(Length, start < 1 ? 1e19f : 1e-15f);
    double level = start;
    EXPECT_FALSE(ZStretchFollower(0.003, 0.003).Follow(levels.data(), level)) << start;
    EXPECT_EQ(level, start);
  }
}

}  // namespace
