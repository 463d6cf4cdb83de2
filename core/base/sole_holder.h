#pragma once

#include <memory>

/// The copy-on-write test: true when nobody else shares the object, so that it may be changed in place.
template <class T>
bool IsSoleHolder(const std::shared_ptr<T>& pointer) {
  if (pointer.use_count() > 1) return false;
  // use_count() is a relaxed load. Copying the pointer synchronizes with the threads that have released theirs.
  const std::shared_ptr<T> again = pointer;
  return true;
}
