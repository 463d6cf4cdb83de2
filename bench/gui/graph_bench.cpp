// One repaint of a graph editor as the analyzer causes it 20 times a second: ground, grid, texts, curves, and the copy
// to the screen.
#include <benchmark/benchmark.h>

#include <random>

#include "gui/graphs/axis_renderer.h"
#include "gui/graphs/function_graph.h"
#include "gui/graphs/graph_editor.h"
#include "tests/support/gui/gui_test.h"

namespace {

/// An unsmoothed spectrum, whose jagged line is the most expensive one to draw.
class Spectrum : public ZFunctionGraph {
 public:
  Spectrum() {
    std::mt19937 random(1);
    for (size_t i = 0; i < bins.size(); ++i) bins[i] = 0.7 - 0.4 * i / bins.size() + random() % 100 / 1000.0;
  }

 private:
  double ValueAt(double x) const override {
    const double position = std::clamp(x, 0.0, 1.0) * (bins.size() - 2);
    const auto bin = static_cast<size_t>(position);
    return std::lerp(bins[bin], bins[bin + 1], position - bin);
  }

  std::array<double, 1024> bins;
};

void RepaintSpectra(benchmark::State& state) {
  TestGui gui(state.range(0) / 100.0);
  const ZAxisRendererFrequencyLog frequencies;
  ZAxisRendererVolumedBValues gains;
  gains.BuildLabels(-24, 24, 6, true);
  std::vector<Spectrum> spectra(state.range(1));

  ZWindow window;
  auto& editor = window.Add<ZGraphEditor>("Graph");
  editor.AxisX.Renderer = &frequencies;
  editor.AxisY.Renderer = &gains;
  editor.AxisYRight = {.Renderer = &gains};
  for (Spectrum& spectrum : spectra) editor.AddGraph(spectrum);
  window.SetClientControl(&editor);
  gui.Show(window, {750, 400});
  for (auto _ : state) {
    editor.Invalidate();
    gui.Settle();
  }
}
BENCHMARK(RepaintSpectra)
    ->ArgNames({"scale", "curves"})
    ->ArgsProduct({{100, 200}, {0, 1, 4}})
    ->Unit(benchmark::kMillisecond);

}  // namespace
