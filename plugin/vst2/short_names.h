#pragma once

#include <string>
#include <vector>

namespace vst2 {

/// Shortens the names to `length` characters, by leaving out and abbreviating what is easiest to do without. Some hosts
/// tell parameters apart by their names alone, and would give one the value of another: a name that is still too long,
/// or the same as another, is cut and keeps as much of its end as makes it differ.
///
///     in 24:  "Equalizer band 4 - Harmonics semitones 4"       "EQ 4 Harmonics semitones"
///     in 9:   "Harmonics 4", "Harmonics 5", "Harmonics 15"     "Harmonics", "Harmoni~5", "Harmon~15"
std::vector<std::string> ShortenNames(std::vector<std::string> names, size_t length);

}  // namespace vst2
