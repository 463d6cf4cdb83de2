/*
 * Designs a high shelf and a high-pass, then corrects the level of the second.
 */
#include "dsp/loudness_weighting.h"

#include <cmath>

#include "dsp/biquad_design.h"

std::array<ZAudioFilters::Filter, 2> DesignLoudnessWeighting(double sampleRate) {
  using namespace ZAudioFilters;
  std::array<Filter, 2> sections = {DesignBandFilter(FilterType::HighShelf, 4, 1501.5, sampleRate, 0.7072),
                                    DesignBandFilter(FilterType::HighPass, 0, 38.05, sampleRate, 0.5)};
  Taps& taps = sections[1].taps;
  // Scaling only the numerator adds 20 * 0.00216 = 0.043 dB at every frequency.
  for (double* tap : {&taps.b0, &taps.b1, &taps.b2}) *tap *= std::pow(10, 0.00216);
  return sections;
}
