#pragma once

#include <cstdint>

// Standard input and standard output.

/// Writes to standard output; text is UTF-8. Returns false unless all bytes were written.
bool WriteConsole(const void* data, int64_t count);
/// Waits for input. The number of bytes read, 0 at the end, -1 for a failure.
int64_t ReadConsole(void* data, int64_t count);
