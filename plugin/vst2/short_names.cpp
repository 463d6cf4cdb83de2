/*
 * Makes a list of names fit a length while keeping them distinct. Each name first goes through
 * Shorten, which applies wording rules and stops at the first row that makes it fit. Names that
 * are still too long or already taken are then cut, with a "~" before what is kept of their end.
 */
#include "plugin/vst2/short_names.h"

#include <unordered_set>

namespace vst2 {
namespace {

struct Abbreviation {
  std::string_view text, by;
};

constexpr std::string_view Band = "Equalizer band ";

constexpr Abbreviation Always[] = {
    {Band, "EQ "},
    {"MultiParameter ", "Multi "},
    {"MIDI controllers - ", ""},
    {"MIDI note controllers - ", ""},
    {"Note controller", "Note ctrl"},
    {"Shape - Transformations", "Shaping"},
    {"Shape - Step sequencer", "Steps"},
};

/// Row by row, until the name fits.
const std::vector<Abbreviation> IfTooLong[] = {
    {{" - ", " "}},
    {{"Parameter", "Param"}},
    {{"Randomizer", "Random"}, {"Envelope", "Env"}, {"Follower", "Foll"}},
    {{"Pitch Shift", "Shift"}, {"Pitch Auto-tune", "Auto-tune"}},
    {{" frequency", ""}, {"Detection ", ""}},
    {{"recognized", "recog."}, {"modulation", "mod"}, {"Interval size", "Interval"}, {"Stabilization", "Stability"}},
};

void Abbreviate(std::string& name, const Abbreviation& rule) {
  // The search goes on behind the replacement, so a rule cannot match its own output and loop.
  for (size_t at = 0; (at = name.find(rule.text, at)) != std::string::npos; at += rule.by.size())
    name.replace(at, rule.text.size(), rule.by);
}

/// "Equalizer band 4 - Gain 4" tells the band twice.
void LeaveOutSecondBandNumber(std::string& name) {
  if (!name.starts_with(Band)) return;
  const std::string number = name.substr(Band.size(), name.find(' ', Band.size()) - Band.size());
  if (name.ends_with(" " + number)) name.resize(name.size() - number.size() - 1);
}

std::string Shorten(std::string name, size_t length) {
  // Must come first: the rules of Always replace the prefix that it looks for.
  LeaveOutSecondBandNumber(name);
  for (const Abbreviation& rule : Always) Abbreviate(name, rule);
  for (const auto& row : IfTooLong) {
    if (name.size() <= length) break;
    for (const Abbreviation& rule : row) Abbreviate(name, rule);
  }
  return name;
}

}  // namespace

std::vector<std::string> ShortenNames(std::vector<std::string> names, size_t length) {
  std::unordered_set<std::string> taken;
  std::vector<std::string*> unfit;
  for (std::string& name : names) {
    name = Shorten(std::move(name), length);
    // Fitting names claim their place in this pass, so no later cut can take one.
    if (name.size() > length || !taken.insert(name).second) unfit.push_back(&name);
  }
  for (std::string* const name : unfit) {
    std::string cut = name->substr(0, length);
    // In 9, "Harmonics 15" tries "Harmonics", "Harmoni~5", then "Harmon~15": each round trades one
    // more character of the front for one of the end.
    for (size_t end = 1; !taken.insert(cut).second && end < length; end++)
      cut = name->substr(0, length - 1 - end) + "~" + name->substr(name->size() - std::min(end, name->size()));
    *name = cut;
  }
  return names;
}

}  // namespace vst2
