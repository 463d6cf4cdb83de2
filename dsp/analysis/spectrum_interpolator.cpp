/*
 * Maps evenly spaced FFT magnitudes onto logarithmically spaced bins. Setup works out once where
 * the bins lie among the magnitudes and splits them into a low group that interpolates and a high
 * group that aggregates. Apply only reads those tables, so Setup has to come first.
 */
#include "dsp/analysis/spectrum_interpolator.h"

#include <algorithm>
#include <cmath>

#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"

double SpectrumInterpolator::GetFrequencyAt(double bin) const {
  return lowest * std::pow(10, bin / binsPerDecade);
}

void SpectrumInterpolator::Setup(int fftSize, double sampleRate, double newLowest, double highest, int newCount) {
  lowest = newLowest;
  count = newCount;
  binsPerDecade = count / std::log10(highest / lowest);
  last = fftSize / 2 - 1;
  const auto getPosition = [&](double frequency) {
    return std::min(frequency, sampleRate / 2 - 1) * fftSize / sampleRate;
  };

  // As long as the bins are no farther apart than the magnitudes, they lie between two of these.
  double previous = 0;
  for (between = 0; between < count; between++) {
    const double position = getPosition(GetFrequency(between));
    // The first bin is always interpolated, as the high group starts from the bin before it. For
    // 1024 bins from 20 Hz to 20 kHz, 4096 points at 44100 Hz put the split near 1.6 kHz.
    if (between > 0 && position > previous + 1) break;
    first[between] = std::min(int(position), last);
    fraction[between] = float(position - first[between]);
    previous = position;
  }
  // From here on a magnitude belongs to the bin in which its frequency lies.
  for (int i = between; i <= count; i++) first[i] = std::min(int(std::ceil(getPosition(GetEdge(i)))), last + 1);
  // Goes on right after the last lower neighbour, so that no magnitude is skipped: a centre at
  // 10.7 and an edge at 11.2 give 11, not 12.
  if (between < count) first[between] = first[between - 1] + 1;
}

void SpectrumInterpolator::Apply(const float* magnitudes, float* bins, Aggregation aggregation) const {
  // Between two magnitudes the curve is straight in decibels.
  constexpr float Nothing = 1e-37f;
  float lower[SpectrumBins], upper[SpectrumBins];
  for (int i = 0; i < between; i++) {
    lower[i] = magnitudes[first[i]];
    upper[i] = magnitudes[std::min(first[i] + 1, last)];
    if (std::min(lower[i], upper[i]) < Nothing) lower[i] = upper[i] = 0;
  }
  vec::log(lower, between);
  vec::log(upper, between);
  // Magnitudes 1 and 0.01 with a fraction of 0.5 give 0.1.
  for (int i = 0; i < between; i++) bins[i] = lower[i] + (upper[i] - lower[i]) * fraction[i];
  vec::exp(bins, between);

  for (int i = between; i < count; i++) {
    const int from = first[i], end = first[i + 1];
    // Edges above Nyquist are clamped to one position, so all bins after the first empty one are
    // empty too.
    if (from == end) return vec::zero(bins + i, count - i);
    bins[i] = aggregation == Aggregation::Maximum ? vec::maxAbs(magnitudes + from, end - from)
                                                  : float(vec::sum(magnitudes + from, end - from) / (end - from));
  }
}
