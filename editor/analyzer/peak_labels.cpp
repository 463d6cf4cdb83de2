/*
 * Places and paints the labels of spectrum peaks greedily, the strongest first. Paint gathers the
 * peaks of the visible curves and the text boxes of the visible graphs, sorts both, and then tries
 * one label per peak. PlacePeakLabel finds a box that is clear of the texts, and a label that
 * would disturb one already painted is dropped. Both sort orders matter: the one by level decides
 * who wins, the one by top edge is what KeepClear relies on.
 */
#include "editor/analyzer/peak_labels.h"

#include <algorithm>
#include <cmath>

#include "core/values/unit_text.h"
#include "editor/analyzer/curve_graph.h"
#include "gfx/text_layout.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"

namespace {

constexpr int LabelDistance = 20, DotRadius = 2;  // at 100 %

ZFont& GetLabelFont(const ZDrawer& drawer) {
  return *drawer.GetStyleFont(static_cast<int>(ZStdFont::Normal));
}

struct Label {
  ZString text;
  ZPoint peak;
  ZPoint start;   // of the line from the box to the peak
  ZRect pointer;  // what that line and the peak's dot take
  ZRect box;

  // Two pointer lines may cross; what counts is a box that meets the other's box or pointer.
  bool Disturbs(const Label& other) const {
    const auto meet = [](const ZRect& a, const ZRect& b) { return !a.Intersect(b).IsEmpty(); };
    return meet(box, other.box) || meet(box, other.pointer) || meet(pointer, other.box);
  }
};

/// Below all texts that it would cover. `texts` are in order from the top.
ZRect KeepClear(ZRect box, const std::vector<ZRect>& texts) {
  // One pass is enough because the box moves downwards and the texts come from the top: a move
  // cannot bring it back onto an earlier one. A box at 100 to 130 that meets a text at 120 to 140
  // moves to 141.
  for (const ZRect& text : texts)
    if (!box.Intersect(text).IsEmpty()) box = box.Moved(0, text.bottom + 1 - box.top);
  return box;
}

Label PlacePeakLabel(const ZGraphEditor& editor, const ZDrawer& drawer, ZPoint peak, double frequency,
                     const std::vector<ZRect>& texts) {
  const ZString text = FormatFrequency(frequency) + "\n" + FormatNoteName(frequency);
  const ZPoint padding = GetLabelBoxPadding(drawer);
  const ZPoint size = MeasureText(GetLabelFont(drawer), text) + padding + padding;
  const ZRect box = KeepClear(editor.PlaceLabel({peak.x, peak.y - drawer.ScaleY(LabelDistance)}, size), texts);
  // The line leaves from the side that faces the peak, or from the right edge when the box does
  // not lie wholly to the right of it.
  const ZPoint start{box.left > peak.x ? box.left : box.right, (box.top + box.bottom) / 2};
  return {text, peak, start, RectBetween(start, peak).Grown(drawer.ScaleX(DotRadius)), box};
}

void PaintPeakLabel(ZDrawer& drawer, const Label& label, ZColor curveColor, int rank) {
  // A dark curve lies on a light ground, so its label has dark ink. The ink fades more slowly than the box, which keeps
  // the labels of a translucent curve readable.
  const ZColor boxColor = Faded(GetContrastColor(curveColor), 255 - 31 * rank);
  ZColor color = Inverted(boxColor);
  // The geometric mean of 255 and the box's alpha: a box at 162 gets ink at 203.
  color.alpha = uint8_t(std::sqrt(255.0 * boxColor.alpha));
  const ZPoint line[] = {label.start, {(label.start.x + label.peak.x) / 2, label.start.y}, label.peak};
  drawer.FillCircle(label.peak, drawer.ScaleX(DotRadius), color, ZColorOp::Alphablend);
  drawer.PolyLine(line, color, ZColorOp::Alphablend);
  DrawLabelBox(drawer, label.text, color, boxColor, GetLabelFont(drawer), label.box);
}

}  // namespace

void ZPeakLabelGraph::Paint(ZGraphEditor& editor, ZDrawer& drawer) {
  struct Peak : ZSpectrumPeak {
    const ZAnalyzerCurveGraph* curve;
  };
  std::vector<Peak> peaks;
  for (const ZAnalyzerCurveGraph* curve : curves)
    if (curve->Visible)
      for (const ZSpectrumPeak& peak : curve->GetPeaks()) peaks.push_back({peak, curve});
  // Stable, so that peaks of equal level keep the order in which their curves were added.
  std::ranges::stable_sort(peaks, std::greater<>(), &Peak::level);

  std::vector<ZRect> texts;
  for (const ZGraph* graph : editor.GetGraphs())
    if (graph->Visible) std::ranges::copy(graph->GetTextBoxes(editor, drawer), std::back_inserter(texts));
  std::ranges::sort(texts, {}, &ZRect::top);

  const ZRect& area = editor.GetGraphArea();
  const ZClipScope clip(drawer, area);
  std::vector<Label> labels;
  for (const Peak& peak : peaks) {
    const ZPoint point = peak.curve->GetMapping(editor).ToNearestPixel({peak.position, peak.level});
    if (!area.Contains(point.x, point.y)) continue;
    const Label label = PlacePeakLabel(editor, drawer, point, peak.GetFrequency(), texts);
    // KeepClear may have pushed the box out of the area.
    if (label.box.bottom > area.bottom) continue;
    // `labels` holds just the painted ones, so a dropped label blocks no weaker peak.
    if (std::ranges::any_of(labels, [&](const Label& other) { return label.Disturbs(other); })) continue;
    labels.push_back(label);
    // The rank counts within the peak's own curve, not in the merged order.
    PaintPeakLabel(drawer, label, peak.curve->GetColor(drawer), peak.rank);
  }
}
