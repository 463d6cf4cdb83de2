#pragma once

#include <array>

#include "dsp/math/real_fft.h"

/// Estimates the fundamental of a monophonic signal from overlapping FFT blocks. ZPitchTracker filters the estimates.
///
///     ZPitchFFTBase::Block found;
///     while (count > 0)
///       if (analysis.Read(samples, count, found)) tracker.Take(found);
///
/// Allocates nothing. It has no lock: one thread at a time.
class ZPitchFFTBase {
 public:
  static constexpr int Size = 4096;

  struct Block {
    float level;       // of its loudest tone; half the amplitude for a sine
    double frequency;  // Hz; 0 when there is no fundamental
  };

  ZPitchFFTBase();

  /// Starts with an empty block.
  void SetSampleRate(double rate);
  /// The fraction by which blocks overlap, 0 to 1: more overlap lowers the latency and costs more CPU.
  void SetOverlap(double overlap);
  double GetBlocksPerSecond() const { return sampleRate / (Size - overlapSamples); }

  /// Consumes samples until a block is complete, then fills `found` and returns true. False when the samples ran out.
  bool Read(const float*& samples, int& count, Block& found);

 private:
  static constexpr int Bins = Size / 2;

  static const vec::RealFFT& GetTransform();
  static const float* GetWindow();

  void Prepare();
  Block Analyse();
  int FindFundamental(float quietest, float loudest);
  void IsolatePeaks(float floor);
  int WeighByHarmonics(int peak, float audible);
  double GetFrequency(int bin) const;

  double sampleRate = 44100;
  double overlap = 0.5;
  int overlapSamples = 0;
  int lowestBin = 0, highestBin = 0;  // the search range

  vec::RealFFT transform;
  const float* window;
  int start = 0, fill = 0;  // of the current block, which slides along `heard` until it reaches the end
  alignas(64) std::array<float, Size + Size / 4> heard;
  alignas(64) std::array<float, Size> spectrum, previousSpectrum;  // the latter only up to the highest bin
  float previousLoudest = 0;                                       // magnitude
  alignas(64) std::array<float, Bins> magnitudes, scores;          // scores: evidence that a bin is the fundamental
};
