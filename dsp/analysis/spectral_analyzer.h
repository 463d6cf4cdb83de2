#pragma once

#include "core/base/relaxed.h"
#include "core/threads/lock.h"
#include "dsp/analysis/block_processors.h"
#include "dsp/analysis/spectrum_interpolator.h"
#include "dsp/filters/pass_filters.h"
#include "dsp/math/real_fft.h"
#include "dsp/math/signal_window.h"

/// The FFT spectrum analyzer behind the display and the automatic equalizer. It holds the state that all signals share;
/// each signal has its own BlockProcessorSet.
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
    double sampleRate = 44100;  // of the input
    int blockSize = 4096;       // a power of two
    double timeResolution = 0;  // 0 to 1: shortens the window down to 20 ms
    ZSignalWindowType windowType = ZSignalWindowType::Hann;
    double highestFrequency = 20000;  // where the last bin ends, or at Nyquist if that is lower

    bool operator==(const Settings&) const = default;
  };

  /// All sounds are analysed in the same way, whatever is set: their spectra will be compared.
  ZRelaxed<bool> isComparing{false};
  ZRelaxed<double> peakDetection{0};             // 0 to 1: attenuation between the peaks
  ZRelaxed<double> peakDetectionThreshold{-40};  // dB below the loudest peak; lower peaks are ignored

  ZSynchronizer& GetLock() { return lock; }

  /// After a change of the block size, sets must be configured again; until then they ignore input and are empty.
  void Setup(const Settings& settings);
  /// Accumulated data is kept if it is still compatible.
  void ConfigureBlockProcessorSet(BlockProcessorSet& set, const BlockProcessorConfiguration& configuration);
  /// Frees the buffers of a set that is not used for now. It ignores input until it is configured again.
  void ReleaseBlockProcessorSet(BlockProcessorSet& set);
  /// Clears the accumulated spectra.
  void ResetBlockProcessorSet(BlockProcessorSet& set);
  /// Also discards the buffered samples, for the start of an unrelated signal.
  void ClearBlockProcessorSet(BlockProcessorSet& set);

  /// Listeners are called in the order in which they were added, and never after RemoveListener has returned.
  void AddListener(BlockProcessorSet& set, BlockProcessorSet::Listener& listener);
  void RemoveListener(BlockProcessorSet& set, const BlockProcessorSet::Listener* listener);

  /// Analyses the samples on this thread.
  void AddSamples(BlockProcessorSet& set, const float* samples, int count);
  /// Analyses what the audio thread has written into the set.
  void AddWaitingSamples(BlockProcessorSet& set);

  /// Linear magnitudes; a full-scale sine reads 0.5. All 0 when the set has no processor of that kind.
  /// `deharmonize` from 0 to 1 removes harmonics.
  void GetSpectrum(BlockProcessorSet& set, Spectrum& spectrum, BlockProcessorKind kind, double deharmonize = 0);
  /// The centre frequency of a bin, in Hz.
  double GetFrequency(int bin) const { return interpolator.GetFrequency(bin); }
  double GetHighestFrequency() const { return interpolator.GetEdge(SpectrumBins); }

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
