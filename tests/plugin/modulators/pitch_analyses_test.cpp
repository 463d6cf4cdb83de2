/*
 * Feeds sine waves to the shared pitch analyses and single pitches to the auto-tune, then compares
 * what they find with the known input. Listeners attach to an analysis by source, and each piece
 * of sound is one round: BeginRound first, then a Listen for each listener. The auto-tune test
 * stands apart and needs no sound.
 */
#include "plugin/modulators/pitch_analyses.h"

#include <numbers>

#include "plugin/modulators/auto_tune.h"

namespace {

constexpr double Rate = 48000;
constexpr int Piece = 100;

std::vector<float> Sine(double hertz) {
  // 20000 samples are 200 whole pieces of 100; the length must stay a multiple of Piece, as play
  // passes whole pieces from it.
  std::vector<float> samples(20000);
  for (size_t i = 0; i < samples.size(); i++)
    samples[i] = static_cast<float>(std::sin(2 * std::numbers::pi * hertz * static_cast<double>(i) / Rate));
  return samples;
}

// Whoever shares an analysis hears what it would have found alone.
TEST(PitchAnalyses, AreSharedBetweenEqualSources) {
  struct Listener {
    ZPitchAnalyses::Source source;
    int analysis = -1;
    double pitch = 0;
  } listeners[] = {{{0, 0.5}}, {{1, 0.5}}, {{0, 0.5}}, {{0, 0.9}}};
  const std::vector<float> sounds[] = {Sine(440), Sine(300)};
  ZPitchAnalyses analyses;
  analyses.Prepare(Rate, Piece);
  // -1 stands for having no analysis yet. Later calls pass the current one and must keep the
  // returned index, which may differ.
  for (Listener& listener : listeners) listener.analysis = analyses.Attach(-1, listener.source);
  EXPECT_EQ(listeners[0].analysis, listeners[2].analysis);
  EXPECT_NE(listeners[0].analysis, listeners[1].analysis);
  EXPECT_NE(listeners[0].analysis, listeners[3].analysis);

  const auto play = [&] {
    for (size_t at = 0; at < sounds[0].size(); at += Piece) {
      // Called once per piece and not per listener, because listeners 0 and 2 pass the same piece
      // to the same analysis.
      analyses.BeginRound();
      for (Listener& listener : listeners)
        for (const auto& found : analyses.Listen(listener.analysis, &sounds[listener.source.bus][at], Piece))
          listener.pitch = found.frequency;
    }
  };
  play();
  for (const Listener& listener : listeners) EXPECT_NEAR(listener.pitch, listener.source.bus ? 300 : 440, 1);

  // One leaves for another sound; the others stay, and there is always an analysis for each.
  for (Listener& listener : listeners) {
    // Listener 0 moves to bus 1 and then equals listener 1, while listener 2 stays behind on the
    // analysis they shared. Next, listener 1 moves to bus 0 and equals listener 2.
    listener.source.bus = 1 - listener.source.bus;
    listener.analysis = analyses.Attach(listener.analysis, listener.source);
    play();
    for (const Listener& each : listeners) EXPECT_NEAR(each.pitch, each.source.bus ? 300 : 440, 1);
  }
}

// With up-sampling by 4, the detector's blocks would last 21 ms. Each start finds the same.
TEST(PitchAnalyses, FindLowNotesAtHighRates) {
  for (const double rate : {96000.0, 192000.0, 384000.0})
    for (const double hertz : {60.0, 82.4, 110.0}) {
      ZPitchAnalyses analyses;
      const int analysis = analyses.Attach(-1, {0, 0.9});
      std::vector<double> heard[2];
      for (std::vector<double>& pitches : heard) {
        // The second pass prepares the same object again and must give exactly equal pitches, so
        // nothing of the first may remain.
        analyses.Prepare(rate, Piece);
        std::array<float, Piece> piece;
        for (int at = 0; at < rate / 2; at += Piece) {
          for (int i = 0; i < Piece; i++)
            piece[i] = static_cast<float>(std::sin(2 * std::numbers::pi * hertz * (at + i) / rate));
          analyses.BeginRound();
          for (const auto& found : analyses.Listen(analysis, piece.data(), Piece)) pitches.push_back(found.frequency);
        }
      }
      // Stops the test here if too little was found, since back() needs a filled vector.
      ASSERT_GT(heard[0].size(), 10u);
      EXPECT_NEAR(heard[0].back(), hertz, 0.01 * hertz) << rate;
      EXPECT_EQ(heard[0], heard[1]) << rate;
    }
}

TEST(AutoTune, FindsTheNearestAllowedPitchClass) {
  const struct {
    unsigned allowed;
    // Pitches are in semitones, and bit n allows pitch class n. With 0b101, 61.3 is 1.3 from 60
    // but 0.7 from 62, so it goes to 62. With 0b1, 66.2 is 5.8 from 72 and 6.2 from 60. An empty
    // mask changes nothing, nor does 0x800 at 0.2, whose nearest match, -1, lies below zero.
    double sung, tuned;
  } cases[] = {{0xFFF, 61.3, 61}, {0b101, 61.3, 62}, {0b101, 60.7, 60}, {0b1, 66.2, 72},
               {0b1, 65.8, 60},   {0, 61.3, 61.3},   {0x800, 0.2, 0.2}};
  for (const auto& c : cases) {
    ZAutoTune tune;
    tune.speed = tune.depth = 1;
    tune.allowedPitchClasses = c.allowed;
    // The first result is dropped; only the second call's is checked.
    tune.Process(c.sung, 64);
    EXPECT_NEAR(tune.Process(c.sung, 64), c.tuned, 1e-9) << c.allowed << " " << c.sung;
  }
}

}  // namespace
