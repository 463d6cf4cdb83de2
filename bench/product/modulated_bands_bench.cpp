#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>

#include "bench/product/session.h"

namespace {

/// Plays the bands with and without modulators by turns, so that both meet the same machine. "modulators / bands" is
/// what the modulators add to a block, in units of that block without them.
void CompareWithStillBands(benchmark::State& state, int frames, const std::function<void(Session&)>& modulate) {
  using Clock = std::chrono::steady_clock;
  const int blocks = 16000 / frames;                           // a turn is a syllable
  Session still(frames, MakeVoice), moved(frames, MakeVoice);  // noise has no pitch to follow
  still.SwitchDynamicBandsOn();
  moved.SwitchDynamicBandsOn();
  modulate(moved);
  const auto play = [blocks](Session& session) {
    const auto start = Clock::now();
    for (int i = 0; i < blocks; i++) session.Play();
    return std::chrono::duration<double, std::micro>(Clock::now() - start).count() / blocks;
  };
  std::vector<double> stillTimes, movedTimes;
  for (auto _ : state) {
    stillTimes.push_back(play(still));
    movedTimes.push_back(play(moved));
  }
  const auto median = [](std::vector<double>& times) {
    std::ranges::sort(times);
    return times[times.size() / 2];
  };
  const double bands = median(stillTimes), modulators = median(movedTimes) - bands;
  state.counters["bands µs"] = bands;
  state.counters["modulators µs"] = modulators;
  state.counters["modulators / bands"] = modulators / bands;
}

/// Four modulators of one mode.
void CostOfModes(benchmark::State& state) {
  const auto mode = static_cast<ZLFOMode>(state.range(0));
  state.SetLabel(EnumText(mode).ToUTF8());
  CompareWithStillBands(state, static_cast<int>(state.range(1)), [&](Session& session) {
    for (int i = 0; i < 4; i++) session.SwitchModulatorOn(i, mode);
  });
}

/// Sixteen targets: the first setting of all seven bands, then the second one, and two of the third.
void CostOfTargets(benchmark::State& state, const char* first, const char* second, const char* third) {
  CompareWithStillBands(state, 512, [&](Session& session) {
    const char* const settings[] = {first, second, third};
    const auto target = [&](int n) { return session.Find(settings[n / 7], n % 7 + 1); };
    for (int i = 0; i < 4; i++)
      session.SwitchModulatorOn(i, ZLFOMode::Normal, {target(i), target(i + 4), target(i + 8), target(i + 12)});
  });
}

/// The whole plug-in with seven dynamic bands in blocks of 512 frames, and modulators that move four parameters each.
void ModulatedBands(benchmark::State& state) {
  constexpr int frames = 512;
  Session session(frames);
  session.SwitchDynamicBandsOn();
  for (int i = 0; i < state.range(0); i++) session.SwitchModulatorOn(i);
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

BENCHMARK(CostOfModes)->ArgNames({"mode", "block"})->ArgsProduct({{0, 1, 2, 3, 4}, {512, 64}});
BENCHMARK_CAPTURE(CostOfTargets, gains, "Gain", "Dynamics", "Frequency");
BENCHMARK_CAPTURE(CostOfTargets, places, "Frequency", "Q", "Gain");
BENCHMARK_CAPTURE(CostOfTargets, thresholds, "Threshold", "Attack", "Gain");
BENCHMARK_CAPTURE(CostOfTargets, times, "Attack", "Release", "Threshold");
BENCHMARK(ModulatedBands)->ArgNames({"modulators", "step"})->ArgsProduct({{0, 1, 4}, {32, 256}});
BENCHMARK(Bands)->ArgNames({"bands", "block"})->ArgsProduct({{0, 1, 7}, {64, 512}});
