// How the menu of a value with many items is laid out.
#pragma once

#include <vector>

#include "core/base/string.h"

/// Splits item texts into rows by their first word: "Sine 1" to "Sine 8", then "Saw 1" to "Saw 8". Each run of equal
/// first words gets a row, and the single items between two runs share one. Returns the index at which each row begins.
/// Empty when a plain list serves better: fewer than 20 items, or no run of five.
std::vector<int> GroupValueMenuRows(const std::vector<ZString>& texts);
