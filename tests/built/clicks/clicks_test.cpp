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
  // One of each, kept for all cases of a test.
  TrialRunner runners[2] = {TrialRunner(BuiltLibrary()), TrialRunner(BuiltBundle())};
};

// The label has to match one of the moved parameters exactly.
const MovedParameter& FindParameter(std::string_view label) {
  return *std::ranges::find(GetMovedParameters(), label,
                            [](const MovedParameter& p) { return std::string_view(p.label); });
}

void Check(Runners& both, const Limits& limits, Move move, int trials) {
  SCOPED_TRACE(limits.parameter);
  std::vector<double> clicks;
  for (int seed = 1; seed <= trials; seed++) {
    // Odd seeds go to the VST3 bundle, even ones to the VST2 library.
    TrialRunner& runner = both.runners[seed % 2];
    const auto [click, rise] = (runner.*move)(FindParameter(limits.parameter), seed);
    // Not EXPECT_LE, which would fail on NaN: a trial without a measured rise passes.
    EXPECT_FALSE(rise > limits.highestRise) << rise << " dB, seed " << seed << ": " << runner.description;
    // Trials without a measured click are left out. A NaN among the clicks would also break the
    // order that sort relies on.
    if (std::isnan(click)) continue;
    EXPECT_LE(click, limits.loudestClick) << "seed " << seed << ": " << runner.description;
    clicks.push_back(click);
  }
  std::ranges::sort(clicks, std::greater());
  // Sorted from loudest to quietest, so a tenth of the clicks may lie above the usual limit: of 30
  // clicks, index 3 is the fourth loudest, and three may exceed it.
  EXPECT_LE(clicks[clicks.size() / 10], limits.usualClick);
}

TEST(Clicks, JumpsMakeNoSoundOfTheirOwn) {
  const Limits cases[] = {
      {"gain", -70, -60, 5},       {"Q", -60, -40, 5},           {"frequency", -95, -60, 5},
      {"harmonics", -60, -45, 5},  {"semitones", -55, -40, 5},   {"type", -90, -80, 5},
      {"on, off", -60, -40, 5},    {"dynamics", -75, -45, 5},    {"threshold", -75, -45, 5},
      {"attack", -75, -45, 5},     {"release", -75, -45, 5},     {"dry/wet", -75, -45, 5},
      {"input gain", -55, -45, 5}, {"output gain", -70, -45, 5}, {"saturation", -70, -45, 5},
      {"high-pass", -49, -35, 5},  {"low-pass", -78, -70, 5},
  };
  Runners both;
  // The seeds are 1 to 30 for each parameter, so a failure can be repeated from the seed in its
  // message.
  for (const Limits& limits : cases) Check(both, limits, &TrialRunner::Jump, 30);
}

// A resonance that swings about as fast as it sounds would be pumped until it explodes.
TEST(Clicks, SwingsMakeNoSoundOfTheirOwn) {
  // Looser than for jumps: a swinging Q or frequency may click at up to -35 dB and raise the level
  // by 10 dB.
  const Limits cases[] = {{"gain", -60, -45, 5}, {"Q", -45, -35, 10}, {"frequency", -45, -35, 10}};
  Runners both;
  for (const Limits& limits : cases) Check(both, limits, &TrialRunner::Swing, 20);
}

// Low slopes lift what lies below 10 Hz by up to 90 dB, and copies that overlap lift all transients by hundreds. The
// limiter lets out 30 dB, and more as its limit rises.
TEST(Clicks, TheLimiterHoldsWhatIsLiftedFar) {
  constexpr Move Jump = &TrialRunner::Jump, Swing = &TrialRunner::Swing;
  // Each case names its seeds, since few trials drive the limiter this far. The filter type and
  // the loud copies are fixed by the case, and the seed decides the rest.
  const struct {
    const char* type;
    bool hasLoudCopies;
    Move move;
    const char* parameter;
    std::vector<unsigned> seeds;
  } cases[] = {{"LowSlope", false, Jump, "input gain", {22, 380, 503, 971}},
               {"LowSlope", false, Jump, "high-pass", {267, 503, 32175, 50697}},
               {"LowSlope", false, Jump, "low-pass", {22, 503}},
               {"LowSlope", false, Jump, "threshold", {291}},
               {"LowSlope", false, Jump, "harmonics", {239}},
               {"LowSlope", false, Jump, "semitones", {6}},
               {"LowSlope", false, Swing, "gain", {1429}},
               {"LowSlope", false, Swing, "frequency", {84, 184, 604}},
               {"LowSlope", false, Swing, "semitones", {201, 288, 298, 50382}},
               {"HighSlope", true, Jump, "frequency", {6, 227, 587}},
               {"HighSlope", true, Swing, "frequency", {25, 57, 162, 172, 3029}},
               {"HighSlope", true, Jump, "low-pass", {76}},
               {"LowShelfHO", true, Jump, "high-pass", {1010}},
               {"LowShelfHO", true, Jump, "input gain", {1010}},
               {"LowShelfHO", true, Jump, "threshold", {104}},
               {"Peak", true, Jump, "threshold", {104}},
               {"Peak", true, Swing, "frequency", {700015}},
               {"HighShelfHO", true, Jump, "frequency", {16}},
               {"BandShelfHO", true, Swing, "gain", {133}},
               {"HighShelf", true, Swing, "low-pass", {76}},
               {"HighShelf", true, Jump, "input gain", {20054}},
               {"LowShelf", true, Jump, "Q", {60001}},
               {"BandShelfOrderHO", true, Jump, "gain", {3000031}}};
  TrialRunner runner(BuiltLibrary());
  for (const auto& c : cases)
    for (const unsigned seed : c.seeds) {
      // The runner is shared by all cases and keeps these settings, so both are set before each
      // trial.
      runner.type = c.type;
      runner.hasLoudCopies = c.hasLoudCopies;
      const auto [click, rise] = (runner.*c.move)(FindParameter(c.parameter), seed);
      // 10 dB above the 30 that the limiter lets out, as room for a limit that rises. The click is
      // not judged here.
      EXPECT_LE(rise, 40) << c.type << ", " << c.parameter << ", seed " << seed << ": " << runner.description;
    }
}

}  // namespace
