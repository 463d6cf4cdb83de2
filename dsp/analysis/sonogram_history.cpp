/*
 * Records a spectrum whenever the analyzer, whose display it is, reports one, and hands out copies
 * by row number. The numbers go on counting when rows are dropped or cleared, so none is used
 * twice.
 */
#include "dsp/analysis/sonogram_history.h"

ZSonogramHistory::ZSonogramHistory(ZSpectralAnalyzerAdvanced& analyzer) : analyzer(analyzer) {
  analyzer.SetDisplay(this);
}

ZSonogramHistory::~ZSonogramHistory() {
  analyzer.SetDisplay(nullptr);
}

void ZSonogramHistory::SetLength(int next) {
  ZSynchronizerGuard hold(analyzer.GetLock());
  length = std::max(next, 0);
  while (std::ssize(rows) > length) rows.pop_front();
}

ZSonogramHistory::State ZSonogramHistory::GetState() const {
  ZSynchronizerGuard hold(analyzer.GetLock());
  return state;
}

void ZSonogramHistory::CopyRow(int64_t number, Spectrum& row) const {
  ZSynchronizerGuard hold(analyzer.GetLock());
  // With end 10 and 4 rows kept, row 6 is at index 0 and row 9 at index 3.
  const int64_t index = number - state.end + std::ssize(rows);
  if (index >= 0 && index < std::ssize(rows))
    row = rows[index];
  else
    row.fill(0);
}

void ZSonogramHistory::OnSpectrum(BlockProcessorSet& set) {
  if (length == 0 || !analyzer.sonogramEnabled) return;
  if (std::ssize(rows) == length) rows.pop_front();
  analyzer.GetSpectrum(set, rows.emplace_back(), BlockProcessorKind::Average, analyzer.GetDeharmonize());
  state.end++;
}

void ZSonogramHistory::OnSettingsChanged() {
  if (!analyzer.sonogramEnabled) rows.clear();
  state.revision++;
}
