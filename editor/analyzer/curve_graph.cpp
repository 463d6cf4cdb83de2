/*
 * Turns a spectrum into a curve and paints it from a stored picture. Fetch pulls the spectrum
 * through `read`, weights it and leaves it in `fetched`; Show scales a copy of that into
 * `picture`, from which the peaks, the strip and ValueAt are served. The constructors differ in
 * the source and in `measured`, which switches on the decaying hold and the analyzer's own
 * frequency span. Prepare sets the column width that ValueAt needs.
 */
#include "editor/analyzer/curve_graph.h"

#include <cmath>

#include "dsp/analysis/advanced_analyzer.h"
#include "dsp/math/vector_ops.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"

namespace {

constexpr int StripHeight = 10;   // at 100 %
constexpr int StripWeight = 150;  // 256ths of the curve's alpha: the strip must not outshine the curves

}  // namespace

ZAnalyzerCurveGraph::ZAnalyzerCurveGraph(ZSpectralAnalyzerAdvanced& analyzer, BlockProcessorSet& set,
                                         BlockProcessorKind kind)
    : analyzer(analyzer),
      read([&analyzer, &set, kind] {
        Spectrum spectrum;
        analyzer.GetSpectrum(set, spectrum, kind, analyzer.GetDeharmonize());
        return spectrum;
      }),
      measured(true) {
  Active = Visible = DrawFill = false;
}

ZAnalyzerCurveGraph::ZAnalyzerCurveGraph(ZSpectralAnalyzerAdvanced& analyzer, std::function<Spectrum()> read)
    : analyzer(analyzer), read(std::move(read)), measured(false) {
  Active = Visible = DrawFill = false;
}

void ZAnalyzerCurveGraph::SetVisible(bool visible) {
  if (std::exchange(Visible, visible) != visible) Invalidate();
}

void ZAnalyzerCurveGraph::SetLook(const Look& next) {
  if (std::exchange(look, next) == next) return;
  OwnColor = look.color;
  DrawFill = look.fill;
  Dashed = look.dashed;
  Invalidate();
}

float ZAnalyzerCurveGraph::Fetch() {
  fetched = read();
  vec::makeFinite(fetched.data(), SpectrumBins);
  analyzer.ApplyPrefilterWeights(fetched);
  if (measured) {
    vec::makeFinite(fetched.data(), SpectrumBins);  // an overflow would be held for good
    // `held` falls by this factor at each Fetch, then rises to whatever is louder. With a decay of
    // 0.81 the factor is 0.9, so a held 1.0 becomes 0.9 unless the new bin is higher.
    vec::scale(held.data(), float(std::sqrt(analyzer.GetDecay())), SpectrumBins);
    vec::maximum(held.data(), fetched.data(), SpectrumBins);
    // A copy, so that post-processing does not feed back into the hold.
    fetched = held;
  }
  analyzer.PostProcess(fetched);
  vec::makeFinite(fetched.data(), SpectrumBins);
  return vec::maxAbs(fetched.data(), SpectrumBins);
}

bool ZAnalyzerCurveGraph::Show(std::optional<float> loudest, int stripRow) {
  Spectrum spectrum = fetched;
  analyzer.Normalize(spectrum, loudest ? *loudest : vec::maxAbs(spectrum.data(), SpectrumBins));
  ZSpectrumScale scale = ZSpectrumScale::Of(analyzer);
  // A stored spectrum covers the whole axis, whatever the analyzer's sample rate is now.
  if (!measured) scale.span = 1;
  Opacity = float(analyzer.GetOpacity());

  // Opacity is part of the picture so that a change of it alone counts as a difference.
  Picture next{ZSpectrumLevels(spectrum, scale), {}, GetLevelGradient(analyzer), stripRow, Opacity};
  if (look.peaks) next.peaks = FindPeaks(spectrum, scale);
  if (next == picture) return false;
  picture = std::move(next);
  return true;
}

ZColor ZAnalyzerCurveGraph::GetColor(const ZDrawer& drawer) const {
  const ZColor color = ZGraph::GetColor(drawer);
  // A grey has three equal channels, so rotating them below would leave it unchanged.
  if (!look.left) return color;
  // The shade sets greys apart.
  return AdaptToGround(drawer, GetShade({color.blue, color.red, color.green, color.alpha}, 64));
}

void ZAnalyzerCurveGraph::Prepare(ZGraphEditor& editor, ZDrawer& drawer) {
  const ZGraphMapping mapping = GetMapping(editor);
  columnWidth = mapping.ToValueX(1) - mapping.ToValueX(0);
  if (look.strip) PaintStrip(editor, drawer);
}

void ZAnalyzerCurveGraph::PaintStrip(const ZGraphEditor& editor, ZDrawer& drawer) {
  ZRect strip = editor.GetGraphArea();
  if (!look.stripFillsArea) {
    const int height = drawer.ScaleY(StripHeight);
    strip.bottom -= picture.stripRow * height;
    strip.top = strip.bottom - height + 1;
  }
  strip = strip.Intersect(drawer.GetClipRect());
  if (strip.IsEmpty()) return;

  stripLevels.resize(strip.Width());
  stripColors.Create({strip.Width(), 1});
  picture.levels.GetColumns(GetMapping(editor), strip.left, stripLevels);
  // A curve alpha of 255 gives 255 * 150 >> 8 = 149 for a strip in a row, and stays 255 when the
  // strip fills the area.
  const int alpha = GetColor(drawer).alpha * (look.stripFillsArea ? 256 : StripWeight) >> 8;
  std::ranges::transform(stripLevels, stripColors.GetRow(0),
                         [&](float level) { return Faded(GetLevelColor(picture.gradient, level), alpha); });
  for (int y = strip.top; y <= strip.bottom; y++)
    drawer.BitBlt({strip.left, y, strip.right, y}, stripColors, {}, 255, ZColorOp::Alphablend);
}
