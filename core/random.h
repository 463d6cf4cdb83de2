#pragma once

#include <cstdint>

/// The system's pseudo-random numbers, 0 to 32767. Any thread.
/// The state steps as state * 214013 + 2531011; the result is the new state shifted right by 16 bits.
int NextRandom();
/// The whole new 32-bit state, for callers that test single bits.
uint32_t NextRandomState();
/// For tests and for repeatable results.
void SetRandomState(uint32_t state);

/// A 64-bit seed for an object with a sequence of its own. Any thread.
uint64_t NextSeed();
