#pragma once

#include <complex>
#include <span>

#include "dsp/filters/biquad.h"

/// Biquad coefficient design. Every IIR filter of the system is built from these sections.
namespace ZAudioFilters {

/// Gain in dB (only the types with gain use it), frequency and sample rate in Hz. Frequencies at or above Nyquist are
/// clamped to 1 Hz below it, since the filter would be unstable.
Filter DesignBandFilter(FilterType type, double gain, double frequency, double sampleRate, double Q);

struct SectionSpecification {
  double Q;
  FilterType type;
  double logFrequency;  // log10 of Hz
  double gain;          // dB
};

/// Designs each section from the entry of the same index. A section above Nyquist becomes a pass-through.
void UpdateSectionCascade(std::span<Filter> cascade, std::span<const SectionSpecification> specifications,
                          double sampleRate);

/// Retunes a biquad to another frequency and Q; call ComputeBiquadCoefficients afterwards.
void Retune(Filter& section, double frequency, double Q);

/// Recomputes the coefficients from the section's type, cosine and alpha. `amplitude` is 10^(dB / 40).
/// Throws "Invalid filter type." for the first-order types.
void ComputeBiquadCoefficients(Filter& section, double amplitude);

/// H(z) - 1: the section then passes only what it adds to the signal.
void SubtractDirectSignal(Taps& taps);

/// The cascade's squared magnitude response at a frequency: 1 is unity gain, 10 log10 of it is dB.
double PowerResponse(std::span<const Filter> sections, double frequency, double sampleRate);

/// The magnitude response in dB, clamped to -400 and above.
double ResponseInDecibels(std::span<const Filter> sections, double frequency, double sampleRate);

/// Replaces z by z / d and returns it, also where the squares of the parts overflow. Throws "Complex division by
/// zero.".
std::complex<double>& ComplexDivide(std::complex<double>& z, std::complex<double> d);

}  // namespace ZAudioFilters
