#include "dsp/filters/pass_filters.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "dsp/filters/biquad_design.h"

// A pass filter of 12k dB an octave is k sections with one frequency and different Q. 24 dB: Q 1.3066 and 0.5412. One
// peaks, one sags; together they are flat up to the corner.

namespace ZAudioFilters {

double ButterworthQ(int sections, int index) {
  return 1 / (2 * std::sin((2 * index + 1) * std::numbers::pi / (4 * sections)));
}

namespace {

void Design(PassFilterBank& bank, FilterType type, FilterType firstOrder, double frequency, double sampleRate,
            int slope) {
  if (slope <= 0) {
    bank.count = 1;
    bank.filters[0] = DesignBandFilter(firstOrder, 0, frequency, sampleRate, std::numbers::sqrt2 / 2);
    return;
  }
  bank.count = std::min(slope, int(bank.filters.size()));
  for (int i = 0; i < bank.count; ++i)
    bank.filters[i] = DesignBandFilter(type, 0, frequency, sampleRate, ButterworthQ(bank.count, i));
}

}  // namespace

void DesignLowPass(PassFilterBank& bank, double frequency, double sampleRate, LowPassType slope) {
  Design(bank, FilterType::LowPass, FilterType::LowPass6, frequency, sampleRate, int(slope));
}

void DesignHighPass(PassFilterBank& bank, double frequency, double sampleRate, HighPassType slope) {
  Design(bank, FilterType::HighPass, FilterType::HighPass6, frequency, sampleRate, int(slope));
}

}  // namespace ZAudioFilters
