// The labels at the peaks of an analyzer's curves.
#pragma once

#include <vector>

#include "gui/graphs/graph.h"

class ZAnalyzerCurveGraph;
struct ZSpectrumPeak;

/// Labels the peaks of all its curves in one go, so that no label covers another or has a foreign pointer line running
/// through it. Where two would, the weaker peak goes without.
class ZPeakLabelGraph final : public ZGraph {
 public:
  ZPeakLabelGraph() { Active = false; }

  /// The curve outlives the graph.
  void Add(const ZAnalyzerCurveGraph& curve) { curves.push_back(&curve); }

  void Paint(ZGraphEditor& editor, ZDrawer& drawer) override;

 private:
  std::vector<const ZAnalyzerCurveGraph*> curves;
};
