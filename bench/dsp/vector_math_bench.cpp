/*
 * Times the vector math routines on 1024 floats, with plain loops over the C library's log and exp
 * for comparison. Each benchmark passes its operation to Run, which prepares the input and owns
 * the timed loop, so results differ only by the operation.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"
#include "tests/dsp/signals.h"

namespace {

template <class Function>
void Run(benchmark::State& state, const Function& function) {
  constexpr int n = 1024;
  std::vector<float> in = Noise(n), x(n);
  // Makes each input at least 0.001, since log needs positive numbers.
  for (float& v : in) v = std::abs(v) + 1e-3f;
  for (auto _ : state) {
    // Some operations write in place. Without a fresh copy, repeated scaling by 0.9 would fade
    // towards zero and repeated exp would overflow. The copy is included in every result.
    std::copy(in.begin(), in.end(), x.begin());
    function(x.data(), n);
    benchmark::DoNotOptimize(x.data());
    benchmark::ClobberMemory();
  }
}

void Log(benchmark::State& state) {
  Run(state, vec::log);
}
void Exp(benchmark::State& state) {
  Run(state, vec::exp);
}
void LogOfTheCLibrary(benchmark::State& state) {
  Run(state, [](float* x, int n) {
    for (int i = 0; i < n; ++i) x[i] = std::log(x[i]);
  });
}
void ExpOfTheCLibrary(benchmark::State& state) {
  Run(state, [](float* x, int n) {
    for (int i = 0; i < n; ++i) x[i] = std::exp(x[i]);
  });
}
BENCHMARK(Log);
BENCHMARK(LogOfTheCLibrary);
BENCHMARK(Exp);
BENCHMARK(ExpOfTheCLibrary);

void Scale(benchmark::State& state) {
  Run(state, [](float* x, int n) { vec::scale(x, 0.9f, n); });
}
void Sum(benchmark::State& state) {
  // The sum is handed to DoNotOptimize because an unused result would let the compiler drop the
  // call.
  Run(state, [](float* x, int n) { benchmark::DoNotOptimize(vec::sum(x, n)); });
}
void Dot(benchmark::State& state) {
  Run(state, [](float* x, int n) { benchmark::DoNotOptimize(vec::dot(x, x, n)); });
}
void MaxAbs(benchmark::State& state) {
  Run(state, [](float* x, int n) { benchmark::DoNotOptimize(vec::maxAbs(x, n)); });
}
void MaximumAt(benchmark::State& state) {
  Run(state, [](float* x, int n) { benchmark::DoNotOptimize(vec::maximumAt(x, n)); });
}
void Phases(benchmark::State& state) {
  // The results go to a buffer of their own, and the count is 512 here, not the 1024 that Run
  // passes.
  std::vector<float> phases(512);
  Run(state, [&](float* x, int) {
    vec::phases(phases.data(), x, 512);
    benchmark::DoNotOptimize(phases.data());
  });
}
BENCHMARK(Scale);
BENCHMARK(Sum);
BENCHMARK(Dot);
BENCHMARK(MaxAbs);
BENCHMARK(MaximumAt);
BENCHMARK(Phases);

}  // namespace
