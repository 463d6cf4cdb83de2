#include "platform/memory.h"

#include <sys/mman.h>

#include <cstdint>

void LoadMemory(void* start, size_t size) {
  constexpr uintptr_t PageSize = 4096;
  const auto first = reinterpret_cast<uintptr_t>(start), page = first / PageSize * PageSize;
  // Older systems refuse it, and then find the pages as they are used.
  madvise(reinterpret_cast<void*>(page), first + size - page, MADV_POPULATE_WRITE);
}
