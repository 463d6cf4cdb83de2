// The system finds memory for a page only when it is first used. The one who uses it waits, which can take the audio
// thread longer than a short block. These do it ahead.
#pragma once

#include <cstddef>

/// For the code of the binary that holds this function: our library, or the program that it was linked into.
void LoadOwnCode();
/// Keeps what the bytes hold. Other threads may use them meanwhile.
void LoadMemory(void* start, size_t size);
