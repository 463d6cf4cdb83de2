#include "editor/equalizer/response_graph.h"

#include "editor/equalizer/band_ranges.h"

EqShapeGraph::EqShapeGraph(const ZEqualizerBase& equalizer, int channel) : equalizer(equalizer), channel(channel) {
  Ranges = BandRanges;
}
