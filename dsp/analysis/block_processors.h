#pragma once

#include <array>
#include <memory>
#include <vector>

#include "core/base/relaxed.h"
#include "dsp/filters/biquad.h"
#include "dsp/math/sample_ring.h"

/// How the successive spectra of a signal are combined.
enum class BlockProcessorKind {
  Average,          // moving average
  AverageInfinite,  // average since the last reset
  Maximum,          // falls by 8.7 dB a second
  MaximumInfinite,  // never falls
};
constexpr int BlockProcessorKinds = 4;

/// What the processors of a set combine.
enum class SpectrumScale {
  Logarithms,  // natural ones of the magnitudes: as the eye sees levels
  Magnitudes,
};

/// Turns a stream of spectra into one. Spectra hold what the set's scale says.
class BlockProcessor {
 public:
  static std::unique_ptr<BlockProcessor> Make(BlockProcessorKind kind);
  virtual ~BlockProcessor() = default;

  /// Prepares for spectra of `bins` values that arrive `blocksPerSecond` times a second. Accumulated data is kept if it
  /// is still compatible. `seconds` is the averaging time.
  virtual void Setup(int bins, double blocksPerSecond, double seconds) = 0;
  virtual void Reset() = 0;
  /// Allocates nothing.
  virtual void AddBlock(const float* spectrum) = 0;
  /// Before the first block, every bin is far below any real level.
  virtual void GetResult(float* result) const = 0;
};

struct BlockProcessorConfiguration {
  double averageLength = 0.1;  // seconds
  double overlap = 0.75;       // fraction of a block that the next one overlaps, below 1
  bool multiLevel = false;     // five levels of resolution, each an octave below the last
  std::array<bool, BlockProcessorKinds> wanted = {};
  SpectrumScale scale = SpectrumScale::Logarithms;

  /// Squares of the magnitudes in place of logarithms: pauses lower an average evenly, and don't change its colour.
  bool TakesPowers(BlockProcessorKind kind) const {
    return scale == SpectrumScale::Logarithms && kind == BlockProcessorKind::AverageInfinite;
  }

  bool operator==(const BlockProcessorConfiguration&) const = default;
};

/// The analysis state of one signal. Its owner passes it to the analyzer's operations.
class BlockProcessorSet {
 public:
  /// Notified of every new spectrum.
  class Listener {
   public:
    /// On the worker, with the analyzer locked.
    virtual void OnSpectrum(BlockProcessorSet& set) = 0;

   protected:
    ~Listener() = default;
  };

 private:
  friend class ZSpectralAnalyzer;
  friend class ZSpectralAnalyzerAdvanced;

  static constexpr int Levels = 5;

  struct Level {
    std::vector<float> samples;  // a block, the oldest first
    int fill = 0;
    int passedOn = 0;  // samples already passed on to the next level
    std::array<ZAudioFilters::FilterState, 4> lowPass;
    std::array<std::unique_ptr<BlockProcessor>, BlockProcessorKinds> processors;
  };

  ZSampleRing ring;         // from the audio thread to the worker
  ZRelaxed<int> enough{0};  // queued samples needed for a new spectrum
  bool HasEnough() const { return ring.GetWaiting() >= enough; }

  // The rest is under the analyzer's lock.

  BlockProcessorConfiguration configuration;
  int blockSize = 0;      // 0 until configured
  double sampleRate = 0;  // as the FFT gets the signal: high rates are decimated
  int hop = 0;            // hop size in samples
  std::array<Level, Levels> levels;
  std::array<ZAudioFilters::FilterState, 4> inputLowPass;
  int inputPhase = 0;  // samples that the decimator still skips
  std::vector<Listener*> listeners;
};
