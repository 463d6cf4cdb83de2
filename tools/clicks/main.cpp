// Moves parameters of the plug-in at random while a tone sounds, and tells what is heard besides the movement itself.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "core/base/exception.h"
#include "tools/clicks/trial.h"
#include "tools/host/sound.h"

namespace {

// The numbers in brackets repeat the defaults in Options, so the two have to change together.
constexpr const char* Usage = R"(clicks PLUGIN [OPTION ...]

PLUGIN is a library (VST 2.4) or a bundle (VST 3).
    clicks build/Brenvik.so
    clicks build/Brenvik.so --only frequency --jumps --seed 7 --count 1 --save jump.wav

  --count TRIALS   of each parameter (500)
  --seed NUMBER    of the first trial (1)
  --only LABEL     moves one parameter
  --type TYPE      of the band that moves, such as LowSlope
  --copies         the band that moves has many loud harmonic copies
  --jumps, --swings
  --list           shows each trial with its settings
  --save FILE      writes the sound of the last trial
  -j THREADS       (2)
)";

// Jumps and swings both run by default. The switch for one kind works by turning the other off.
struct Options {
  std::string plugin, only, type, save;
  int count = 500, threads = 2;
  unsigned seed = 1;
  bool jumps = true, swings = true, lists = false, copies = false;
};

Options ReadOptions(int count, char** arguments) {
  Options options;
  for (int i = 1; i < count; i++) {
    const std::string argument = arguments[i];
    // Steps the loop's own index on, so a value is never read again as an option. In "--seed 7"
    // the loop goes on after the 7.
    const auto next = [&]() -> std::string {
      if (++i >= count) throw ZException(ZString::FromUTF8(argument + " needs a value."));
      return arguments[i];
    };
    if (argument == "--count")
      options.count = std::atoi(next().c_str());
    else if (argument == "--seed")
      options.seed = std::strtoul(next().c_str(), nullptr, 10);
    else if (argument == "--only")
      options.only = next();
    else if (argument == "--type")
      options.type = next();
    else if (argument == "--copies")
      options.copies = true;
    else if (argument == "--jumps")
      options.swings = false;
    else if (argument == "--swings")
      options.jumps = false;
    else if (argument == "--list")
      options.lists = true;
    else if (argument == "--save")
      options.save = next();
    else if (argument == "-j")
      options.threads = std::clamp(std::atoi(next().c_str()), 1, 64);
    else if (options.plugin.empty() && argument[0] != '-')
      options.plugin = argument;
    else
      throw ZException(ZString::FromUTF8("Unknown: " + argument + "\n\n" + Usage));
  }
  return options;
}

/// Throws, with all names, for one that is not among them. Empty stands for all.
template <class Items, class Projection = std::identity>
void CheckName(const std::string& name, const Items& items, Projection getName = {}) {
  // Grows only until a name fits, so it holds the whole list just when the loop ends without a
  // match. An empty name returns at the first item.
  std::string names;
  for (const auto& item : items) {
    if (name.empty() || name == std::invoke(getName, item)) return;
    names += std::string("\n  ") + std::invoke(getName, item);
  }
  throw ZException(ZString::FromUTF8("There is no \"" + name + "\", but:" + names));
}

// The seed and the description are kept for each trial because the runner overwrites its
// description in the next one.
struct Trial {
  TrialRunner::Result result;
  unsigned seed;
  std::string description;
};

// Prints one half of a row: the worst value, three lower ranks, and the seed that gave the worst.
// NaN has no place in an order and would break the sorting, so those trials are left out first.
void PrintNumbers(std::vector<Trial>& trials, double TrialRunner::Result::*what) {
  std::vector<Trial*> heard;
  for (Trial& trial : trials)
    if (!std::isnan(trial.result.*what)) heard.push_back(&trial);
  // 34 spaces are as wide as the numbers below (7 + 3 * 6 + 1 + 7 + 1), so the next half stays
  // under its heading.
  if (heard.empty()) return (void)std::printf("%34s", "");
  std::ranges::sort(heard, std::ranges::greater(), [what](const Trial* trial) { return trial->result.*what; });
  // The values fall from the loudest, and the index is rounded down. Of 500 trials, 0.02 gives
  // 0.02 * 499 = 9.98, so heard[9]: about 98 % are no louder.
  const auto at = [&](double share) { return heard[static_cast<size_t>(share * (heard.size() - 1))]->result.*what; };
  std::printf("%7.0f%6.0f%6.0f%6.0f %7u ", at(0), at(0.02), at(0.1), at(0.5), heard[0]->seed);
}

