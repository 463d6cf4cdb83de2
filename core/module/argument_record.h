// The arguments of a call between two libraries of this framework. Other binaries read this layout.
#pragma once

#include <cstdint>
#include <memory>

/// What a record can own. The destructor is the first virtual function, so that either library can delete it.
class ArgumentObject {
 public:
  virtual ~ArgumentObject() = default;
};

struct ArgumentSlot {
  uint32_t kind = 0;  // 0 empty, 1 a plain value or a borrowed pointer, 2 an ArgumentObject that the record deletes
  uint64_t value = 0;

  static ArgumentSlot Borrowing(const void* pointer) { return {1, reinterpret_cast<uintptr_t>(pointer)}; }
  static ArgumentSlot Owning(std::unique_ptr<ArgumentObject> object) {
    return {2, reinterpret_cast<uintptr_t>(object.release())};
  }
  template <class T>
  T* AsPointer() const {
    return reinterpret_cast<T*>(static_cast<uintptr_t>(value));
  }
};

/// Deletes the objects that it owns, also those that a service has put there.
struct ArgumentRecord {
  ArgumentSlot slots[4];

  struct NotCopied {
    NotCopied() = default;
    NotCopied(const NotCopied&) = delete;
    NotCopied& operator=(const NotCopied&) = delete;
  };
  [[no_unique_address]] NotCopied notCopied = {};

  ~ArgumentRecord() {
    for (int i = 3; i >= 0; i--) {
      if (slots[i].kind != 2 || slots[i].value == 0) continue;
      slots[i].kind = 0;
      delete slots[i].AsPointer<ArgumentObject>();
    }
  }
};
static_assert(sizeof(ArgumentRecord) == 4 * sizeof(ArgumentSlot));
