#pragma once

#include <span>

/// The index i of the interval from number i to number i + 1 that holds `value`, of numbers sorted upwards.
/// Values outside belong to the first or the last interval. -1 for fewer than two numbers.
int FindInterval(std::span<const double> numbers, double value);
