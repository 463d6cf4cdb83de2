#pragma once

#include <new>
#include <utility>

/// A static object whose destructor never runs: it is immune to static destruction order and leaves no exit handler
/// behind when the library is unloaded. Only for types that hold no operating-system resources.
///
///     static NeverDestroyed<ZLock> lock;
template <class T>
class NeverDestroyed {
 public:
  template <class... Arguments>
  explicit NeverDestroyed(Arguments&&... arguments) {
    new (storage) T(std::forward<Arguments>(arguments)...);
  }
  NeverDestroyed(const NeverDestroyed&) = delete;
  NeverDestroyed& operator=(const NeverDestroyed&) = delete;

  T& operator*() { return *std::launder(reinterpret_cast<T*>(storage)); }
  T* operator->() { return &**this; }

 private:
  alignas(T) unsigned char storage[sizeof(T)];
};
