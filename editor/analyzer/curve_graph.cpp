#include "editor/analyzer/curve_graph.h"

#include <cmath>

#include "core/values/unit_text.h"
#include "dsp/analysis/advanced_analyzer.h"
#include "dsp/math/vector_ops.h"
#include "gfx/text_layout.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"

namespace {

constexpr int StripHeight = 10, LabelDistance = 20;  // at 100 %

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
  Invalidate();
}

float ZAnalyzerCurveGraph::Fetch() {
  fetched = read();
  vec::makeFinite(fetched.data(), SpectrumBins);
  analyzer.ApplyPrefilterWeights(fetched);
  if (measured) {
    vec::makeFinite(fetched.data(), SpectrumBins);  // an overflow would be held for good
    vec::scale(held.data(), float(std::sqrt(analyzer.GetDecay())), SpectrumBins);
    vec::maximum(held.data(), fetched.data(), SpectrumBins);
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
  if (!measured) scale.span = 1;
  Opacity = float(analyzer.GetOpacity());

  Picture next{ZSpectrumLevels(spectrum, scale), {}, GetLevelGradient(analyzer), stripRow, Opacity};
  if (look.peaks) next.peaks = FindPeaks(spectrum, scale);
  if (next == picture) return false;
  picture = std::move(next);
  return true;
}

void ZAnalyzerCurveGraph::Paint(ZGraphEditor& editor, ZDrawer& drawer) {
  ZFunctionGraph::Paint(editor, drawer);
  // Last: a label must be readable where the curve runs through it.
  const ZClipScope clip(drawer, editor.GetGraphArea());
  std::vector<ZRect> labels;
  for (const ZSpectrumPeak& peak : picture.peaks) PaintPeakLabel(editor, drawer, peak, labels);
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
  const int alpha = GetColor(drawer).alpha;
  std::ranges::transform(stripLevels, stripColors.GetRow(0),
                         [&](float level) { return Faded(GetLevelColor(picture.gradient, level), alpha); });
  for (int y = strip.top; y <= strip.bottom; y++)
    drawer.BitBlt({strip.left, y, strip.right, y}, stripColors, {}, 255, ZColorOp::Alphablend);
}

void ZAnalyzerCurveGraph::PaintPeakLabel(const ZGraphEditor& editor, ZDrawer& drawer, const ZSpectrumPeak& peak,
                                         std::vector<ZRect>& labels) const {
  const ZPoint point = GetMapping(editor).ToNearestPixel({peak.position, peak.level});
  if (!editor.GetGraphArea().Contains(point.x, point.y)) return;

  const double frequency = peak.GetFrequency();
  const ZString text = FormatFrequency(frequency) + "\n" + FormatNoteName(frequency);
  ZFont& font = *drawer.GetStyleFont(static_cast<int>(ZStdFont::Normal));
  const ZPoint padding = GetLabelBoxPadding(drawer);
  const ZRect box =
      editor.PlaceLabel({point.x, point.y - drawer.ScaleY(LabelDistance)}, MeasureText(font, text) + padding + padding);
  // Neither of two overlapping labels could be read, so the weaker peak goes without.
  if (std::ranges::any_of(labels, [&](const ZRect& other) { return !other.Intersect(box).IsEmpty(); })) return;
  labels.push_back(box);

  // A dark curve lies on a light ground, so its label has dark ink. The ink fades more slowly than the box, which keeps
  // the labels of a translucent curve readable.
  const ZColor boxColor = Faded(GetContrastColor(GetColor(drawer)), 255 - 31 * peak.rank);
  ZColor color = Inverted(boxColor);
  color.alpha = uint8_t(std::sqrt(255.0 * boxColor.alpha));
  const ZPoint start{box.left > point.x ? box.left : box.right, (box.top + box.bottom) / 2};
  const ZPoint leader[] = {start, {(start.x + point.x) / 2, start.y}, point};
  drawer.FillCircle(point, drawer.ScaleX(2), color, ZColorOp::Alphablend);
  drawer.PolyLine(leader, color, ZColorOp::Alphablend);
  DrawLabelBox(drawer, text, color, boxColor, font, box);
}
