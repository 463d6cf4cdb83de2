#pragma once

#include "dsp/filters/biquad.h"

// The biquad coefficient formulas, shared by static designs and per-sample gain modulation.
// c: cosine of the angular frequency; amplitude: 10^(dB / 40).

namespace ZAudioFilters {

/// Keeps coefficients from being 0.
constexpr double NearlyZero = 1e-15f;

[[gnu::always_inline]] inline Taps Normalized(double b0, double b1, double b2, double a0, double a1, double a2) {
  const double f = 1 / a0;
  return {b0 * f + NearlyZero, b1 * f + NearlyZero, b2 * f + NearlyZero, a1 * f - NearlyZero, a2 * f - NearlyZero};
}

[[gnu::always_inline]] inline Taps PeakTaps(double c, double alpha, double amplitude) {
  // All six are multiplied by the amplitude: one division less.
  const double up = alpha * amplitude * amplitude;
  return Normalized(amplitude + up, -2 * c * amplitude, amplitude - up, amplitude + alpha, -2 * c * amplitude,
                    amplitude - alpha);
}

/// `root` is the square root of the amplitude. A high shelf is a low shelf mirrored at a quarter of the sample rate.
template <bool High>
[[gnu::always_inline]] inline Taps ShelfTaps(double c, double alpha, double amplitude, double root) {
  const double m = High ? -c : c, sign = High ? -1 : 1;
  const double more = amplitude + 1, less = amplitude - 1, slope = 2 * root * alpha;
  return Normalized(amplitude * (more - less * m + slope), sign * 2 * amplitude * (less - more * m),
                    amplitude * (more - less * m - slope), more + less * m + slope, sign * -2 * (less + more * m),
                    more + less * m - slope);
}

/// H(z) - 1: the section then passes only what it adds to the signal.
inline void SubtractDirectSignal(Taps& taps) {
  taps.b0 -= 1;
  taps.b1 -= taps.a1;
  taps.b2 -= taps.a2;
}

}  // namespace ZAudioFilters
