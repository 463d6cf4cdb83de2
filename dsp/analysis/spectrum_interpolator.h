#pragma once

#include <array>

/// The number of bins of a displayed or stored spectrum: logarithmically spaced from 20 Hz to 20 kHz.
constexpr int SpectrumBins = 1024;
constexpr double OctavesPerBin = 9.9658 / SpectrumBins;
/// Linear magnitudes.
using Spectrum = std::array<float, SpectrumBins>;

/// Maps linearly spaced FFT magnitudes onto logarithmically spaced bins.
class SpectrumInterpolator {
 public:
  /// How a bin combines several FFT magnitudes.
  enum class Aggregation { Maximum, Mean };

  /// `count` bins, at most SpectrumBins, share the range from `lowest` to `highest` (Hz).
  void Setup(int fftSize, double sampleRate, double lowest, double highest, int count);
  /// Low bins interpolate between two magnitudes, high ones aggregate several. Bins at and above Nyquist are 0.
  void Apply(const float* magnitudes, float* bins, Aggregation aggregation = Aggregation::Maximum) const;
  /// The centre frequency of a bin, in Hz.
  double GetFrequency(int bin) const { return GetFrequencyAt(bin + 0.5); }
  /// Where a bin begins and the one before it ends, in Hz.
  double GetEdge(int bin) const { return GetFrequencyAt(bin); }

 private:
  double GetFrequencyAt(double bin) const;

  double lowest = 0, binsPerDecade = 1;
  int count = 0;
  int between = 0;  // the number of interpolated bins
  // The magnitude below the middle of an interpolated bin; the first one that belongs to any other.
  std::array<int, SpectrumBins + 1> first;
  std::array<float, SpectrumBins> fraction;  // how far the middle lies above it
  int last = 0;                              // of the magnitudes
};
