// The arguments of a call between two libraries of this framework. Other binaries read this layout.
#pragma once

#include <cstdint>

struct ArgumentSlot {
  uint32_t kind = 0;  // 0 empty, 1 a plain value or a borrowed pointer
  uint64_t value = 0;

  static ArgumentSlot Borrowing(const void* pointer) { return {1, reinterpret_cast<uintptr_t>(pointer)}; }
  template <class T>
  T* AsPointer() const {
    return reinterpret_cast<T*>(static_cast<uintptr_t>(value));
  }
};

struct ArgumentRecord {
  ArgumentSlot slots[4];
};
