#pragma once

#include <array>

#include "dsp/math/real_fft.h"

/// Finds the fundamental of a single voice in blocks that overlap. What counts of it, ZPitchTracker decides.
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

  void SetSampleRate(double rate);
  /// The part of a block that the next one hears again, 0 to 1: more finds changes sooner and costs more.
  void SetOverlap(double overlap);
  double GetBlocksPerSecond() const { return sampleRate / (Size - overlapSamples); }

  /// Takes samples until a block is complete, which `found` then describes: true. False when there were too few.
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
  int lowestBin = 0, highestBin = 0;  // those that are searched

  vec::RealFFT transform;
  const float* window;
  int start = 0, fill = 0;  // of the block in `heard`, along which it moves until there is no room behind it
  alignas(64) std::array<float, Size + Size / 4> heard;
  alignas(64) std::array<float, Size> spectrum, previousSpectrum;  // the latter only up to the highest bin
  alignas(64) std::array<float, Bins> magnitudes, scores;          // the latter: how much speaks for each bin
};
