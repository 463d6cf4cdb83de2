#include <benchmark/benchmark.h>

#include "bench/product/session.h"

namespace {

/// The whole plug-in with seven dynamic bands in blocks of 512 frames, and modulators that move four parameters each.
void ModulatedBands(benchmark::State& state) {
  constexpr int frames = 512;
  Session session(frames);
  session.SwitchDynamicBandsOn();
  for (int i = 0; i < state.range(0); i++) session.SwitchModulatorOn(i, static_cast<ZLFOMode>(state.range(2)));
  session.plugin.MaxLFOBlockSize = static_cast<int>(state.range(1));
  for (auto _ : state) session.Play();
  state.SetItemsProcessed(state.iterations() * frames);
}

/// What stands still, or is off, costs next to nothing.
void Bands(benchmark::State& state) {
  const int frames = static_cast<int>(state.range(1));
  Session session(frames);
  session.SwitchDynamicBandsOn(static_cast<int>(state.range(0)));
  for (auto _ : state) session.Play();
  state.SetItemsProcessed(state.iterations() * frames);
}

}  // namespace

BENCHMARK(ModulatedBands)->ArgNames({"modulators", "step", "mode"})->ArgsProduct({{0, 1, 4}, {32, 256}, {0}});
BENCHMARK(ModulatedBands)->ArgNames({"modulators", "step", "mode"})->ArgsProduct({{4}, {32}, {1, 2, 3, 4}});
BENCHMARK(Bands)->ArgNames({"bands", "block"})->ArgsProduct({{0, 1, 7}, {64, 512}});