using Move = TrialRunner::Result (TrialRunner::*)(const MovedParameter& parameter, unsigned seed);

// Prints a row for each parameter after all its trials are done. Every thread has a runner to
// itself and writes only its own elements of `trials`, so no lock is needed.
void RunTrials(const char* title, Move move, const Options& options,
               std::vector<std::unique_ptr<TrialRunner>>& runners) {
  std::printf("%-12s %-33s %s\n", title, "  clicks, dB", "  rises, dB");
  std::printf("%-13s%7s%6s%6s%6s%8s %7s%6s%6s%6s%8s\n", "", "worst", "98 %", "90 %", "50 %", "seed", "worst", "98 %",
              "90 %", "50 %", "seed");
  for (const MovedParameter& parameter : GetMovedParameters()) {
    if (!options.only.empty() && options.only != parameter.label) continue;
    if (move == &TrialRunner::Swing && !parameter.swings) continue;
    std::vector<Trial> trials(options.count);
    std::vector<std::thread> threads;
    for (size_t first = 0; first < runners.size(); first++)
      threads.emplace_back([&, first] {
        // With two runners, the first takes trials 0, 2, 4 and the second 1, 3, 5. The seed comes
        // from the trial's number, not from the thread, so -j doesn't change which seeds are
        // tried.
        for (size_t i = first; i < trials.size(); i += runners.size()) {
          const unsigned seed = options.seed + i;
          // Braces are evaluated from left to right, so the trial has run before its description
          // is copied.
          trials[i] = {((*runners[first]).*move)(parameter, seed), seed, runners[first]->description};
        }
      });
    for (std::thread& thread : threads) thread.join();
    if (options.lists)
      for (const Trial& trial : trials)
        std::printf("%u: click %.1f, rise %.1f: %s\n", trial.seed, trial.result.click, trial.result.rise,
                    trial.description.c_str());
    std::printf("%-13s", parameter.label);
    PrintNumbers(trials, &TrialRunner::Result::click);
    PrintNumbers(trials, &TrialRunner::Result::rise);
    std::printf("\n");
    std::fflush(stdout);
  }
}

void Run(const Options& options) {
  // Both names are checked before a plug-in is loaded.
  CheckName(options.only, GetMovedParameters(), &MovedParameter::label);
  CheckName(options.type, GetBandTypes());
  std::vector<std::unique_ptr<TrialRunner>> runners;
  // No more runners than trials: --count 1 loads a single plug-in, whatever -j says.
  for (int i = 0; i < std::min(options.threads, options.count); i++) {
    TrialRunner& runner = *runners.emplace_back(std::make_unique<TrialRunner>(options.plugin));
    runner.type = options.type;
    runner.hasLoudCopies = options.copies;
  }
  if (options.jumps) RunTrials("Jumps of", &TrialRunner::Jump, options, runners);
  if (options.swings) RunTrials("Swings of", &TrialRunner::Swing, options, runners);
  // The rate has to match `Rate` in trial.cpp, at which the sound was made.
  if (!options.save.empty()) WriteWav(options.save, {48000, {runners.back()->sound}});
}

}  // namespace

int main(int count, char** arguments) {
  try {
    const Options options = ReadOptions(count, arguments);
    // std::atoi makes 0 of text without a number, so "--count x" ends here too. Status 2 means
    // wrong usage, 1 a ZException.
    if (options.plugin.empty() || options.count < 1) return std::fputs(Usage, stderr), 2;
    Run(options);
    return 0;
  } catch (const ZException& error) {
    std::fprintf(stderr, "%s\n", error.message.ToUTF8().c_str());
    return 1;
  }
}
