#pragma once

#include <string>
#include <vector>

namespace vst2 {

/// Cuts the names to `length` characters. Some hosts tell parameters apart by their names alone, and would give one the
/// value of another: where the beginning is taken already, a name keeps as much of its end as makes it differ.
///
///     "Harmonics 4", "Harmonics semitones 4", "Harmonics semitones 5"  in 9:  "Harmonics", "Harmoni~4", "Harmoni~5"
std::vector<std::string> ShortenNames(std::vector<std::string> names, size_t length);

}  // namespace vst2
