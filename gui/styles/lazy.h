#pragma once

#include <functional>
#include <optional>

/// A value that is made when it is first asked for. Its address stays the same from then on, also when another ZLazy
/// is moved into this one: controls keep pointers to a style's icons, fonts and cursors while the style is reloaded.
template <class T>
class ZLazy {
 public:
  ZLazy() = default;
  explicit ZLazy(std::function<T()> make) : make(std::move(make)) {}
  ZLazy(ZLazy&&) = default;
  ZLazy& operator=(ZLazy&& other) {
    if (value) other.Get();
    if (other.value) value = std::move(*other.value);
    make = std::move(other.make);
    return *this;
  }

  T& Get() {
    if (!value) value = make ? make() : T();
    return *value;
  }

 private:
  std::function<T()> make;
  std::optional<T> value;
};
