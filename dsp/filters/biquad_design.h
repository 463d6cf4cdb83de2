#pragma once

#include <span>

#include "dsp/filters/biquad.h"

/// The design of single filter sections: every filter of the system is built from these.
namespace ZAudioFilters {

/// Gain in dB (only the types with gain use it), frequency and sample rate in Hz. Frequencies from half the sample
/// rate on are designed 1 Hz below it, as filters beyond would explode.
Filter DesignBandFilter(FilterType type, double gain, double frequency, double sampleRate, double Q);

struct SectionSpecification {
  double Q;
  FilterType type;
  double logFrequency;  // log10 of Hz
  double gain;          // dB
};

/// Designs each section from the entry of the same index. One above Nyquist lets everything pass.
void UpdateSectionCascade(std::span<Filter> cascade, std::span<const SectionSpecification> specifications,
                          double sampleRate);

/// Gives a section of the second order another frequency and Q; ComputeBiquadCoefficients then makes the taps for them.
/// False, with nothing changed, when it could not take over its own memory there.
bool TryRetune(Filter& section, double frequency, double Q);

/// Computes the taps again from the section's type, cosine and alpha. `amplitude` is 10^(dB / 40).
/// Throws "Invalid filter type." for the first-order types.
void ComputeBiquadCoefficients(Filter& section, double amplitude);

/// True when a section may go on with what another one remembers: both are of one type, and no more than half an octave
/// apart. What is left of high notes would be a bang in a filter for low ones.
bool CanTakeOver(const Filter& from, const Filter& to);

/// How much the sections together change the power at a frequency: 1 is nothing, 10 log10 of it is dB.
double PowerResponse(std::span<const Filter> sections, double frequency, double sampleRate);

/// The same in dB, -400 at the least.
double ResponseInDecibels(std::span<const Filter> sections, double frequency, double sampleRate);

}  // namespace ZAudioFilters
