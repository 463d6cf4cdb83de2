#pragma once

#include <memory>

#include "core/values/value.h"

/// The value that a control edits: owned when given as a unique_ptr, else borrowed from somebody who outlives the
/// control. May be empty.
class ZValueHolder {
 public:
  ZValueHolder(ZValue* borrowed = nullptr) : value(borrowed) {}
  ZValueHolder(ZValue& borrowed) : value(&borrowed) {}
  template <class V>
  ZValueHolder(std::unique_ptr<V> given) : value(given.get()), owned(std::move(given)) {}

  /// Like an assignment, but borrowing the value that this holder owns does not delete it.
  void Assign(ZValueHolder next) {
    if (next.value != value || next.owned) *this = std::move(next);
  }

  ZValue* Get() const { return value; }
  ZValue* operator->() const { return value; }
  ZValue& operator*() const { return *value; }
  explicit operator bool() const { return value != nullptr; }
  bool IsOwned() const { return owned != nullptr; }

 private:
  ZValue* value;
  std::unique_ptr<ZValue> owned;
};
