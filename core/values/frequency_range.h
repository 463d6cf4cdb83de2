#pragma once

// What people hear, 20 Hz to 20 kHz, as decimal logarithms of hertz: the range of displays and of most settings.

constexpr double LowestLogFrequency = 1.3010299956639813;
constexpr double HighestLogFrequency = 4.301029995663981;
