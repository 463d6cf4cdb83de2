#pragma once

#include <span>

#include "dsp/filters/biquad.h"

/// Peaks and shelves whose gain moves with every sample. Like all moving sections (dsp/filters/moving_section.h) they
/// remember their output, so that neither the gain nor a frequency that moves can click, or make them grow.
namespace ZAudioFilters {

/// What a peak or shelf is besides its gain, in the terms of the moving form.
struct Tuning {
  double cosine = 1, sine = 0;  // of the angular frequency
  double alpha = 0;             // sine / (2 Q)
  double lift = 0;              // (1 + cosine) / (2 Q)

  /// `part` is 0 for this tuning, 1 for `other`. All between two tunings are stable.
  Tuning Mixed(const Tuning& other, double part) const;
};
Tuning GetTuning(const Filter& section);

/// The way of a cascade to its tunings and shares of the gain: where each section is, and how many samples are left.
/// Without a length the sections have arrived.
struct TuningGlide {
  std::span<const Tuning> tunings;
  std::span<const double> shares;
  int length = 0;
};

/// Runs all channels, in place, through a cascade whose gain is modulated per sample: `gain` holds the dB of each
/// sample. A peak or shelf applies its share of that gain; the other sections are static. `states` has an array for
/// each channel, with one state per section. At most `glide.length` samples, if there is a glide.
void ProcessChainSections(std::span<const Filter> sections, std::span<const double> shares, const TuningGlide& glide,
                          std::span<FilterState* const> states, float* const* channels, const float* gain, int count);

// The state of a section whose gain moves holds x, y and, as z1, the slope of y. These convert it in place. `section`
// is the design at the gain that the section has at that moment; those without gain stay as they are.

void BeginMovingGain(const Filter& section, FilterState& state);
void EndMovingGain(const Filter& section, FilterState& state);

}  // namespace ZAudioFilters
