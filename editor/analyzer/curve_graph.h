// One spectrum as a curve, with its peaks and a strip that shows its levels as colours.
//
// A picture is made in two steps, both run by ZAnalyzerView: Fetch for all curves, then Show for all, since curves may
// be normalized together. Painting only reads what Show left, and takes no lock.
#pragma once

#include <functional>
#include <optional>

#include "editor/analyzer/spectrum_levels.h"
#include "gfx/bitmap.h"
#include "gui/graphs/function_graph.h"

enum class BlockProcessorKind;
class BlockProcessorSet;

class ZAnalyzerCurveGraph final : public ZFunctionGraph {
 public:
  struct Look {
    ZColor color;  // with alpha 0, the style's
    bool fill = false;
    bool peaks = false;
    bool strip = false;
    bool stripFillsArea = false;
    bool dashed = false;
    bool left = false;  // of two with the same colour: it is shown in another one

    bool operator==(const Look&) const = default;
  };

  /// Shows what the analyzer measures in a set. Both outlive the graph.
  ZAnalyzerCurveGraph(ZSpectralAnalyzerAdvanced& analyzer, BlockProcessorSet& set, BlockProcessorKind kind);
  /// Shows a stored spectrum that reaches from 20 Hz to 20 kHz. `read` is called for every picture.
  ZAnalyzerCurveGraph(ZSpectralAnalyzerAdvanced& analyzer, std::function<Spectrum()> read);

  /// Both repaint when they change something.
  void SetVisible(bool visible);
  void SetLook(const Look& next);
  /// Whether the curve takes one of the rows of strips at the bottom of the graph.
  bool NeedsStripRow() const { return look.strip && !look.stripFillsArea; }

  /// Reads the spectrum and applies prefilter, decay and post-processing. Returns its maximum.
  float Fetch();
  /// Turns the fetched spectrum into the picture; true when that differs from the last one. Normalizing raises
  /// `loudest` to 0 dB, or without it the curve's own maximum. Rows of strips count from the bottom.
  bool Show(std::optional<float> loudest, int stripRow);

  /// Of the picture; none without Look::peaks. The strongest first.
  const std::vector<ZSpectrumPeak>& GetPeaks() const { return picture.peaks; }
  ZColor GetColor(const ZDrawer& drawer) const override;

 private:
  struct Picture {
    ZSpectrumLevels levels;
    std::vector<ZSpectrumPeak> peaks;
    ZLevelGradient gradient;
    int stripRow = 0;
    float opacity = 1;

    bool operator==(const Picture&) const = default;
  };

  void Prepare(ZGraphEditor& editor, ZDrawer& drawer) override;
  double ValueAt(double x) const override { return picture.levels.GetHighest(x, columnWidth); }
  void PaintStrip(const ZGraphEditor& editor, ZDrawer& drawer);

  ZSpectralAnalyzerAdvanced& analyzer;
  const std::function<Spectrum()> read;
  const bool measured;
  Look look;
  Spectrum held = {};     // the measured spectra, falling by the decay
  Spectrum fetched = {};  // post-processed
  Picture picture;
  double columnWidth = 0;
  std::vector<float> stripLevels;  // both keep their memory between paints
  ZBitmap stripColors;
};
