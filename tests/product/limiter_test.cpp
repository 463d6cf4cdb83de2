/*
 * Feeds synthetic tones to a limiter in blocks of 10 ms and measures what comes out. Play lifts
 * one channel block by block and runs the limiter in place over both, and GetLift reads the peak
 * of one block in decibels. The tests on tones compare that figure with the lift that went in; the
 * last one passes single extreme samples instead.
 */
#include "product/limiter.h"

#include "tests/dsp/signals.h"

namespace {

constexpr double Rate = 48000;
constexpr int Block = 480;

/// Bands that lift a tone by these decibels, a value for each 10 ms. `moves` for each of those, too.
std::vector<float> Play(int blocks, const std::function<double(int)>& lift, const std::function<bool(int)>& moves) {
  Limiter limiter(Rate);
  // The right channel keeps the plain tone, so the limiter sees one loud and one ordinary channel.
  std::vector<float> left = Sine(1000, Rate, blocks * Block), right = left;
  for (int i = 0; i < blocks; i++) {
    for (int t = i * Block; t < (i + 1) * Block; t++) left[t] *= static_cast<float>(std::pow(10, lift(i) / 20));
    float* const channels[] = {&left[i * Block], &right[i * Block]};
    // Comes before the block is processed, so that a movement already counts for the block in
    // which it happens.
    if (moves(i)) limiter.Wake();
    EXPECT_TRUE(limiter.Process(channels, 2, Block, 1));
  }
  return left;
}

double GetLift(const std::vector<float>& sound, int block) {
  return 20 * std::log10(GetPeak(std::span(sound).subspan(block * Block, Block)));
}

TEST(Limiter, HoldsWhatIsFarAboveTheSoundWhileSomethingMoves) {
  const auto always = [](int) { return true; };
  const auto lift = [](double decibels) { return [=](int i) { return i < 100 ? 0 : decibels; }; };
  EXPECT_NEAR(GetLift(Play(120, lift(29), always), 100), 29, 0.01) << "an ordinary lift";
  // The lift starts at block 100. What may pass then grows by about 30 dB a second: 30 dB at once,
  // 60 at block 200, and the whole 80 before block 300.
  const std::vector<float> sound = Play(400, lift(80), always);
  EXPECT_NEAR(GetLift(sound, 100), 30, 0.5);
  EXPECT_NEAR(GetLift(sound, 200), 60, 2) << "after a second";
  EXPECT_NEAR(GetLift(sound, 300), 80, 0.01) << "what is loud for good";
}

TEST(Limiter, ChangesNothingAtRest) {
  const auto lift = [](int i) { return i % 100 < 50 ? 0 : 80; };
  const std::vector<float> sound = Play(400, lift, [](int) { return false; });
  // All three blocks lie in a lifted half, as 60, 50 and 99 are not below 50, so each must keep
  // its full 80 dB.
  for (const int block : {60, 150, 399}) EXPECT_NEAR(GetLift(sound, block), lift(block), 0.01) << block;
}

TEST(Limiter, SilencesWhatIsNoSound) {
  const struct {
    float sample;
    // What Process must answer. The huge finite sample is silenced too, but does not count as a
    // failure.
    bool isFinite;
  } cases[] = {{NAN, false}, {INFINITY, false}, {-1e10f, true}};
  for (const auto& c : cases) {
    Limiter limiter(Rate);
    std::vector<float> left(Block, 0.5f), right(Block, 0.5f);
    left[7] = c.sample;
    float* const channels[] = {left.data(), right.data()};
    EXPECT_EQ(limiter.Process(channels, 2, Block, 0.5), c.isFinite) << c.sample;
    EXPECT_EQ(GetPeak(left) + GetPeak(right), 0) << c.sample;
  }
}

}  // namespace
