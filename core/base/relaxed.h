#pragma once

#include <atomic>

/// An atomic with relaxed memory order, for settings that the host, the editor and the audio thread share. Unlike
/// std::atomic it can be copied.
template <class T>
class ZRelaxed {
 public:
  constexpr ZRelaxed(T value = T()) noexcept : value(value) {}
  ZRelaxed(const ZRelaxed& other) noexcept : value(other.Get()) {}
  ZRelaxed& operator=(const ZRelaxed& other) noexcept { return *this = other.Get(); }
  ZRelaxed& operator=(T next) noexcept {
    value.store(next, std::memory_order_relaxed);
    return *this;
  }
  T Get() const noexcept { return value.load(std::memory_order_relaxed); }
  operator T() const noexcept { return Get(); }

 private:
  std::atomic<T> value;
};
