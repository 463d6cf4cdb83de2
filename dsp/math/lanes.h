#pragma once

#include <cstring>
#include <utility>

// Groups of values for the few loops that the compiler doesn't vectorize by itself: sums, extremes, transforms.
// On processors without vectors of that width the compiler splits them. Only for source files.

#pragma GCC diagnostic ignored "-Wpsabi"  // these types never cross a call that isn't inlined

/// For functions and lambdas that must be compiled for the processor that their caller is compiled for.
#define BRENVIK_INLINED __attribute__((always_inline))

namespace lanes {

using Float4 = float __attribute__((vector_size(16)));
using Float8 = float __attribute__((vector_size(32)));
using Float16 = float __attribute__((vector_size(64)));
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

// The compiler splits shuffles badly. Code that has many is a template over the type of its vectors of floats:
//
//     runInWidth(widest(), [&]<class V>() BRENVIK_INLINED { ... });

template <class V>
constexpr int widthOf = sizeof(V) / sizeof(float);

/// Lane i of the result is lane from(i) of the two vectors, counted through both.
template <auto from, class V>
[[gnu::always_inline]] inline V shuffle(const V& a, const V& b) {
  const auto pick = [&]<int... i>(std::integer_sequence<int, i...>) BRENVIK_INLINED {
    return __builtin_shufflevector(a, b, from(i)...);
  };
  return pick(std::make_integer_sequence<int, widthOf<V>>());
}

/// How many floats this processor's vectors hold: 4, 8 or 16.
inline int widest() {
  __builtin_cpu_init();  // constructors of static objects may ask
  return __builtin_cpu_supports("x86-64-v4") ? 16 : __builtin_cpu_supports("x86-64-v3") ? 8 : 4;
}

template <class Job>
[[gnu::target("arch=x86-64-v4")]] auto runInSixteens(const Job& job) {
  return job.template operator()<Float16>();
}
template <class Job>
[[gnu::target("arch=x86-64-v3")]] auto runInEights(const Job& job) {
  return job.template operator()<Float8>();
}
/// The width is not above the widest.
template <class Job>
auto runInWidth(int width, const Job& job) {
  return width == 16 ? runInSixteens(job) : width == 8 ? runInEights(job) : job.template operator()<Float4>();
}

}  // namespace lanes
