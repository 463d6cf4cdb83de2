#pragma once

#include <cstring>
#include <utility>

// SIMD vector types for the few loops that the compiler doesn't auto-vectorize: sums, extremes, FFTs. On CPUs with
// narrower registers the compiler splits the vectors. Include this only in source files.

#pragma GCC diagnostic ignored "-Wpsabi"  // these types never cross a call that isn't inlined

/// For functions and lambdas that must be compiled with the instruction set of their caller.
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

// The compiler splits shuffles badly, so shuffle-heavy code is a template over its SIMD vector type:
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

/// The CPU's SIMD width in floats: 4 (SSE2), 8 (AVX2) or 16 (AVX-512).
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
/// Runs the job with the given SIMD width, which must not exceed widest().
template <class Job>
auto runInWidth(int width, const Job& job) {
  return width == 16 ? runInSixteens(job) : width == 8 ? runInEights(job) : job.template operator()<Float4>();
}

}  // namespace lanes
