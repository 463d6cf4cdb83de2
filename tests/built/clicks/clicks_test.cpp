// Whatever moves, only the movement is heard. `build/clicks` runs many more of these trials, and shows single ones.

#include "tests/built/built_plugin.h"
#include "tools/clicks/trial.h"

namespace {

/// In dB. `usual` holds for nine of ten trials, the others for all.
struct Limits {
  const char* parameter;
  double usualClick, loudestClick, highestRise;
};

using Move = TrialRunner::Result (TrialRunner::*)(const MovedParameter&, unsigned seed);

/// Through both host interfaces in turns.
struct Runners {
  TrialRunner runners[2] = {TrialRunner(BuiltLibrary()), TrialRunner(BuiltBundle())};
};

const MovedParameter& FindParameter(std::string_view label) {
  return *std::ranges::find(GetMovedParameters(), label,
                            [](const MovedParameter& p) { return std::string_view(p.label); });
}

void Check(Runners& both, const Limits& limits, Move move, int trials) {
  SCOPED_TRACE(limits.parameter);
  std::vector<double> clicks;
  for (int seed = 1; seed <= trials; seed++) {
    TrialRunner& runner = both.runners[seed % 2];
    const auto [click, rise] = (runner.*move)(FindParameter(limits.parameter), seed);
    EXPECT_FALSE(rise > limits.highestRise) << rise << " dB, seed " << seed << ": " << runner.description;
    if (std::isnan(click)) continue;
    EXPECT_LE(click, limits.loudestClick) << "seed " << seed << ": " << runner.description;
    clicks.push_back(click);
  }
  std::ranges::sort(clicks, std::greater());
  EXPECT_LE(clicks[clicks.size() / 10], limits.usualClick);
}

TEST(Clicks, JumpsMakeNoSoundOfTheirOwn) {
  const Limits cases[] = {
      {"gain", -70, -60, 5},       {"Q", -60, -40, 5},           {"frequency", -95, -60, 5},
      {"harmonics", -60, -45, 5},  {"semitones", -55, -40, 5},   {"type", -90, -80, 5},
      {"on, off", -60, -40, 5},    {"dynamics", -75, -45, 5},    {"threshold", -75, -45, 5},
      {"attack", -75, -45, 5},     {"release", -75, -45, 5},     {"dry/wet", -75, -45, 5},
      {"input gain", -55, -45, 5}, {"output gain", -70, -45, 5}, {"saturation", -70, -45, 5},
      {"high-pass", -50, -35, 5},  {"low-pass", -85, -70, 5},
  };
  Runners both;
  for (const Limits& limits : cases) Check(both, limits, &TrialRunner::Jump, 30);
}

// A resonance that swings about as fast as it sounds would be pumped until it explodes.
TEST(Clicks, SwingsMakeNoSoundOfTheirOwn) {
  const Limits cases[] = {{"gain", -60, -45, 5}, {"Q", -45, -35, 10}, {"frequency", -45, -35, 10}};
  Runners both;
  for (const Limits& limits : cases) Check(both, limits, &TrialRunner::Swing, 20);
}

// A low slope lifts what lies below 10 Hz by up to 90 dB: these were bangs of 20 to 60 dB.
TEST(Clicks, WhatChangesTheSoundOfALowSlopeIsNoBang) {
  const struct {
    Move move;
    const char* parameter;
    std::vector<unsigned> seeds;
  } cases[] = {{&TrialRunner::Jump, "input gain", {22, 380, 503, 971}},
               {&TrialRunner::Jump, "high-pass", {267, 503, 32175, 50697}},
               {&TrialRunner::Jump, "low-pass", {22, 503}},
               {&TrialRunner::Jump, "threshold", {291}},
               {&TrialRunner::Jump, "harmonics", {239}},
               {&TrialRunner::Jump, "semitones", {6}},
               {&TrialRunner::Swing, "gain", {1429}},
               {&TrialRunner::Swing, "frequency", {84, 184, 604, 30794}},
               {&TrialRunner::Swing, "semitones", {201, 288, 298, 50382}}};
  TrialRunner runner(BuiltLibrary());
  runner.type = "LowSlope";
  for (const auto& c : cases)
    for (const unsigned seed : c.seeds) {
      const auto [click, rise] = (runner.*c.move)(FindParameter(c.parameter), seed);
      EXPECT_LE(rise, 18) << c.parameter << ", seed " << seed << ": " << runner.description;
    }
}

// Together they lift the treble by more than 100 dB: these were bangs of 25 to 60 dB.
TEST(Clicks, AHighSlopeWithLoudCopiesMovesItsFrequencyWithoutABang) {
  TrialRunner runner(BuiltLibrary());
  runner.type = "HighSlope";
  runner.hasLoudCopies = true;
  const auto check = [&](Move move, std::initializer_list<unsigned> seeds) {
    for (const unsigned seed : seeds)
      EXPECT_LE((runner.*move)(FindParameter("frequency"), seed).rise, 18)
          << "seed " << seed << ": " << runner.description;
  };
  check(&TrialRunner::Jump, {6, 227, 587});
  check(&TrialRunner::Swing, {25, 57, 162, 172});
}

// Copies that overlap lift the traces of a movement by hundreds of dB: these were bangs of 20 to 70 dB.
TEST(Clicks, WhatMovesABandWithManyLoudCopiesIsNoBang) {
  const struct {
    const char* type;
    Move move;
    const char* parameter;
    unsigned seed;
  } cases[] = {
      {"LowShelfHO", &TrialRunner::Jump, "high-pass", 1010}, {"LowShelfHO", &TrialRunner::Jump, "input gain", 1010},
      {"LowShelfHO", &TrialRunner::Jump, "threshold", 104},  {"Peak", &TrialRunner::Jump, "threshold", 104},
      {"HighShelfHO", &TrialRunner::Jump, "frequency", 16},  {"BandShelfHO", &TrialRunner::Swing, "gain", 133},
      {"HighSlope", &TrialRunner::Swing, "frequency", 3029}, {"Peak", &TrialRunner::Swing, "frequency", 700015},
      {"HighSlope", &TrialRunner::Jump, "low-pass", 76},     {"HighShelf", &TrialRunner::Swing, "low-pass", 76},
      {"LowShelf", &TrialRunner::Jump, "Q", 60001},          {"HighShelf", &TrialRunner::Jump, "input gain", 20054},
      {"BandShelfOrderHO", &TrialRunner::Jump, "gain", 3000031}};
  TrialRunner runner(BuiltLibrary());
  runner.hasLoudCopies = true;
  for (const auto& c : cases) {
    runner.type = c.type;
    const auto [click, rise] = (runner.*c.move)(FindParameter(c.parameter), c.seed);
    EXPECT_LE(rise, 18) << c.parameter << ", seed " << c.seed << ": " << runner.description;
  }
}

}  // namespace
