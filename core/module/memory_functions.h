// The memory functions that a host built on the same framework hands to the libraries it loads, so that either side can
// free what the other has allocated. Other binaries read this layout.
#pragma once

#include <cstdint>

struct MemoryFunctions {
  void* (*allocate)(uint64_t size);
  void (*release)(void* block);
  void* (*reallocate)(void* block, uint64_t size);
  void (*reserved[2])();  // nobody calls them
};

/// Ours, on the process's heap. All throw "Out of memory." rather than return null, and releasing null throws too.
/// Reallocating to nothing releases the block and gives null.
extern const MemoryFunctions LibraryMemory;
