// What open editors cost the sound and each other. The built plug-in, in real time, on a virtual display.

#include <benchmark/benchmark.h>

#include <chrono>

#include "tests/built/built_plugin.h"
#include "tests/support/driver/busy_editor.h"
#include "tests/support/driver/picture_counter.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

/// A display, and a home folder without the user's settings.
struct Desktop {
  Desktop(int width, int height) : x(VirtualDisplay::WindowManager::Absent, width, height) { folders.SetUp(); }
  ~Desktop() { folders.TearDown(); }

  OwnFolders folders;
  VirtualDisplay x;
};

/// Plays four seconds five times, with the analyzer on, a band being dragged and a modulator running. The best time of
/// each block is its own; the rest is the machine's. The slowest block should stay within three times the median.
void SlowestBlockWithEditor(benchmark::State& state) {
  constexpr int Passes = 5;
  const int frames = static_cast<int>(state.range(0)), blocks = static_cast<int>(4 * EditorDriver::SampleRate / frames);
  const auto period = std::chrono::nanoseconds(static_cast<int64_t>(1e9 * frames / EditorDriver::SampleRate));
  Desktop desktop(1600, 1000);
  Channels in(4, frames), out(2, frames);
  in.FillWithNoise();
  std::vector<double> best(blocks, 1e9);  // µs
  for (auto _ : state) {
    for (int pass = 0; pass < Passes; pass++) {
      EditorDriver editor(desktop.x, PluginFormat::VST2);
      DragBandWhile(editor, [&] {
        auto play = [&, due = Clock::now()]() mutable {
          std::this_thread::sleep_until(due += period);
          const Clock::time_point start = Clock::now();
          editor.plugin->Process(in.pointers.data(), out.pointers.data(), frames);
          return std::chrono::duration<double, std::micro>(Clock::now() - start).count();
        };
        play();  // a new thread's first block, which also takes in the loaded settings
        for (double& time : best) time = std::min(time, play());
      });
    }
  }
  std::ranges::sort(best);
  state.counters["median µs"] = best[blocks / 2];
  state.counters["slowest µs"] = best.back();
  state.counters["slowest / median"] = best.back() / best[blocks / 2];
}
BENCHMARK(SlowestBlockWithEditor)->Arg(128)->Arg(512)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);

/// So many editors side by side, each with noise in its analyzer. All should show 20 pictures a second.
void PicturesOfEditors(benchmark::State& state) {
  constexpr int Columns = 5, Pitch = 900;
  constexpr auto Duration = 4s;
  Desktop desktop(Columns * Pitch, 2 * Pitch);
  std::vector<std::unique_ptr<EditorDriver>> editors;
  for (int i = 0; i < state.range(0); i++) {
    const ZPoint position{i % Columns * Pitch, i / Columns * Pitch};
    editors.push_back(std::make_unique<EditorDriver>(desktop.x, PluginFormat::VST2, position));
    editors.back()->Click("Graph/Analyzer");
  }
  const auto count = [&] {
    std::vector<int> pictures;
    for (const auto& editor : editors)
      pictures.push_back(CountPictures(desktop.x.GetChildren(editor->session->window->GetHandle()).at(0)));
    return pictures;
  };
  const std::vector<int> before = count();
  for (auto _ : state)
    for (const auto end = Clock::now() + Duration; Clock::now() < end; std::this_thread::sleep_for(33ms))
      for (const auto& editor : editors) editor->session->Idle();
  std::vector<int> shown = count();
  std::ranges::transform(shown, before, shown.begin(), std::minus());
  state.counters["fewest pictures/s"] = std::ranges::min(shown) / static_cast<double>(Duration.count());
}
BENCHMARK(PicturesOfEditors)
    ->Arg(1)
    ->Arg(10)
    ->Iterations(1)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit(benchmark::kSecond);

}  // namespace
