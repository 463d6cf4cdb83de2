/*
 * Times the signal generator in three uses: reading single values at a moving phase, rendering its
 * wave table under light to heavy settings, and running AnalyzeSamplePitch with the defaults.
 * Settings are changed only before the timed loops.
 */
#include <benchmark/benchmark.h>

#include "dsp/generator/signal_generator.h"

namespace {

// What a modulator does: it runs through the period at some speed.
void ReadSignal(benchmark::State& bench) {
  ZSignalGenerator generator;
  std::vector<float> values(512);
  double phase = 0;
  for (auto _ : bench) {
    for (float& value : values) {
      value = static_cast<float>(generator.GetValue(phase));
      // One period takes about 270 steps. As the step is below 1, a single subtraction keeps the
      // phase in [0, 1).
      phase += 0.0037;
      if (phase >= 1) phase -= 1;
    }
    benchmark::DoNotOptimize(values.data());
  }
  bench.SetItemsProcessed(bench.iterations() * 512);
}
BENCHMARK(ReadSignal);

void RenderSignalTable(benchmark::State& bench) {
  ZSignalGenerator generator;
  // Argument 0 keeps the defaults; 1 and 2 each change them in their own way, so 2 does not
  // include the Harmonics mode.
  if (bench.range(0) == 1) generator.Mode = ZSignalGeneratorMode::Harmonics;
  if (bench.range(0) == 2) {
    generator.EnvelopeDepth = generator.StepDepth = generator.Smoothness = 0.5;
    generator.Operations.Skew = generator.Operations.FullSkew = generator.Operations.Halve = 0.5;
    generator.Operations.HarmonicLevels.fill(0.5);
    generator.Operations.TransformEnable = generator.Operations.AmplitudeTransformEnable = true;
  }
  for (auto _ : bench) generator.RenderWaveTable();
}
BENCHMARK(RenderSignalTable)->ArgName("0 shape, 1 harmonics, 2 everything")->DenseRange(0, 2);

void SynthesizeSignalHarmonics(benchmark::State& bench) {
  ZSignalGenerator generator;
  for (auto _ : bench) generator.AnalyzeSamplePitch();
}
BENCHMARK(SynthesizeSignalHarmonics);

}  // namespace
