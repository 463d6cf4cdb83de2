/*
 * Turns type, frequency, gain and Q into the taps of a section, and computes the response of
 * finished sections. DesignBandFilter derives the cosine and, for second-order types, alpha; from
 * these ComputeBiquadCoefficients can make new taps for another amplitude. The response is read
 * from the taps alone, so it shows whatever was computed last.
 */
#include "dsp/biquad_design.h"

#include <cmath>
#include <numbers>

#include "core/exception.h"
#include "dsp/biquad_taps.h"

namespace ZAudioFilters {

namespace {

// e is the pole: 1000 Hz at 48 kHz gives about 0.877, so the low-pass adds 0.123 of the input to
// 0.877 of its last output.
Taps FirstOrderTaps(FilterType type, double angularFrequency) {
  const double e = std::exp(-angularFrequency), feedback = -e - NearlyZero;
  switch (type) {
    case FilterType::LowPass6:
      return {1 - e + NearlyZero, 0, 0, feedback, 0};
    case FilterType::HighPass6:
      return {(1 + e) / 2 + NearlyZero, NearlyZero - (1 + e) / 2, 0, feedback, 0};
    default:
      return {e + NearlyZero, NearlyZero - 1, 0, feedback, 0};
  }
}

// The amplitude, 10^(dB / 40), counts only for the peak and the shelves. The other types share one
// denominator and differ in the numerator.
Taps SecondOrderTaps(const Filter& section, double amplitude) {
  const double c = section.cosine, alpha = section.alpha;
  const auto unscaled = [&](double b0, double b1, double b2) {
    return Normalized(b0, b1, b2, 1 + alpha, -2 * c, 1 - alpha);
  };
  switch (section.type) {
    case FilterType::Peak:
      return PeakTaps(c, alpha, amplitude);
    case FilterType::LowShelf:
      return ShelfTaps<false>(c, alpha, amplitude, std::sqrt(amplitude));
    case FilterType::HighShelf:
      return ShelfTaps<true>(c, alpha, amplitude, std::sqrt(amplitude));
    case FilterType::LowPass:
      return unscaled((1 - c) / 2, 1 - c, (1 - c) / 2);
    case FilterType::HighPass:
      return unscaled((1 + c) / 2, -(1 + c), (1 + c) / 2);
    case FilterType::BandPass:
      return unscaled(alpha, 0, -alpha);
    case FilterType::Notch:
      return unscaled(1, -2 * c, 1);
    case FilterType::AllPass:
      return unscaled(1 - alpha, -2 * c, 1 + alpha);
    default:
      throw ZException("Invalid filter type.");
  }
}

}  // namespace

// Type, cosine and alpha must be set. For a first-order section this throws and leaves the taps as
// they were.
void ComputeBiquadCoefficients(Filter& section, double amplitude) {
  section.taps = SecondOrderTaps(section, amplitude);
}

Filter DesignBandFilter(FilterType type, double gain, double frequency, double sampleRate, double Q) {
  Filter section;
  section.type = type;
  section.frequency = frequency;
  section.sampleRate = sampleRate;
  section.Q = Q;
  // Staying 1 Hz below Nyquist keeps the sine, and with it alpha, above 0.
  const double w = 2 * std::numbers::pi * std::min(frequency, sampleRate / 2 - 1) / sampleRate;
  section.cosine = std::cos(w);
  if (type == FilterType::LowPass6 || type == FilterType::HighPass6 || type == FilterType::AllPass6) {
    section.taps = FirstOrderTaps(type, w);
  } else {
    section.gain = gain;
    section.alpha = std::sin(w) / (2 * Q);
    ComputeBiquadCoefficients(section, std::exp(gain * (std::numbers::ln10 / 40)));
  }
  return section;
}

bool CanTakeOver(const Filter& from, const Filter& to) {
  // (1 - cosine) / (1 + cosine) is the square of the frequency as the sample rate bends it: near its half the octaves
  // are short.
  const double a = (1 - from.cosine) * (1 + to.cosine), b = (1 - to.cosine) * (1 + from.cosine);
  // The factor 2 applies to squares, so the limit is half an octave: at 48 kHz, 1000 and 1400 Hz
  // pass with a ratio of about 1.97, while 1500 Hz fails with 2.26.
  return from.type == to.type && a <= 2 * b && b <= 2 * a;
}

double PowerResponse(std::span<const Filter> sections, double frequency, double sampleRate) {
  // |c0 + c1 z^-1 + c2 z^-2|^2 in the half angle's sine: far below the sample rate the plain sum would cancel out.
  const double s = std::sin(std::numbers::pi * frequency / sampleRate), t = 4 * s * s;
  const auto power = [t](double c0, double c1, double c2) {
    const double whole = c0 + c1 + c2;
    return whole * whole - t * (c0 * c1 + 4 * c0 * c2 + c1 * c2) + t * t * c0 * c2;
  };
  double response = 1;
  for (const Filter& section : sections) {
    const Taps& taps = section.taps;
    // Where a filter lets nothing through, rounding can push the numerator just below 0.
    response *= std::max(power(taps.b0, taps.b1, taps.b2), 0.0) / power(1, taps.a1, taps.a2);
  }
  return response;
}

double ResponseInDecibels(std::span<const Filter> sections, double frequency, double sampleRate) {
  // The floor limits the result to -400 dB and keeps the logarithm finite.
  return 10 * std::log10(std::max(PowerResponse(sections, frequency, sampleRate), 1e-40));
}

}  // namespace ZAudioFilters
