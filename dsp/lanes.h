#pragma once

#include <cstring>

// Groups of values for the few loops that the compiler doesn't vectorize by itself: sums, extremes, transforms.
// On processors without vectors of that width the compiler splits them. Only for source files.

#pragma GCC diagnostic ignored "-Wpsabi"  // these types never cross a call that isn't inlined

namespace lanes {

using Float8 = float __attribute__((vector_size(32)));
using Double4 = double __attribute__((vector_size(32)));
using Double2 = double __attribute__((vector_size(16)));

template <class V, class T>
[[gnu::always_inline]] inline V load(const T* s) {
  V v;
  std::memcpy(&v, s, sizeof v);
  return v;
}
template <class V, class T>
[[gnu::always_inline]] inline void store(T* d, const V& v) {
  std::memcpy(d, &v, sizeof v);
}

}  // namespace lanes
