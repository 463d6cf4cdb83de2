// Plays random sequences of what hosts and users do, across all features, and checks what must hold after each of them:
// most faults lie where two features meet. A sequence that fails is shortened, and printed as lines for a test.
//
// BRENVIK_MEETING_SECONDS  with new seeds; 3600 for an hour
// BRENVIK_MEETING_SEED     repeats one sequence
// BRENVIK_MEETING_STATES   a folder for the settings of each sequence that breaks a rule: what the plug-in draws at
//                          random comes only once

#include <chrono>

#include "core/base/exception.h"
#include "tests/built/meeting/actions.h"
#include "tests/built/meeting/rules.h"
#include "tests/support/variable.h"
#include "tools/host/chance.h"

namespace {

using Sequence = std::vector<Step>;

/// What goes wrong, beginning with the name of the rule. Nothing when all is well.
struct Fault {
  std::string rule, text;
  std::vector<uint8_t> state = {};  // before the rules were checked
};

/// Where a sequence plays.
struct Place {
  std::string format;
  VirtualDisplay* x;  // null without an editor
  bool withSurround;
};

Fault Play(const Place& place, const Sequence& sequence) {
  std::string at = "all is well during";
  try {
    StartAnew(place.withSurround);
    const auto made = place.x ? std::make_unique<Stage>(place.format, *place.x) : std::make_unique<Stage>(place.format);
    Stage& stage = *made;
    for (const Step& step : sequence) {
      at = "all is well during \"" + step.action + "\"";
      Run(step, stage);
      if (!place.x) stage.Settle();
    }
    const std::vector<uint8_t> state = stage.Save();
    for (const Rule& rule : GetRules()) {
      at = rule.name;
      if (const std::string wrong = rule.check(stage); !wrong.empty()) return {rule.name, wrong, state};
    }
    return {};
  } catch (const std::exception& error) {
    const std::string text = error.what();  // what the screen shows follows in more lines
    return {at, text.substr(0, text.find('\n'))};
  } catch (const ZException& error) {
    return {at, error.message.ToUTF8()};
  }
}

Sequence Draw(unsigned seed, bool withUser) {
  Chance chance(seed);
  const std::span<const Action> all = GetActions();
  const auto firstOfUser = std::ranges::find(all, Action::User, &Action::actor);
  const std::span<const Action> host(all.begin(), firstOfUser), user(firstOfUser, all.end());
  Sequence sequence(3 + chance.Draw(12));
  for (Step& step : sequence) {
    const std::span<const Action> actions = withUser && !chance.OneIn(3) ? user : host;
    const Action& action = chance.Of(actions);
    step = {action.name, chance.Draw(action.choices), chance.Value()};
  }
  return sequence;
}

/// Leaves out steps, then takes simpler values, for as long as the same rule fails.
Sequence Shorten(const Place& place, Sequence sequence, const std::string& rule) {
  const auto keeps = [&](const Sequence& tried) { return Play(place, tried).rule == rule; };
  for (size_t i = sequence.size(); i-- > 0;) {
    Sequence tried = sequence;
    tried.erase(tried.begin() + static_cast<ptrdiff_t>(i));
    if (keeps(tried)) sequence = tried, i = sequence.size();
  }
  for (size_t i = 0; i < sequence.size(); i++)
    for (const double value : {0., 1., 0.5}) {
      Sequence tried = sequence;
      tried[i].value = value;
      if (sequence[i].value == value) break;
      if (!keeps(tried)) continue;
      sequence = tried;
      break;
    }
  return sequence;
}

void PlayAndReport(unsigned seed, VirtualDisplay& x) {
  const bool withEditor = seed % 8 < 2, withSurround = seed / 8 % 4 == 0;
  const Place place{seed % 2 ? "Brenvik.so" : "Brenvik.vst3", withEditor ? &x : nullptr, withSurround};
  Sequence sequence = Draw(seed, withEditor);
  Fault fault = Play(place, sequence);
  if (fault.rule.empty()) return;
  if (const char* const folder = getenv("BRENVIK_MEETING_STATES"); folder && !fault.state.empty())
    ReadState(fault.state).SaveToFile(ZString::FromUTF8(folder + ("/" + std::to_string(seed)) + ".xml"));
  sequence = Shorten(place, sequence, fault.rule);
  if (const Fault shortened = Play(place, sequence); !shortened.rule.empty()) fault = shortened;
  std::string lines;
  for (const auto& [action, which, value] : sequence) {
    char line[200];
    std::snprintf(line, sizeof line, "    {\"%s\", %d, %g},\n", action.c_str(), which, value);
    lines += line;
  }
  ADD_FAILURE() << fault.rule << ": " << fault.text << "\n  seed " << seed << ", " << place.format
                << (withEditor ? " with its editor" : "") << (withSurround ? " with surround" : "") << "\n"
                << lines;
}

TEST(Meeting, AllFeaturesGetAlong) {
  using Clock = std::chrono::steady_clock;
  VirtualDisplay x;
  // Never closed, so that each instance opens fast.
  static const auto* const libraries =
      new std::array{LoadLibrary(BuiltLibrary()), LoadLibrary(BuiltBundle() + "/Contents/x86_64-linux/Brenvik.so")};
  ASSERT_NE(libraries, nullptr);

  if (const auto seed = static_cast<unsigned>(ReadVariable("BRENVIK_MEETING_SEED", 0))) return PlayAndReport(seed, x);
  const double seconds = ReadVariable("BRENVIK_MEETING_SECONDS", 0);
  constexpr int Usual = 30;
  const unsigned first = seconds > 0 ? std::random_device()() / 2 : 1;
  int count = 0;
  const auto end = Clock::now() + std::chrono::duration<double>(seconds);
  for (; seconds > 0 ? Clock::now() < end : count < Usual; count++) PlayAndReport(first + count, x);
  std::printf("%d sequences\n", count);
}

}  // namespace
