#pragma once

#include <cstdint>

/// Bytes to the console, text as UTF-8. Writes all or answers false.
bool WriteConsole(const void* data, int64_t count);
/// Waits for input. The number of bytes read, 0 at the end, -1 for a failure.
int64_t ReadConsole(void* data, int64_t count);
