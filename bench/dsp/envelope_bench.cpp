/*
 * Times the envelope computer on a zigzag curve: mapping separate levels through it, rendering it
 * at even steps, and building it from its points. The first two build the computer before the loop
 * and take the point type from the argument; BuildCurve repeats just the building with one fixed
 * type.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "dsp/envelopes/envelope_computer.h"

namespace {

// A curve of eight curved segments with rounded corners.
ZEnvelope Curve(ZEnvelopePointType type) {
  ZEnvelope curve;
  for (int i = 0; i <= 8; i++) {
    ZEnvelope::ControlPoint& point = curve.Points.emplace_back();
    point.X = i / 8.0;
    // Y alternates 0, 1, 0 and so on over nine points, so each of the eight segments crosses the
    // full height.
    point.Y = i % 2;
    point.Type = type;
    point.Curvature = 0.4;
    point.SmoothX1 = 0.5;
  }
  return curve;
}

// The gain shape of a dynamic band: a slow stream of levels, each mapped on its own.
void MapLevels(benchmark::State& bench) {
  ZEnvelopeComputer computer(Curve(ZEnvelopePointType(bench.range(0))));
  std::vector<float> levels(512), values(512);
  for (int i = 0; i < 512; i++) levels[i] = static_cast<float>(0.5 + 0.5 * std::sin(i * 0.02));
  for (auto _ : bench) {
    // Map overwrites its buffer, so the levels are restored in each round; this copy is part of
    // the time.
    values = levels;
    computer.Map(values.data(), 512);
    benchmark::DoNotOptimize(values.data());
  }
  bench.SetItemsProcessed(bench.iterations() * 512);
}
BENCHMARK(MapLevels)->Arg(1)->Arg(2)->Arg(3);

void RenderCurve(benchmark::State& bench) {
  ZEnvelopeComputer computer(Curve(ZEnvelopePointType(bench.range(0))));
  std::vector<float> values(8192);
  for (auto _ : bench) {
    // Goes back to the start, since each round renders the same 8192 steps of 1 / 8192, from 0 to
    // just below 1.
    computer.SeekBack(0);
    computer.Render(values.data(), 0, 1.0 / 8192, 8192);
    benchmark::DoNotOptimize(values.data());
  }
  bench.SetItemsProcessed(bench.iterations() * 8192);
}
BENCHMARK(RenderCurve)->DenseRange(0, 11);

void BuildCurve(benchmark::State& bench) {
  const ZEnvelope curve = Curve(ZEnvelopePointType::Mode2);
  ZEnvelopeComputer computer;
  for (auto _ : bench) computer.Build(curve);
}
BENCHMARK(BuildCurve);

}  // namespace
