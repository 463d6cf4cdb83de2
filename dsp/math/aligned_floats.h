#pragma once

#include <new>
#include <vector>

/// Allocates on cache-line boundaries, so that no SIMD load straddles two cache lines.
template <class T>
struct ZCacheLineAllocator {
  using value_type = T;
  static constexpr std::align_val_t Line{64};

  ZCacheLineAllocator() = default;
  template <class Other>
  explicit ZCacheLineAllocator(const ZCacheLineAllocator<Other>&) {}

  T* allocate(std::size_t count) { return static_cast<T*>(::operator new(count * sizeof(T), Line)); }
  void deallocate(T* memory, std::size_t) { ::operator delete(memory, Line); }
  bool operator==(const ZCacheLineAllocator&) const = default;
};

using ZAlignedFloats = std::vector<float, ZCacheLineAllocator<float>>;
