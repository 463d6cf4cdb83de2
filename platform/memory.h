#pragma once

#include <cstddef>

/// Has the system find memory for these bytes now, and keeps what they hold. Otherwise the first access to each page
/// waits for it, which can take the audio thread longer than a short block. Other threads may use them meanwhile.
void LoadMemory(void* start, size_t size);
