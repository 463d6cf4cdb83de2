/*
 * Times three stages of the spectral analyzer on a fixed two-tone signal: taking in blocks of
 * input, analyzing a whole signal in one call, and reading out a spectrum. Each benchmark sets its
 * options first, then calls Update, and only then hands over samples. Results of the analysis
 * collect in a BlockProcessorSet, either one that the benchmark registers with AddConsumer or the
 * analyzer's own display set.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "dsp/analysis/advanced_analyzer.h"

namespace {

// The two sines add up to at most 1.5, so after halving the samples stay within 0.75 of zero.
std::vector<float> Chord(int count) {
  std::vector<float> samples(count);
  for (int i = 0; i < count; i++) samples[i] = float(std::sin(i * 0.0131) + 0.5 * std::sin(i * 0.312)) / 2;
  return samples;
}

// What the audio thread pays for the display and a capture of stereo sound, with default settings. The argument is the
// block size.
void FeedAnalyzer(benchmark::State& bench) {
  constexpr int total = 65536;
  const int frames = int(bench.range(0));
  ZSpectralAnalyzerAdvanced analyzer;
  BlockProcessorSet capture;
  analyzer.AddConsumer(capture, BlockProcessorKind::AverageInfinite);
  analyzer.displayAttached = true;
  analyzer.Update();
  const std::vector<float> chord = Chord(total);
  for (auto _ : bench) {
    // The block sizes are 16, 64, 512 and 1024. Each divides 65536, so the last block ends exactly
    // at the end of the chord.
    for (int i = 0; i < total; i += frames) {
      const float* const channels[] = {chord.data() + i, chord.data() + i};
      benchmark::DoNotOptimize(analyzer.FeedAnalyzerInput(channels, frames, 2));
      benchmark::DoNotOptimize(analyzer.FeedAnalysisInput(channels, frames, 2, capture));
    }
    // Process runs once per 65536 samples with the clock stopped, which leaves only the two
    // feeding calls in the result.
    bench.PauseTiming();
    analyzer.Process();
    bench.ResumeTiming();
  }
  bench.SetItemsProcessed(bench.iterations() * total);
}
BENCHMARK(FeedAnalyzer)->RangeMultiplier(8)->Range(16, 1024);

// What the worker pays for a signal. The argument is the power of the block size; 0: five levels of resolution.
void AnalyzeSound(benchmark::State& bench) {
  constexpr int total = 65536;
  ZSpectralAnalyzerAdvanced analyzer;
  BlockProcessorSet set;
  analyzer.AddConsumer(set, BlockProcessorKind::AverageInfinite);
  analyzer.superResolution = bench.range(0) == 0;
  // With argument 0 the block size keeps its default and superResolution is on instead.
  if (bench.range(0) > 0) analyzer.blockSizePower = int(bench.range(0));
  analyzer.Update();
  const std::vector<float> chord = Chord(total);
  const float* const channels[] = {chord.data(), chord.data()};
  for (auto _ : bench) analyzer.AnalyzeChannels(channels, total, 2, set);
  bench.SetItemsProcessed(bench.iterations() * total);
}
BENCHMARK(AnalyzeSound)->Arg(0)->Arg(10)->Arg(12)->Arg(18);

void GetSpectrum(benchmark::State& bench) {
  ZSpectralAnalyzerAdvanced analyzer;
  analyzer.displayAttached = true;
  analyzer.Update();
  const std::vector<float> chord = Chord(65536);
  const float* const channels[] = {chord.data()};
  // Feeding and processing happen once before the loop, so the rounds read a set that no longer
  // changes.
  analyzer.FeedAnalyzerInput(channels, 65536, 1);
  analyzer.Process();
  Spectrum spectrum;
  for (auto _ : bench) {
    analyzer.GetSpectrum(analyzer.GetDisplaySet(), spectrum, BlockProcessorKind::Average);
    benchmark::DoNotOptimize(spectrum);
  }
}
BENCHMARK(GetSpectrum);

}  // namespace
