/*
 * Has the kernel provide pages ahead of their use, so that later accesses do not fault one by one:
 * for reading in the segment that holds this code, for writing in a given range.
 */
#include "platform/memory.h"

#include <link.h>
#include <sys/mman.h>

#include <cstdint>
#include <span>

namespace {

void LoadPages(uintptr_t start, uintptr_t end, int advice) {
  constexpr uintptr_t PageSize = 4096;
  // madvise takes only a start on a page boundary: 0x12345 becomes 0x12000, and the length grows
  // by 0x345 to keep the end.
  const uintptr_t firstPage = start / PageSize * PageSize;
  // Older systems refuse it, and then find the pages as they are used.
  madvise(reinterpret_cast<void*>(firstPage), end - firstPage, advice);
}

}  // namespace

void LoadOwnCode() {
  const auto loadIfOwn = [](dl_phdr_info* module, size_t, void*) {
    const auto here = reinterpret_cast<uintptr_t>(&LoadOwnCode);
    for (const ElfW(Phdr) & segment : std::span(module->dlpi_phdr, module->dlpi_phnum)) {
      const uintptr_t start = module->dlpi_addr + segment.p_vaddr, end = start + segment.p_memsz;
      if (segment.p_type != PT_LOAD || here < start || here >= end) continue;
      LoadPages(start, end, MADV_POPULATE_READ);
      // A value other than 0 ends the iteration, as the segment around LoadOwnCode is found.
      return 1;
    }
    return 0;
  };
  dl_iterate_phdr(loadIfOwn, nullptr);
}

void LoadMemory(void* start, size_t size) {
  const auto first = reinterpret_cast<uintptr_t>(start);
  LoadPages(first, first + size, MADV_POPULATE_WRITE);
}
