#pragma once

#include <array>
#include <span>

#include "dsp/filters/biquad.h"

/// High-pass and low-pass filters of 6 to 120 dB an octave.
namespace ZAudioFilters {

/// The biquad cascade of one pass filter. The default is empty, a pass-through.
struct PassFilterBank {
  std::array<Filter, 10> filters;
  int count = 0;

  std::span<const Filter> Sections() const { return {filters.data(), size_t(count)}; }
};

void DesignLowPass(PassFilterBank& bank, double frequency, double sampleRate, LowPassType slope);
void DesignHighPass(PassFilterBank& bank, double frequency, double sampleRate, HighPassType slope);

/// The Q of section `index` (from 0) of a Butterworth filter of 1 to 10 sections; the first is the highest.
double ButterworthQ(int sections, int index);

}  // namespace ZAudioFilters
