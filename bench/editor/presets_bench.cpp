// The plug-in's own presets, with a library of 5,000 in one folder.
#include <benchmark/benchmark.h>

#include <cmath>
#include <filesystem>

#include "editor/presets/preset_buttons.h"
#include "gui/lists/list_box.h"
#include "plugin/shell/effect_shell.h"
#include "product/product.h"
#include "tests/support/gui/gui_test.h"

namespace {

constexpr int PresetCount = 5000, EffectParameters = 84;

struct Library {
  Library() {
    // Only settings that differ from their defaults take room: those of the effect and all its bands do here.
    for (int i = 0; i < EffectParameters; i++) plugin->SetParameter(i, std::fmod(i * 0.618, 1));
    presets.AddPreset("First");
    presets.OpenDocument().Change([](ZXMLItem& root) {
      const ZXMLItem packed = root.GetSubItems()[0];
      for (int i = 1; i < PresetCount; i++)
        root.AddSubItem(packed).SetAttribute("name", "Lead vocal " + ZString::FromInteger(i));
    });
    presets.CountPresets();
  }

  TestGui gui;
  const std::unique_ptr<ZAudioPlugin> plugin = CreatePluginObject();
  ZPresetManagerBase& presets = dynamic_cast<ZTarnwellAudioEffectPlugin&>(*plugin).Presets;
};

/// What the first opening or step of an instance takes in addition, and the first one after the file has changed.
void ReadPresetLibrary(benchmark::State& state) {
  Library library;
  for (auto _ : state) ZPresetDocument().Open(library.presets.GetPresetRootDirectory(), "presets");
  state.counters["bytes"] =
      static_cast<double>(std::filesystem::file_size(library.presets.GetPresetRootDirectory().ToUTF8()));
}
BENCHMARK(ReadPresetLibrary)->Unit(benchmark::kMillisecond);

/// From the click to the pixels.
void OpenPresetWindow(benchmark::State& state) {
  Library library;
  ZWindow owner;
  library.gui.Show(owner);
  for (auto _ : state) {
    ShowPresetWindow(library.presets, owner);
    library.gui.Settle();
  }
  if (TestGui::Find<ZListBoxBase>(*TestGui::FindWindow("Presets"), "listbox").Count() != PresetCount)
    state.SkipWithError("The presets were not listed.");
}
BENCHMARK(OpenPresetWindow)->Unit(benchmark::kMillisecond);

void StepToNextPreset(benchmark::State& state) {
  Library library;
  for (auto _ : state)
    if (!library.presets.LoadNextPreset(1)) state.SkipWithError("No preset was loaded.");
}
BENCHMARK(StepToNextPreset)->Unit(benchmark::kMillisecond);

void ReplacePreset(benchmark::State& state) {
  Library library;
  for (auto _ : state)
    if (!library.presets.ReplaceCurrentPreset()) state.SkipWithError("No preset was replaced.");
}
BENCHMARK(ReplacePreset)->Unit(benchmark::kMillisecond);

}  // namespace
