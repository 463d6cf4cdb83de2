#pragma once

#include "gui/graphs/graph.h"
#include "plugin/equalizer/band_point.h"

/// What all graphs of an equalizer span: 20 Hz to 20 kHz in log10 of Hz, and -24 to 24 dB.
inline constexpr ZGraphRanges BandRanges{BandPoint::LowestFrequency, BandPoint::HighestFrequency, -BandPoint::GainRange,
                                         BandPoint::GainRange};
