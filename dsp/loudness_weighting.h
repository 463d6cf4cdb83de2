#pragma once

#include <array>

#include "dsp/biquad.h"

/// The two sections that weigh a signal as ears do: highs count 4 dB more, lows below 38 Hz less.
std::array<ZAudioFilters::Filter, 2> DesignLoudnessWeighting(double sampleRate);
