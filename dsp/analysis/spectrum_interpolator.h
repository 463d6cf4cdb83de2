#pragma once

#include <array>

/// The bins of a displayed or stored spectrum: evenly spaced by pitch, from 20 Hz to 20 kHz.
constexpr int SpectrumBins = 1024;
/// Linear magnitudes.
using Spectrum = std::array<float, SpectrumBins>;

/// Maps the magnitudes of a Fourier transform onto bins that are evenly spaced by pitch.
class SpectrumInterpolator {
 public:
  /// What a bin makes of the several magnitudes that it covers.
  enum class Aggregation { Maximum, Mean };

  /// `count` bins, at most SpectrumBins, share the range from `lowest` to `highest` (Hz).
  void Setup(int fftSize, double sampleRate, double lowest, double highest, int count);
  /// Low bins lie between two magnitudes, high ones aggregate several. From half the sample rate on there is
  /// nothing: 0.
  void Apply(const float* magnitudes, float* bins, Aggregation aggregation = Aggregation::Maximum) const;
  /// The middle of a bin, in Hz.
  double GetFrequency(int bin) const { return frequencies[bin]; }

 private:
  int count = 0;
  int between = 0;  // so many bins lie between magnitudes
  std::array<double, SpectrumBins> frequencies;
  std::array<int, SpectrumBins> below;       // the magnitude under each bin
  std::array<float, SpectrumBins> fraction;  // how far the bin lies above it
  int last = 0;                              // of the magnitudes
};
