#pragma once

#include <array>
#include <memory>
#include <vector>

#include "core/base/relaxed.h"
#include "dsp/filters/biquad.h"
#include "dsp/math/sample_ring.h"

/// What is made of the spectra of a signal.
enum class BlockProcessorKind {
  Average,          // of the last moments
  AverageInfinite,  // of all since the last reset
  Maximum,          // falls by 8.7 dB a second
  MaximumInfinite,  // never falls
};
constexpr int BlockProcessorKinds = 4;

/// Turns a stream of spectra into one. Spectra hold magnitudes, or in a logarithmic set their natural logarithms.
class BlockProcessor {
 public:
  static std::unique_ptr<BlockProcessor> Make(BlockProcessorKind kind);
  virtual ~BlockProcessor() = default;

  /// Gets ready for spectra of `bins` values that come `blocksPerSecond` times a second. What was gathered stays as
  /// long as it still fits. `seconds` is how far back the average reaches.
  virtual void Setup(int bins, double blocksPerSecond, double seconds) = 0;
  virtual void Reset() = 0;
  /// Allocates nothing.
  virtual void AddBlock(const float* spectrum) = 0;
  /// Before the first block a value far below all others.
  virtual void GetResult(float* result) const = 0;
};

struct BlockProcessorConfiguration {
  double averageLength = 0.1;  // seconds
  double overlap = 0.75;       // the part of a block that the next one shares, below 1
  bool multiLevel = false;     // five levels of resolution, each an octave below the last
  std::array<bool, BlockProcessorKinds> wanted = {};
  bool logarithmic = true;  // processors get logarithms of magnitudes; else the magnitudes themselves

  bool operator==(const BlockProcessorConfiguration&) const = default;
};

/// One signal under analysis. Its owner hands it to the analyzer, whose operations do all with it.
class BlockProcessorSet {
 public:
  /// Learns of every new spectrum.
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
    int passedOn = 0;  // so many of them has the next level, too
    std::array<ZAudioFilters::FilterState, 4> lowPass;
    std::array<std::unique_ptr<BlockProcessor>, BlockProcessorKinds> processors;
  };

  ZSampleRing ring;         // from the audio thread to the worker
  ZRelaxed<int> enough{0};  // so many waiting samples make a new spectrum
  bool HasEnough() const { return ring.GetWaiting() >= enough; }

  // The rest is under the analyzer's lock.

  BlockProcessorConfiguration configuration;
  int blockSize = 0;  // 0 until configured
  double sampleRate = 0;
  int hop = 0;  // samples from one block to the next
  std::array<Level, Levels> levels;
  std::array<ZAudioFilters::FilterState, 4> inputLowPass;
  int inputPhase = 0;  // so many samples the decimation still leaves out
  std::vector<Listener*> listeners;
};
