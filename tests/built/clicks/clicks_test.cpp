// Whatever moves, only the movement is heard. `build/clicks` runs many more of these trials, and shows single ones.

#include "tests/built/built_plugin.h"
#include "tools/clicks/trial.h"

namespace {

/// In dB. `usual` holds for nine of ten trials, `most` for all of them.
struct Limits {
  const char* parameter;
  double usualClick, mostClick, mostRise;
};

void Check(const Limits& limits, TrialRunner::Result (TrialRunner::*move)(const MovedParameter&, unsigned),
           int trials) {
  SCOPED_TRACE(limits.parameter);
  const auto parameter = std::ranges::find(GetMovedParameters(), std::string_view(limits.parameter),
                                           [](const MovedParameter& p) { return std::string_view(p.label); });
  ASSERT_NE(parameter, GetMovedParameters().end());
  TrialRunner runners[] = {TrialRunner(BuiltLibrary()), TrialRunner(BuiltBundle())};
  std::vector<double> clicks;
  for (int seed = 1; seed <= trials; seed++) {
    TrialRunner& runner = runners[seed % 2];
    const auto [click, rise] = (runner.*move)(*parameter, seed);
    EXPECT_LE(rise, limits.mostRise) << "seed " << seed << ": " << runner.description;
    if (std::isnan(click)) continue;
    EXPECT_LE(click, limits.mostClick) << "seed " << seed << ": " << runner.description;
    clicks.push_back(click);
  }
  std::ranges::sort(clicks, std::greater());
  EXPECT_LE(clicks[clicks.size() / 10], limits.usualClick);
}

TEST(Clicks, JumpsMakeNoSoundOfTheirOwn) {
  const Limits cases[] = {
      {"attack", -60, -50, 1},
      {"release", -60, -50, 1},
  };
  for (const Limits& limits : cases) Check(limits, &TrialRunner::Jump, 30);
}

}  // namespace
