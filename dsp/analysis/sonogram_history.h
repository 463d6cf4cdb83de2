// The recent spectra of an analyzer's displayed signal: the rows of its sonogram. The history belongs to the model, so
// it goes on while the editor is closed and is there at the next opening.
#pragma once

#include <cstdint>
#include <deque>

#include "dsp/analysis/advanced_analyzer.h"

/// Rows are numbered from 0 in the order of their arrival. All calls take the analyzer's lock.
class ZSonogramHistory final : private AnalyzerDisplay {
 public:
  struct State {
    int64_t end = 0;   // the number of the next row
    int revision = 0;  // changes whenever the analyzer's settings are applied
  };

  /// Becomes the display of the analyzer, which outlives the history.
  explicit ZSonogramHistory(ZSpectralAnalyzerAdvanced& analyzer);
  ~ZSonogramHistory();
  ZSonogramHistory(const ZSonogramHistory&) = delete;
  ZSonogramHistory& operator=(const ZSonogramHistory&) = delete;

  /// How many rows are kept. Nothing is recorded before the first call, or while the sonogram is off.
  void SetLength(int rows);
  State GetState() const;
  /// Silence for a row that is not kept.
  void CopyRow(int64_t number, Spectrum& row) const;

 private:
  void OnSpectrum(BlockProcessorSet& set) override;
  void OnSettingsChanged() override;

  ZSpectralAnalyzerAdvanced& analyzer;
  // Under the analyzer's lock.
  std::deque<Spectrum> rows;  // the oldest first
  int length = 0;
  State state;
};
