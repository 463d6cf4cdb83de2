/*
 * Fills a window with weights and then sums them. GenerateSignalWindow computes the Kaiser window
 * itself from BesselI0, and takes the other shapes point by point from WindowAt. The two paths
 * place their points differently: Kaiser divides by n, the others by n - 1, so that they reach x =
 * 1 at the last sample.
 */
#include "dsp/math/signal_window.h"

#include <cmath>
#include <numbers>

#include "core/base/exception.h"
#include "dsp/math/vector_ops.h"

double BesselI0(double x) {
  double term = 1, sum = 1;
  // Each term is (x/2)^k / k!, made from the one before, and its square is added. For x = 2 the
  // squares 1, 1, 0.25 and 0.028 give 2.278 so far.
  for (int k = 1; k < 500 && term * term > 1e-17 * sum; ++k) {
    term *= x / 2 / k;
    sum += term * term;
  }
  return sum;
}

namespace {

/// The value at x, which runs from 0 to 1 over the window.
double WindowAt(ZSignalWindowType type, double x) {
  using std::numbers::pi;
  switch (type) {
    case ZSignalWindowType::Rectangular:
      return 1;
    case ZSignalWindowType::Hamming:
      return 0.53836 - 0.46164 * std::cos(2 * pi * x);
    case ZSignalWindowType::Hann:
      return 0.5 - 0.5 * std::cos(2 * pi * x);
    case ZSignalWindowType::Blackman:
      return 0.42 - 0.5 * std::cos(2 * pi * x) + 0.08 * std::cos(4 * pi * x);
    case ZSignalWindowType::Cosine:
      return std::sin(pi * x);
    case ZSignalWindowType::Lanczos: {
      const double t = 2 * x - 1;  // in radians: the ends are sin(1), not 0
      return std::abs(t) < 1e-50 ? 1 : std::sin(t) / t;
    }
    case ZSignalWindowType::Bartlett:
      return 1 - std::abs(2 * x - 1);
    case ZSignalWindowType::Gauss: {
      const double t = (2 * x - 1) / 0.4;
      return std::exp(-0.5 * t * t);
    }
    default:
      throw ZException("Unknown signal window type.");
  }
}

}  // namespace

void GenerateSignalWindow(ZSignalWindow& window, int length, ZSignalWindowType type) {
  const int n = std::max(length, 0);
  window.type = type;
  window.sum = window.energy = 0;
  window.values.assign(n, 1.0f);
  if (type == ZSignalWindowType::Kaiser) {
    // With beta = 0 the weights are all 1; 170 dB give 0.1102 * 161.3 = 17.8.
    const double beta = window.kaiserAttenuation < 20 ? 0 : 0.1102 * (window.kaiserAttenuation - 8.7);
    const double scale = 1 / BesselI0(beta);
    // One period: the peak is at n / 2, and the value at n would equal the first.
    for (int i = 0; i < n; ++i) {
      const double t = 2.0 * i / n - 1;
      window.values[i] = float(BesselI0(beta * std::sqrt(1 - t * t)) * scale);
    }
  } else {
    for (int i = 0; i < n; ++i) {
      // For 1 or 2 samples WindowAt is still called, so that an unknown type throws; x = 0 avoids
      // a division by zero at n = 1.
      const float value = float(WindowAt(type, n > 2 ? double(i) / (n - 1) : 0));
      if (n > 2) window.values[i] = value;
    }
  }
  window.sum = float(vec::sum(window.values.data(), n));
  window.energy = float(vec::dot(window.values.data(), window.values.data(), n));
}

const ZEnumNames& NamesOf(ZSignalWindowType) {
  static constexpr const char* names[] = {"Rectangular", "Hamming",  "Hann",  "Blackman", "Cosine",
                                          "Lanczos",     "Bartlett", "Gauss", "Kaiser"};
  return EnumTable<names>;
}
