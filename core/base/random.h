#pragma once

#include <cstdint>

// The global pseudo-random generator, a linear congruential one: state * 214013 + 2531011, of which the upper half is
// the result. Any thread.

/// 0 to 32767.
int NextRandom();
/// The same as a fraction: 0 to 1, both included.
double NextRandom01();
/// With one bit more: 0 to 65535.
uint32_t NextRandomWord();
/// For tests and for repeatable results.
void SetRandomState(uint32_t state);

/// A 64-bit seed for an object with a sequence of its own. Any thread.
uint64_t NextSeed();
