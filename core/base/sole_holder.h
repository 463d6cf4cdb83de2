#pragma once

#include <memory>

/// Whether nobody else holds the object, so that it may be changed in place.
template <class T>
bool IsSoleHolder(const std::shared_ptr<T>& pointer) {
  if (pointer.use_count() > 1) return false;
  // The count alone says nothing of what others did before they let go. Taking part in the counting once more does.
  const std::shared_ptr<T> again = pointer;
  return true;
}
