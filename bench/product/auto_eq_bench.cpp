/*
 * Times the steps of an automatic equalizer apart from each other: preparing the fit context,
 * fitting bands to a curve, and analysing a sound file. Whatever a step needs beforehand is made
 * outside its timed loop.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <filesystem>

#include "product/analysis_files.h"
#include "product/auto_eq_fit.h"
#include "tests/audio/file_bytes.h"
#include "tests/dsp/signals.h"
#include "tests/support/temporary_folder.h"

namespace {

void BuildCatalogue(benchmark::State& state) {
  for (auto _ : state) {
    // A new context each time, so that no round profits from the one before.
    FilterFitContext context;
    context.Prepare(48000);
    benchmark::DoNotOptimize(&context);
  }
}
BENCHMARK(BuildCatalogue)->Unit(benchmark::kMillisecond);

/// Four bands for one curve.
void FitBands(benchmark::State& state) {
  FilterFitContext context;
  context.Prepare(48000);
  Spectrum curve;
  // A wave between -6 and 6 that repeats about every 628 bins.
  for (int i = 0; i < SpectrumBins; i++) curve[i] = float(6 * std::sin(i * 0.01));
  for (auto _ : state) {
    // FindNext uses a fitter up, so each round needs its own.
    BandFitter fitter(context, curve, {.algorithm = ZFAAlgorithm(state.range(0))});
    while (fitter.FindNext()) {
    }
  }
}
BENCHMARK(FitBands)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

/// Seconds of a sound file analysed in a second, at a rate of choice.
void AnalyseFile(benchmark::State& state) {
  constexpr int Seconds = 60;
  const TemporaryFolder folder;
  const ZString path = folder.Write("noise.wav", FloatWav(44100, Noise(Seconds * 44100)));
  ZSpectralAnalyzerAdvanced analyzer;
  analyzer.sampleRate = double(state.range(0));
  for (auto _ : state) {
    AudioFileAnalysis analysis(path, analyzer);
    while (analysis.Continue()) {
    }
    benchmark::DoNotOptimize(analysis.GetSpectrum());
  }
  // Ten rounds in two seconds, for example, show as 300.
  state.counters["times real time"] =
      benchmark::Counter(double(Seconds) * state.iterations(), benchmark::Counter::kIsRate);
}
BENCHMARK(AnalyseFile)->Arg(44100)->Arg(96000)->Unit(benchmark::kMillisecond);

}  // namespace
