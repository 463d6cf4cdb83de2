// Long lists and long texts, from the input to the pixels. The time of a list must not grow with its length.
#include <benchmark/benchmark.h>

#include "core/io/clipboard.h"
#include "gui/lists/list_box.h"
#include "gui/widgets/edit.h"
#include "tests/support/gui/gui_test.h"

namespace {

/// One notch of the wheel and the repaint of all rows, in the middle of the list.
void ScrollList(benchmark::State& state) {
  const int rows = state.range(0);
  TestGui gui;
  ZWindow window;
  auto& list = window.Add<ZStringListBox>("list");
  list.ItemChecks = true;
  for (int i = 0; i < rows; i++) list.Emplace("Row " + ZString::FromInteger(i, 10, 6, '0'));
  if (state.range(1)) list.SetItemHeight(0);
  window.SetClientControl(&list);
  gui.Show(window, {400, 500});
  list.SetFirstVisible(rows / 2);
  int notch = 1;
  for (auto _ : state) gui.Wheel(list, notch = -notch);
}
BENCHMARK(ScrollList)
    ->ArgNames({"rows", "measured"})
    ->ArgsProduct({{100, 100000}, {0, 1}})
    ->Unit(benchmark::kMicrosecond);

/// Ctrl+V of 100,000 characters over the selected text, and the repaint.
void PasteLongText(benchmark::State& state) {
  TestGui gui;
  ZWindow window;
  auto& edit = window.Add<ZEdit>("edit");
  edit.SetMultiLine(state.range(0));
  edit.SetWrapLines(state.range(1));
  edit.LayoutRatio.y = 100;
  window.SetClientControl(&edit);
  gui.Show(window, {400, 300});
  ZString text;
  while (text.Length() < 100000) text += "long text ";
  ZClipboard::SetText(text);
  for (auto _ : state) {
    edit.SelectAll();
    gui.Key('V', ZKeys::Ctrl);
  }
  if (edit.GetText() != text) state.SkipWithError("The text was not pasted.");
}
BENCHMARK(PasteLongText)
    ->ArgNames({"multiline", "wrap"})
    ->Args({0, 0})
    ->Args({1, 0})
    ->Args({1, 1})
    ->Unit(benchmark::kMillisecond);

}  // namespace
