// One repaint of the graphs that show a model, including the copy from it.
#include <benchmark/benchmark.h>

#include "editor/equalizer/pull_point_graph.h"
#include "editor/equalizer/response_graph.h"
#include "editor/shapes/envelope_graph.h"
#include "gui/graphs/graph_editor.h"
#include "product/dynamic_eq.h"
#include "tests/support/gui/gui_test.h"

namespace {

// Puts the graphs into one editor in the order given and times its repaints. The first argument of
// the benchmark is the scale in percent, so 200 becomes 2.0. The graphs stay with the caller and
// must live until this returns.
void Repaint(benchmark::State& state, std::initializer_list<ZGraph*> graphs) {
  TestGui gui(state.range(0) / 100.0);
  ZWindow window;
  auto& editor = window.Add<ZGraphEditor>("Graph");
  for (ZGraph* graph : graphs) editor.AddGraph(*graph);
  window.SetClientControl(&editor);
  gui.Show(window, {750, 400});
  for (auto _ : state) {
    // Marks the editor as dirty in each round, so that Settle has a repaint to carry out.
    editor.Invalidate();
    gui.Settle();
  }
}

/// Seven bands; with harmonics each has 16 copies.
void RepaintBands(benchmark::State& state) {
  const auto equalizer = std::make_unique<ZDynamicEqProcessor>();
  equalizer->SetProcessing(48000, 2);
  // Even bands get a gain of -9 and odd ones 9. The second argument is 0 or 1, which makes the
  // harmonics depth 0 or 0.9.
  for (int band = 0; band < 7; ++band)
    equalizer->Edit(band, {{BandField::Enabled, 1},
                           {BandField::Gain, band % 2 ? 9 : -9},
                           {BandField::HarmonicsSemitones, 2},
                           {BandField::HarmonicsDepth, state.range(1) * 0.9}});
  equalizer->UpdateFilters();
  BandGraphType points(*equalizer);
  EqShapeGraph response(*equalizer, 0);
  Repaint(state, {&points, &response});
}
BENCHMARK(RepaintBands)
    ->ArgNames({"scale", "harmonics"})
    ->ArgsProduct({{100, 200}, {0, 1}})
    ->Unit(benchmark::kMillisecond);

void RepaintEnvelope(benchmark::State& state) {
  ZEnvelope envelope;
  // Seventeen points from 0 to 1, alternating between 0.4 and 0.9, make sixteen curved segments.
  for (int i = 0; i <= 16; ++i) envelope.Points.push_back({.X = i / 16.0, .Y = i % 2 ? 0.9 : 0.4, .Curvature = 0.5});
  ZEnvelopeGraph graph;
  graph.SetEnvelope(SharedEnvelope(envelope));
  Repaint(state, {&graph});
}
BENCHMARK(RepaintEnvelope)->ArgName("scale")->Arg(100)->Arg(200)->Unit(benchmark::kMillisecond);

}  // namespace
