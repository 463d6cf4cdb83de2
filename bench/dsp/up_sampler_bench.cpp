/*
 * Times a round trip through the oversampler for factors 2 to 4, each with high quality on and
 * off.
 */
#include <benchmark/benchmark.h>

#include "dsp/filters/up_sampler.h"
#include "tests/dsp/signals.h"

namespace {

/// Factor; high quality. Up and down again, 512 host samples of one channel at 44.1 kHz.
void UpAndDown(benchmark::State& state) {
  constexpr int n = 512;
  ZProcessingState channel;
  channel.Setup(int(state.range(0)), 44100, state.range(1) != 0, n);
  std::vector<float> x = Noise(n);
  for (auto _ : state) {
    channel.UpSample(x.data(), n);
    // Stands where an effect would process the raised rate: 512 * 4 = 2048 samples at factor 4.
    std::copy_n(channel.Input(), n * state.range(0), channel.Output());
    channel.DownSample(x.data(), n, false);
    benchmark::DoNotOptimize(x.data());
    benchmark::ClobberMemory();
  }
  // Seconds of sound divided by seconds spent, then inverted: 11.6 s of sound handled in 0.116 s
  // shows 0.01.
  state.counters["of realtime"] = benchmark::Counter(double(state.iterations()) * n / 44100,
                                                     benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK(UpAndDown)->ArgsProduct({{2, 3, 4}, {1, 0}});

}  // namespace
