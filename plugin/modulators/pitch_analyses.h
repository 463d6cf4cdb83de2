#pragma once

#include <array>
#include <span>
#include <vector>

#include "dsp/analysis/pitch_fft.h"

/// Pitch detection is expensive, so modulators with the same input and overlap share one FFT analysis: the first of
/// them in a round runs it. At high sample rates, up-sampling's too, it hears the means of a few samples each: its
/// blocks would be too short for low notes. Audio thread, except Prepare.
class ZPitchAnalyses {
 public:
  static constexpr int Count = 4;  // one for each modulator, if they all differ

  struct Source {
    int bus = 0;
    double overlap = 0;

    bool operator==(const Source&) const = default;
  };

  /// For pieces of up to `longestPiece` frames. Allocates.
  void Prepare(double sampleRate, int longestPiece);
  /// Before the modulators run for a piece.
  void BeginRound();

  /// Releases the listener's last analysis (-1 for none), and finds or starts one for the source.
  int Attach(int last, const Source& source);
  double GetBlocksPerSecond(int analysis) const { return analyses[analysis].fft.GetBlocksPerSecond(); }
  /// What is found in this round's piece. All listeners hand over the same samples.
  std::span<const ZPitchFFTBase::Block> Listen(int analysis, const float* samples, int frames);

 private:
  struct Analysis {
    ZPitchFFTBase fft;
    Source source;
    int listeners = 0;
    bool isDone = false;  // in this round
    std::vector<ZPitchFFTBase::Block> found;
    float sum = 0;  // of the samples that wait for their mean
    int summed = 0;

    void Search(const float* samples, int frames);
  };
  /// Takes samples until `means` is full or they run out, and returns how many means there are.
  int TakeMeans(Analysis& analysis, const float*& samples, int& frames, std::span<float> means) const;

  int samplesPerMean = 1;
  std::array<Analysis, Count> analyses;
};
