/*
 * Keeps a waterfall of coloured spectrum rows in step with the history. Update follows the switch
 * and calls Render, which colours the rows from `end` up to the history's newest, or the full
 * height when `rendered` no longer matches the settings. RenderRow writes each into the ring at
 * its number modulo the height, and Paint copies the ring out in two pieces. Rows must be rendered
 * in ascending order, since each is compared with its predecessor.
 */
#include "editor/analyzer/sonogram_graph.h"

#include "dsp/analysis/sonogram_history.h"
#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"

ZSonogramGraph::ZSonogramGraph(ZSpectralAnalyzerAdvanced& analyzer, ZSonogramHistory& history)
    : analyzer(analyzer), history(history) {
  Active = Visible = false;
}

bool ZSonogramGraph::Update() {
  const bool visible = analyzer.sonogramEnabled && GetEditor();
  bool changed = std::exchange(Visible, visible) != visible;
  if (!visible) {
    ring.Clear();
    // Empty settings differ from those of a visible area, so switching on again renders everything
    // anew.
    rendered = {};
    return changed;
  }
  // Opacity is applied when painting and is therefore not among the Settings: changing it
  // recolours no rows.
  const auto opacity = float(analyzer.GetOpacity() * analyzer.GetSonogramOpacity());
  changed |= std::exchange(Opacity, opacity) != opacity;
  // Render stands first because `||` would skip it if `changed` were already true.
  return Render(*GetEditor()) || changed;
}

ZSonogramGraph::Settings ZSonogramGraph::ReadSettings(const ZGraphEditor& editor, int revision) const {
  const ZRect& area = editor.GetGraphArea();
  ZLevelGradient gradient = GetLevelGradient(analyzer);
  // Puts OwnColor into the comparison, so that a new colour renews the rows.
  if (SingleColor) gradient.fill(OwnColor);
  return {.size = {area.Width(), area.Height()},
          .from = editor.GetView().MinX,
          .to = editor.GetView().MaxX,
          .scale = ZSpectrumScale::Of(analyzer),
          .gradient = gradient,
          .singleColor = SingleColor,
          .contrast = Contrast,
          .revision = revision};
}

bool ZSonogramGraph::Render(const ZGraphEditor& editor) {
  if (editor.GetGraphArea().IsEmpty()) return false;
  const ZSonogramHistory::State state = history.GetState();
  const Settings settings = ReadSettings(editor, state.revision);
  const int height = settings.size.y;
  const bool renewsAll = std::exchange(rendered, settings) != settings || state.end - end >= height;
  if (renewsAll) {
    history.SetLength(height);
    ring.Create(settings.size);
    // Negative while the history's end is below the height, which GetRingRow allows for.
    uniformFrom = end = state.end - height;
  }
  // With a height of 200 and an old end of 1000, the oldest row shown was 800. If uniformFrom is
  // at most 800, old and new rows are all alike.
  const int64_t oldEnd = end;
  for (; end < state.end; end++) RenderRow(editor, end);
  // Scrolling changes nothing while all rows look alike, as they do in silence.
  return renewsAll || (end != oldEnd && uniformFrom > oldEnd - height);
}

void ZSonogramGraph::RenderRow(const ZGraphEditor& editor, int64_t number) {
  Spectrum spectrum;
  history.CopyRow(number, spectrum);
  analyzer.ApplyPrefilterWeights(spectrum);
  analyzer.PostProcess(spectrum);
  vec::makeFinite(spectrum.data(), SpectrumBins);

  const int width = ring.GetWidth();
  columns.resize(width);
  ZSpectrumLevels(spectrum, rendered.scale).GetColumns(GetMapping(editor), editor.GetGraphArea().left, columns);
  // A contrast of 0.5 gives a power of 5, which turns a level of 0.5 into 0.03.
  if (Contrast) vec::power(columns.data(), float(*Contrast * 8 + 1), width);
  ZColor* const row = ring.GetRow(GetRingRow(number));
  std::ranges::transform(columns, row, [&](float level) {
    return SingleColor ? Faded(OwnColor, int(255 * level)) : GetLevelColor(rendered.gradient, level);
  });
  if (!std::equal(row, row + width, ring.GetRow(GetRingRow(number - 1)))) uniformFrom = number;
}

int ZSonogramGraph::GetRingRow(int64_t number) const {
  const int height = ring.GetHeight();
  // The remainder of a negative number is negative in C++: for a height of 200, row -190 gives
  // -190, then 10.
  return int((number % height + height) % height);
}

void ZSonogramGraph::Paint(ZGraphEditor& editor, ZDrawer& drawer) {
  // A resize or a zoom does not wait for the next Update.
  if (ReadSettings(editor, rendered.revision) != rendered) Render(editor);
  if (ring.IsEmpty()) return;
  const ZRect& area = editor.GetGraphArea();
  const int oldest = GetRingRow(end), seam = area.bottom + 1 - oldest;
  const auto alpha = uint8_t(Opacity * 255);
  drawer.BitBlt({area.left, area.top, area.right, seam - 1}, ring, {0, oldest}, alpha, ZColorOp::Alphablend);
  drawer.BitBlt({area.left, seam, area.right, area.bottom}, ring, {}, alpha, ZColorOp::Alphablend);
}
