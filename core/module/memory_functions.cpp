/*
 * Wraps the C heap in functions that throw on failure and gathers them in one constant table.
 */
#include "core/module/memory_functions.h"

#include <cstdlib>

#include "core/base/exception.h"

namespace {

void* OrThrow(void* block) {
  if (!block) throw ZException(Translate("Out of memory."));
  return block;
}

void* Allocate(uint64_t size) {
  // malloc may answer a size of 0 with null, which OrThrow would take for exhausted memory.
  return OrThrow(std::malloc(size > 0 ? size : 1));
}

void Release(void* block) {
  if (!block) throw ZException("NULL cannot be released.");
  std::free(block);
}

void* Reallocate(void* block, uint64_t size) {
  if (size > 0) return OrThrow(std::realloc(block, size));
  if (block) Release(block);
  return nullptr;
}

void DoNothing() {}

}  // namespace

constinit const MemoryFunctions LibraryMemory{Allocate, Release, Reallocate, {DoNothing, DoNothing}};
