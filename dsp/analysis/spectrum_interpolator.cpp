#include "dsp/analysis/spectrum_interpolator.h"

#include <algorithm>
#include <cmath>

#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"

void SpectrumInterpolator::Setup(int fftSize, double sampleRate, double lowest, double highest, int newCount) {
  count = newCount;
  last = fftSize / 2 - 1;
  const double start = std::log10(lowest), step = (std::log10(highest) - start) / count;
  bool apart = false;
  double previous = 0;
  for (int i = 0; i < count; i++) {
    frequencies[i] = std::pow(10, start + (i + 0.5) * step);
    const double position = std::min(frequencies[i], sampleRate / 2 - 1) * fftSize / sampleRate;
    // Once a bin is more than a magnitude away from the one before, all are.
    apart = apart || (i > 0 && position > previous + 1);
    if (!apart) between = i + 1;
    below[i] = std::min(int(position), last);
    fraction[i] = float(position - below[i]);
    previous = position;
  }
}

void SpectrumInterpolator::Apply(const float* magnitudes, float* bins, Aggregation aggregation) const {
  // Between two magnitudes the curve is straight in decibels.
  constexpr float Nothing = 1e-37f;
  float lower[SpectrumBins], upper[SpectrumBins];
  for (int i = 0; i < between; i++) {
    lower[i] = magnitudes[below[i]];
    upper[i] = magnitudes[std::min(below[i] + 1, last)];
    if (std::min(lower[i], upper[i]) < Nothing) lower[i] = upper[i] = 0;
  }
  vec::log(lower, between);
  vec::log(upper, between);
  for (int i = 0; i < between; i++) bins[i] = lower[i] + (upper[i] - lower[i]) * fraction[i];
  vec::exp(bins, between);

  for (int i = between; i < count; i++) {
    const int from = below[i - 1], end = below[i];
    if (from == end) return vec::zero(bins + i, count - i);
    bins[i] = aggregation == Aggregation::Maximum ? vec::maxAbs(magnitudes + from, end - from)
                                                  : float(vec::sum(magnitudes + from, end - from) / (end - from));
  }
}
