#pragma once

#include "gui/graphs/function_graph.h"
#include "plugin/equalizer/response_curve.h"

/// The frequency response of one channel of an equalizer, drawn from a copy of its filters that each paint takes.
class EqShapeGraph : public ZFunctionGraph {
 public:
  /// The equalizer outlives the graph. Channel 0 is left or mid, 1 right or side.
  EqShapeGraph(const ZEqualizerBase& equalizer, int channel);

 private:
  void Prepare(ZGraphEditor&, ZDrawer&) override;
  double ValueAt(double logFrequency) const override { return curve.GetLevel(logFrequency); }

  const ZEqualizerBase& equalizer;
  const int channel;
  ResponseCurve curve;
};
