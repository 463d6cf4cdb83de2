/*
 * Times the equalizer in two ways: Equalize sends noise through a number of bands, while MoveBand
 * only recomputes filters after a change of frequency. Both set the bands first, then call
 * SetProcessing and UpdateFilters before the loop.
 */
#include <benchmark/benchmark.h>

#include <random>

#include "dsp/math/flush_denormals.h"
#include "product/dynamic_eq.h"

namespace {

/// Stereo noise through `bands` peaks, in blocks of `frames`.
void Equalize(benchmark::State& state, double depth, double release) {
  const int bands = static_cast<int>(state.range(0)), frames = static_cast<int>(state.range(1));
  const double hertz[] = {60, 150, 400, 1000, 2500, 6000, 12000};
  ZDynamicEqProcessor equalizer;
  for (int i = 0; i < 7; i++) {
    BandPoint& band = equalizer.GetBands()[i];
    // All seven get their settings, but only the first `bands` are on.
    band.Enabled = i < bands;
    band.Type = 0;
    // Frequencies are logarithms to base 10: 1000 Hz is stored as 3.
    band.Frequency = std::log10(hertz[i]);
    band.Gain = i % 2 ? 6 : -6;
    band.DynamicsDepth = depth;
    // One argument serves as both attack and release.
    band.DynamicsAttack = release;
    band.DynamicsRelease = release;
    band.DynamicsThreshold = 0.06;
  }
  equalizer.SetProcessing(48000, 2);
  equalizer.UpdateFilters();

  std::mt19937 random(1);
  std::uniform_real_distribution<float> noise(-0.5f, 0.5f);
  std::vector<float> in(frames), left, right;
  for (float& sample : in) sample = noise(random);
  float* out[2];
  const FlushDenormals flush;
  for (auto _ : state) {
    // The bands work in place, so both channels are refilled. The pointers are taken afterwards,
    // as the first assignment allocates the memory.
    left = right = in;
    out[0] = left.data(), out[1] = right.data();
    equalizer.ProcessBands(nullptr, out, frames);
  }
  state.SetItemsProcessed(state.iterations() * frames);
}

/// A modulator moves the frequency of one band: what a step costs before any sound is made.
void MoveBand(benchmark::State& state) {
  ZDynamicEqProcessor equalizer;
  for (BandPoint& band : equalizer.GetBands()) {
    band.Enabled = true;
    band.Gain = 6;
    band.HarmonicsDepth = state.range(0) ? 0.9 : 0;
  }
  equalizer.SetProcessing(48000, 2);
  equalizer.UpdateFilters();
  double position = 2;
  for (auto _ : state) {
    // Climbs from 2 to 3, which is 100 to 1000 Hz, in about 10000 steps and starts over, so that
    // each update meets a new frequency.
    equalizer.GetBands()[3].Frequency = position = position < 3 ? position + 1e-4 : 2;
    equalizer.UpdateFilters();
  }
}
BENCHMARK(MoveBand)->Arg(0)->Arg(1);

const std::vector<std::vector<int64_t>> sizes{{1, 3, 7}, {64, 512}};
BENCHMARK_CAPTURE(Equalize, Static, 0, 0)->ArgsProduct(sizes);
BENCHMARK_CAPTURE(Equalize, Dynamic, -12, 0.01)->ArgsProduct(sizes);
BENCHMARK_CAPTURE(Equalize, AutomaticTimes, -12, 0)->ArgsProduct(sizes);

}  // namespace
