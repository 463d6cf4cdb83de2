/*
 * Times the real FFT in both directions over a range of sizes, and KissFFT's forward transform on
 * the same sizes where its header is found. Plans and noise are made before the loop.
 */
#include <benchmark/benchmark.h>

#include "dsp/math/real_fft.h"
#include "tests/dsp/signals.h"

#if __has_include(<kiss_fftr.h>)
#include <kiss_fftr.h>
#endif

namespace {

void Sizes(benchmark::internal::Benchmark* b) {
  b->RangeMultiplier(2)->Range(512, 16384)->Arg(262144);
}

void Transform(benchmark::State& state, bool isInverse) {
  const int n = int(state.range(0));
  vec::RealFFT fft(n);
  const std::vector<float> in = Noise(n);
  std::vector<float> x(n);
  for (auto _ : state) {
    // The transform overwrites its buffer, so the input is copied back in each round. The copy is
    // timed; KissFFT writes to a separate output and needs none.
    std::copy(in.begin(), in.end(), x.begin());
    isInverse ? fft.inverse(x.data()) : fft.forward(x.data());
    benchmark::DoNotOptimize(x.data());
    benchmark::ClobberMemory();
  }
}
BENCHMARK_CAPTURE(Transform, forward, false)->Apply(Sizes);
BENCHMARK_CAPTURE(Transform, inverse, true)->Apply(Sizes);

#ifdef KISS_FTR_H
void KissFFT(benchmark::State& state) {
  const int n = int(state.range(0));
  const kiss_fftr_cfg plan = kiss_fftr_alloc(n, 0, nullptr, nullptr);
  const std::vector<float> in = Noise(n);
  // A real input of n samples has n / 2 + 1 distinct bins, 257 for 512.
  std::vector<kiss_fft_cpx> out(n / 2 + 1);
  for (auto _ : state) {
    kiss_fftr(plan, in.data(), out.data());
    benchmark::DoNotOptimize(out.data());
    benchmark::ClobberMemory();
  }
  kiss_fftr_free(plan);
}
BENCHMARK(KissFFT)->Apply(Sizes);
#endif

}  // namespace
