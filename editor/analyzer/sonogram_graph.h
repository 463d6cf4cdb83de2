// The waterfall of past spectra: one row of pixels for each, the newest at the bottom.
//
// Rows are coloured once, into a bitmap that is used as a ring. Only a change of the view or the settings colours them
// all again.
#pragma once

#include <optional>

#include "editor/analyzer/spectrum_levels.h"
#include "gfx/bitmap.h"
#include "gui/graphs/graph.h"

class ZSonogramHistory;

class ZSonogramGraph final : public ZGraph {
 public:
  /// Both outlive the graph.
  ZSonogramGraph(ZSpectralAnalyzerAdvanced& analyzer, ZSonogramHistory& history);

  bool SingleColor = false;        // levels fade OwnColor in, and the analyzer's gradient is not used
  std::optional<double> Contrast;  // 0 to 1; raises the levels to a power of 1 to 9

  /// Follows the analyzer's switch and takes the new rows. True when the picture has changed.
  bool Update();

  void Paint(ZGraphEditor& editor, ZDrawer& drawer) override;

 private:
  /// All that the colours of the rows depend on.
  struct Settings {
    ZPoint size;
    double from = 0, to = 0;  // the horizontal view
    ZSpectrumScale scale;
    ZLevelGradient gradient;
    bool singleColor = false;
    std::optional<double> contrast;
    int revision = 0;

    bool operator==(const Settings&) const = default;
  };

  Settings ReadSettings(const ZGraphEditor& editor, int revision) const;
  /// True when the picture has changed.
  bool Render(const ZGraphEditor& editor);
  void RenderRow(const ZGraphEditor& editor, int64_t number);
  int GetRingRow(int64_t number) const;

  ZSpectralAnalyzerAdvanced& analyzer;
  ZSonogramHistory& history;
  Settings rendered;
  ZBitmap ring;
  int64_t end = 0;          // the number of the next row to render
  int64_t uniformFrom = 0;  // the rows from this number on all look alike
  std::vector<float> columns;
};
