#pragma once

#include <span>

#include "dsp/filters/filter_types.h"

/// Second-order filter sections and the loops that run them over samples. Their design: dsp/filters/biquad_design.h.
namespace ZAudioFilters {

/// True for the types whose gain changes the filter.
constexpr bool HasGain(FilterType type) {
  return type <= FilterType::HighShelf;
}

/// y[n] = b0 x[n] + b1 x[n-1] + b2 x[n-2] - a1 y[n-1] - a2 y[n-2]
struct Taps {
  double b0 = 1, b1 = 0, b2 = 0, a1 = 0, a2 = 0;
};

/// One section: its taps and what they were designed from. A new one lets everything pass.
struct Filter {
  Taps taps;
  FilterType type = FilterType::Peak;
  double gain = 0;       // dB
  double frequency = 0;  // Hz, as asked for; the design holds it below half the sample rate
  double sampleRate = 0;
  double Q = 0;
  double cosine = 1;  // of the angular frequency
  double alpha = 0;   // sine / (2 Q)
};

/// What one section remembers of one signal. It outlives new taps; a new value clears it.
struct FilterState {
  double z1 = 0, z2 = 0;
};

/// Runs the samples through all sections, one after the other. `states` holds at least as many as `sections`; the
/// destination may be the source. No sections: the samples are copied. Finite input never gives infinite output.
void RunBiquadCascade(std::span<const Filter> sections, std::span<FilterState> states, const float* source,
                      float* destination, int count);

/// Runs all channels through a chain whose gain moves: `gain` holds the dB of each sample. A section with gain carries
/// its share of it, one with share 0 as much as the section with gain before it; the other sections stand still.
/// `states` has an entry for each channel: its states, one for each section. In place.
void ProcessChainSections(std::span<const Filter> sections, std::span<const double> shares,
                          std::span<FilterState* const> states, float* const* channels, const float* gain, int count);

}  // namespace ZAudioFilters
