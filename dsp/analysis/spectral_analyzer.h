#pragma once

#include "core/base/relaxed.h"
#include "core/threads/lock.h"
#include "dsp/analysis/block_processors.h"
#include "dsp/analysis/spectrum_interpolator.h"
#include "dsp/filters/pass_filters.h"
#include "dsp/math/real_fft.h"
#include "dsp/math/signal_window.h"

/// Turns sound into spectra, for the display and for the automatic equalizer. It holds what all signals share; each
/// signal has a set of its own.
///
///     analyzer.Setup(settings);
///     analyzer.ConfigureBlockProcessorSet(set, {.wanted = {true}});
///     analyzer.AddSamples(set, samples, count);
///     analyzer.GetSpectrum(set, spectrum, BlockProcessorKind::Average);
///
/// All operations take the analyzer's lock, under which nothing else is locked: any thread but the audio thread.
class ZSpectralAnalyzer {
 public:
  struct Settings {
    double sampleRate = 44100;  // of the samples that come in
    int blockSize = 4096;       // a power of two
    double timeResolution = 0;  // 0 to 1: shortens the window down to 20 ms
    ZSignalWindowType windowType = ZSignalWindowType::Hann;

    bool operator==(const Settings&) const = default;
  };

  ZRelaxed<double> peakDetection{0};             // 0 to 1: how much is taken off between the peaks
  ZRelaxed<double> peakDetectionThreshold{-40};  // dB below the loudest; peaks under it don't count

  ZSynchronizer& GetLock() { return lock; }

  /// Sets have to be configured again after a change of the block size; until then they take nothing and are empty.
  void Setup(const Settings& settings);
  /// What was gathered stays as long as it still fits.
  void ConfigureBlockProcessorSet(BlockProcessorSet& set, const BlockProcessorConfiguration& configuration);
  /// Forgets what was gathered of all samples until now.
  void ResetBlockProcessorSet(BlockProcessorSet& set);
  /// Forgets the samples, too: the next ones begin another sound.
  void ClearBlockProcessorSet(BlockProcessorSet& set);

  /// Listeners are called in the order in which they were added. Once RemoveListener returns, that one is not.
  void AddListener(BlockProcessorSet& set, BlockProcessorSet::Listener& listener);
  void RemoveListener(BlockProcessorSet& set, const BlockProcessorSet::Listener* listener);

  /// Analyses the samples on this thread.
  void AddSamples(BlockProcessorSet& set, const float* samples, int count);
  /// Analyses what the audio thread has written into the set.
  void AddWaitingSamples(BlockProcessorSet& set);

  /// Linear magnitudes; a sine at full level reads 0.5. All 0 when the set gathers nothing of that kind.
  /// `deharmonize` from 0 to 1 removes harmonics.
  void GetSpectrum(BlockProcessorSet& set, Spectrum& spectrum, BlockProcessorKind kind, double deharmonize = 0);
  /// The middle of a bin, in Hz.
  double GetFrequency(int bin) const { return interpolator.GetFrequency(bin); }

 private:
  void SetupWindow();
  void SetupLevel(BlockProcessorSet& set, int level);

  bool IsReady(const BlockProcessorSet& set) const { return set.blockSize > 0 && set.blockSize == transform.size(); }
  void AddToInput(BlockProcessorSet& set, float* samples, int count, int hop);
  void AddToLevel(BlockProcessorSet& set, int level, const float* samples, int count, int hop);
  void PassToNextLevel(BlockProcessorSet& set, int level, int hop);
  void AnalyzeBlock(BlockProcessorSet& set, int level, int hop);
  void IsolatePeaks();

  /// The magnitudes of one level, into `magnitudes`. False without such a processor.
  bool ReadLevel(BlockProcessorSet& set, int level, BlockProcessorKind kind, double deharmonize);
  void Deharmonize(double amount);
  void JoinLevels(BlockProcessorSet& set, Spectrum& spectrum, BlockProcessorKind kind, double deharmonize);

  ZLock lock;

  // Under the lock.

  Settings settings;
  int decimation = 1;
  double analysisRate = 44100;
  ZAudioFilters::PassFilterBank inputLowPass, levelLowPass;
  vec::RealFFT transform;
  ZSignalWindow window;
  SpectrumInterpolator interpolator;
  std::array<SpectrumInterpolator, BlockProcessorSet::Levels> levelInterpolators;

  std::vector<float> block;       // windowed, then its transform
  std::vector<float> magnitudes;  // half as many
  std::vector<float> copy;        // of them, for removing harmonics
};
