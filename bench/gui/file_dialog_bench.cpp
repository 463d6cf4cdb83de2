// The file dialog on a folder of 20,000 files, from the input to the pixels.
#include <benchmark/benchmark.h>

#include "gui/files/file_dialog.h"
#include "tests/support/gui/gui_test.h"

namespace {

constexpr int FileCount = 20000;

ZString MakeLargeFolder(const TemporaryFolder& home) {
  ZString folder = home.GetPath("takes");
  ZFile::CreatePath(folder);
  for (int i = 0; i < FileCount; i++) home.Write("takes/Lead vocal, take " + std::to_string(i) + ".wav", "");
  return folder;
}

std::unique_ptr<ZFileDialog> ShowDialog(TestGui& gui) {
  ZFileType type{"Audio files"};
  type.extensions.Add("wav");
  auto dialog = std::make_unique<ZFileDialog>("files", ZFileMode::Load, "Load", ZString(), ZFile::FileTypes{type});
  gui.Show(*dialog);
  return dialog;
}

/// Going into the folder in a dialog that is open.
void EnterLargeFolder(benchmark::State& state) {
  TestGui gui;
  const ZString folder = MakeLargeFolder(gui.GetHome());
  const auto dialog = ShowDialog(gui);
  for (auto _ : state) {
    dialog->SetPath(folder, false);
    gui.Settle();
  }
  if (dialog->Selector->List->Count() != FileCount) state.SkipWithError("The files were not listed.");
}
BENCHMARK(EnterLargeFolder)->Unit(benchmark::kMillisecond);

/// Building, showing and deleting a dialog that remembers the folder.
void OpenDialogInLargeFolder(benchmark::State& state) {
  TestGui gui;
  const ZString folder = MakeLargeFolder(gui.GetHome());
  {
    const auto first = ShowDialog(gui);
    first->SetPath(folder, false);
    first->TopLevel.WriteStateFile();
  }
  for (auto _ : state)
    if (ShowDialog(gui)->Selector->List->Count() != FileCount) state.SkipWithError("The folder was not remembered.");
}
BENCHMARK(OpenDialogInLargeFolder)->Unit(benchmark::kMillisecond);

}  // namespace
