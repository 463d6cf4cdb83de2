/*
 * Refreshes the curve before it is drawn and keeps the level axis symmetric about zero: a display
 * range of 12 spans -12 to 12.
 */
#include "editor/equalizer/response_graph.h"

#include "editor/equalizer/band_ranges.h"
#include "plugin/equalizer/equalizer_base.h"

EqShapeGraph::EqShapeGraph(const ZEqualizerBase& equalizer, int channel) : equalizer(equalizer), channel(channel) {
  Ranges = BandRanges;
  ThickLine = true;
}

void EqShapeGraph::Prepare(ZGraphEditor&, ZDrawer&) {
  curve.Take(equalizer, channel);
  Ranges.MaxY = equalizer.displayRange ? equalizer.displayRange->Get() : BandRanges.MaxY;
  Ranges.MinY = -Ranges.MaxY;
}
