/*
 * Turns type, gain, frequency and Q into biquad coefficients scaled so that a0 is 1, and computes
 * the response of finished sections. DesignBandFilter builds a section from nothing. Retune renews
 * only the frequency, Q and the cosine and alpha derived from them; the taps stay old until
 * ComputeBiquadCoefficients is called. The second-order formulas read the stored cosine and alpha,
 * never the frequency itself.
 */
#include "dsp/filters/biquad_design.h"

#include <array>
#include <cmath>
#include <numbers>

#include "core/base/exception.h"
#include "dsp/math/lanes.h"

namespace ZAudioFilters {

namespace {

double GetAngularFrequency(double frequency, double sampleRate) {
  constexpr double Highest = 0.499;  // of the sample rate; closer to a half, a filter would ring for seconds
  // At 48000 Hz the limit is 23952 Hz, so the angle stays below pi. There is no lower limit.
  return std::min(frequency, Highest * sampleRate) * (2 * std::numbers::pi / sampleRate);
}

struct Turn {
  double cosine, sine;
};

/// Of an angle from 0 to pi, right to 1e-15. Both power series around pi / 2, side by side: modulated bands come here
/// every 32 samples, and the library takes longer.
[[gnu::always_inline]] inline Turn GetTurn(double angle) {
  using lanes::Double2;
  // With x = angle - pi / 2, the cosine is -sin(x) and the sine is cos(x). The first lane holds
  // the series of -sin(x) / x, which starts -1, 1/6; the second that of cos(x), which starts 1,
  // -1/2.
  static constexpr auto terms = [] {
    std::array<Double2, 11> result{Double2{-1, 1}};
    for (int i = 1; i < 11; i++) result[i] = result[i - 1] / Double2{-2.0 * i * (2 * i + 1), -2.0 * i * (2 * i - 1)};
    return result;
  }();
  const double x = angle - std::numbers::pi / 2, x2 = x * x, x4 = x2 * x2, x8 = x4 * x4;
  const auto two = [&](int i) { return terms[i] + terms[i + 1] * x2; };
  // Groups the eleven terms by powers of x2, so that many of the operations do not wait for each
  // other. The first lane still lacks one factor x, which the return adds.
  const Double2 sums = (two(0) + two(2) * x4) + x8 * ((two(4) + two(6) * x4) + x8 * (two(8) + terms[10] * x4));
  return {sums[0] * x, sums[1]};
}

// The coefficient formulas. c: cosine of the angular frequency; amplitude: 10^(dB / 40).

/// Keeps coefficients from being 0.
constexpr double NearlyZero = 1e-15f;

[[gnu::always_inline]] inline Taps Normalized(double b0, double b1, double b2, double a0, double a1, double a2) {
  const double f = 1 / a0;
  // The offsets have opposite signs for b and a, so coefficients that cancel exactly, as in a peak
  // of 0 dB, end up very slightly apart.
  return {b0 * f + NearlyZero, b1 * f + NearlyZero, b2 * f + NearlyZero, a1 * f - NearlyZero, a2 * f - NearlyZero};
}

[[gnu::always_inline]] inline Taps PeakTaps(double c, double alpha, double amplitude) {
  // All six are multiplied by the amplitude: one division less.
  const double up = alpha * amplitude * amplitude;
  // The gain at the centre is the amplitude squared, which is why the amplitude is 10^(dB / 40):
  // 12 dB gives about 1.995, and squared 3.98. At amplitude 1 numerator and denominator are equal
  // and the signal passes unchanged.
  return Normalized(amplitude + up, -2 * c * amplitude, amplitude - up, amplitude + alpha, -2 * c * amplitude,
                    amplitude - alpha);
}

/// `root` is the square root of the amplitude. A high shelf is a low shelf mirrored at a quarter of the sample rate.
template <bool High>
[[gnu::always_inline]] inline Taps ShelfTaps(double c, double alpha, double amplitude, double root) {
  // Mirroring turns the angle w into pi - w, which negates the cosine, and z into -z, which
  // negates b1 and a1 only.
  const double m = High ? -c : c, sign = High ? -1 : 1;
  const double more = amplitude + 1, less = amplitude - 1, slope = 2 * root * alpha;
  return Normalized(amplitude * (more - less * m + slope), sign * 2 * amplitude * (less - more * m),
                    amplitude * (more - less * m - slope), more + less * m + slope, sign * -2 * (less + more * m),
                    more + less * m - slope);
}

Taps FirstOrderTaps(FilterType type, double angularFrequency) {
  // The pole lies at e. Apart from the tiny offsets, the low pass has gain 1 at 0 Hz, and the high
  // pass 0 there and 1 at half the sample rate. The all-pass goes from -1 at 0 Hz to 1 at half the
  // sample rate.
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

[[gnu::always_inline]] inline Taps SecondOrderTaps(const Filter& section, double amplitude) {
  const double c = section.cosine, alpha = section.alpha;
  // For the types that ignore the amplitude: they share one denominator and differ only in the
  // numerator. The all-pass has the denominator's coefficients in reverse, which keeps its
  // magnitude at 1.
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

// Needs type, cosine and alpha to be set, and throws for the first-order types. The section's gain
// is neither read nor changed, so a caller that passes another amplitude has to keep it in step.
void ComputeBiquadCoefficients(Filter& section, double amplitude) {
  section.taps = SecondOrderTaps(section, amplitude);
}

Filter DesignBandFilter(FilterType type, double gain, double frequency, double sampleRate, double Q) {
  Filter section;
  section.type = type;
  // Keeps the requested frequency, even where the angle below is computed from the clamped one.
  section.frequency = frequency;
  section.sampleRate = sampleRate;
  section.Q = Q;
  const double w = GetAngularFrequency(frequency, sampleRate);
  const Turn turn = GetTurn(w);
  section.cosine = turn.cosine;
  if (type == FilterType::LowPass6 || type == FilterType::HighPass6 || type == FilterType::AllPass6) {
    // Gain and alpha stay 0 here, and Q has no influence on the taps.
    section.taps = FirstOrderTaps(type, w);
  } else {
    section.gain = gain;
    section.alpha = turn.sine * (0.5 / Q);
    // This is 10^(gain / 40): 0 dB gives 1, 40 dB gives 10.
    ComputeBiquadCoefficients(section, std::exp(gain * (std::numbers::ln10 / 40)));
  }
  return section;
}

void Retune(Filter& section, double frequency, double Q) {
  // Takes the sample rate from the section, which must therefore have been designed before.
  const auto [cosine, sine] = GetTurn(GetAngularFrequency(frequency, section.sampleRate));
  section.frequency = frequency;
  section.Q = Q;
  section.cosine = cosine;
  section.alpha = sine * (0.5 / Q);
}

// Leaves what the filter adds to its input: H - 1 has the same feedback, and the numerator minus
// the denominator, whose a0 is 1. A pass-through becomes silence.
void SubtractDirectSignal(Taps& taps) {
  taps.b0 -= 1;
  taps.b1 -= taps.a1;
  taps.b2 -= taps.a2;
}

void UpdateSectionCascade(std::span<Filter> cascade, std::span<const SectionSpecification> specifications,
                          double sampleRate) {
  // Sections beyond the last specification keep what they hold, and specifications beyond the last
  // section are ignored.
  for (size_t i = 0; i < std::min(cascade.size(), specifications.size()); i++) {
    // The names bind by position, so they must follow the order of the fields in
    // SectionSpecification.
    const auto& [Q, type, logFrequency, gain] = specifications[i];
    const double frequency = std::pow(10, logFrequency);
    // The frequency is given as a base 10 logarithm: 3 is 1000 Hz. At 48000 Hz, 4.5 is about 31623
    // Hz, above half the rate, and yields a pass-through instead of a filter clamped to the limit.
    cascade[i] = frequency <= sampleRate / 2 ? DesignBandFilter(type, gain, frequency, sampleRate, Q) : Filter();
  }
}

double PowerResponse(std::span<const Filter> sections, double frequency, double sampleRate) {
  // |c0 + c1 z^-1 + c2 z^-2|^2 in the half angle's sine: far below the sample rate the plain sum would cancel out.
  const double s = std::sin(std::numbers::pi * frequency / sampleRate), t = 4 * s * s;
  // Follows from cos w = 1 - t / 2 and cos 2w = 1 - 2t + t^2 / 2. At 0 Hz only the squared sum
  // remains. At half the sample rate t is 4, so the coefficients 1, 1, 0 give 4 - 4 = 0.
  const auto power = [t](double c0, double c1, double c2) {
    const double whole = c0 + c1 + c2;
    return whole * whole - t * (c0 * c1 + 4 * c0 * c2 + c1 * c2) + t * t * c0 * c2;
  };
  double response = 1;
  for (const Filter& section : sections) {
    const Taps& taps = section.taps;
    // Where the numerator is close to 0, as in a notch, rounding can take it below 0, which no
    // power can be.
    response *= std::max(power(taps.b0, taps.b1, taps.b2), 0.0) / power(1, taps.a1, taps.a2);
  }
  return response;
}

double ResponseInDecibels(std::span<const Filter> sections, double frequency, double sampleRate) {
  // The factor is 10 because this is a power already. The lower bound keeps the logarithm finite:
  // silence reads as -400 dB.
  return 10 * std::log10(std::max(PowerResponse(sections, frequency, sampleRate), 1e-40));
}

// Divides z in place and returns it. Since d is a copy, z may be divided by itself.
std::complex<double>& ComplexDivide(std::complex<double>& z, std::complex<double> d) {
  if (d == 0.0) throw ZException("Complex division by zero.");
  // Both parts are divided by the larger one of d first.
  if (std::abs(d.real()) >= std::abs(d.imag())) {
    // Dividing first avoids the square of d: for 1e200 + 1e200i that would overflow, while here
    // the ratio is 1 and `whole` 2e200.
    const double ratio = d.imag() / d.real(), whole = d.real() + d.imag() * ratio;
    return z = {(z.real() + z.imag() * ratio) / whole, (z.imag() - z.real() * ratio) / whole};
  }
  const double ratio = d.real() / d.imag(), whole = d.real() * ratio + d.imag();
  return z = {(z.real() * ratio + z.imag()) / whole, (z.imag() * ratio - z.real()) / whole};
}

}  // namespace ZAudioFilters
