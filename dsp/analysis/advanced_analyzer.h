#pragma once

#include <algorithm>
#include <optional>

#include "core/values/color.h"
#include "core/values/enum_catalogue.h"
#include "dsp/analysis/gaussian_smoother.h"
#include "dsp/analysis/spectral_analyzer.h"
#include "dsp/envelopes/envelope.h"

struct ZStoreRecord;

/// The channels whose spectra are shown. Fallback: Mix.
enum class ZSpectralAnalyzerChannelMode { Left, Right, Mix, LeftAndRight };
const ZEnumNames& NamesOf(ZSpectralAnalyzerChannelMode);

/// Notifications from the analyzer to the graphs that display it.
class AnalyzerDisplay : public BlockProcessorSet::Listener {
 public:
  /// New settings were applied. Called on the thread that applied them, with the analyzer locked.
  virtual void OnSettingsChanged() = 0;

 protected:
  ~AnalyzerDisplay() = default;
};

/// The spectrum analyzer with all its user settings. The audio thread writes samples into it, a worker turns them into
/// FFT spectra, and the editor reads those.
///
///     const int analysis = worker.AddRequest([&] { analyzer.Process(); });
///     if (analyzer.FeedAnalyzerInput(outputs, frames, channels)) worker.Request(analysis);    // audio thread
///     analyzer.GetSpectrum(analyzer.GetDisplaySet(), spectrum, BlockProcessorKind::Average);    // editor
class ZSpectralAnalyzerAdvanced : public ZSpectralAnalyzer {
 public:
  enum class ViewType { Normal, ThirdOctaves, Octaves };

  struct CurveLook {
    ZRelaxed<bool> fill{false};
    ZRelaxed<bool> peaks{false};            // the strongest peaks are labelled
    ZRelaxed<bool> showColorValues{false};  // as a strip of colours, too
    ZRelaxed<bool> showColorValuesFill{false};
    ZRelaxed<bool> overrideColor{true};  // `color` replaces the style's colour
    ZRelaxed<ZColor> color{ZColor(172, 0, 0)};
  };
  struct ProcessorSettings : CurveLook {
    ZRelaxed<bool> enabled{false};
  };

  ZSpectralAnalyzerAdvanced();

  // Settings. Any thread may change them. Analysis settings take effect with the next Update, the others at once.
  // Numbers are kept as they were loaded, even out of range, and are clamped where they are used.

  ZRelaxed<double> sampleRate{44100};
  ZRelaxed<bool> enabled{true};
  ZRelaxed<bool> useSideChain{false};     // the owner feeds the side-chain in place of the output,
  ZRelaxed<bool> pre{false};              // or the input,
  ZRelaxed<bool> enableWhenHidden{true};  // the display goes on when its editor has been closed
  ZRelaxed<bool> freeze{false};           // the display; captures go on. Not saved
  ZRelaxed<ZSpectralAnalyzerChannelMode> channelMode{ZSpectralAnalyzerChannelMode::Mix};
  /// How Mix takes the second channel: 1 as it is, -1 inverted, 0 not at all, as the side of a middle. Not saved.
  ZRelaxed<float> secondInMix{1};

  ZRelaxed<int> blockSizePower{12};
  ZRelaxed<int> overlapPower{2};          // log2 of the overlap factor of the FFT blocks
  ZRelaxed<bool> superResolution{false};  // multi-resolution analysis: small blocks on five levels
  ZRelaxed<ZSignalWindowType> windowType{ZSignalWindowType::Hann};
  ZRelaxed<double> timeResolution{0};
  ZRelaxed<double> averageLength{0.1};  // seconds
  ZRelaxed<double> smoothness{0.01};    // 0 to 1; editors offer up to 0.2
  std::array<ProcessorSettings, BlockProcessorKinds> processors;

  ZRelaxed<double> slope{3};  // dB an octave
  ZRelaxed<double> gain{0};   // dB
  ZRelaxed<double> deharmonize{0};
  ZRelaxed<double> decay{0};           // of the curves: 0 falls at once, 1 never
  ZRelaxed<double> prefilterDepth{1};  // weight of the prefilter
  ZRelaxed<ViewType> viewType{ViewType::Normal};
  ZRelaxed<int> bandCount{0};  // above 0: overrides the view type's band count; not saved
  ZRelaxed<bool> maximizedSmoothing{false};
  ZRelaxed<bool> normalize{true};
  ZRelaxed<int> resolution{-60};  // dB: the lower end of the display
  ZRelaxed<double> opacity{1};

  ZRelaxed<bool> sonogramEnabled{false};
  ZRelaxed<double> sonogramOpacity{1};
  std::array<ZRelaxed<ZColor>, 5> sonogramColors;  // from silence to full level

  ZRelaxed<bool> comparisonEnabled{false};
  CurveLook comparisonLook;

  // The clamped numbers that are used outside of the analyzer too.

  int GetBlockSizePower() const { return std::clamp(blockSizePower.Get(), 10, 18); }
  int GetOverlapPower() const { return std::clamp(overlapPower.Get(), 0, 12); }
  double GetAverageLength() const { return std::clamp(averageLength.Get(), 0.0, 1.0); }
  double GetSmoothness() const { return std::clamp(smoothness.Get(), 0.0, 1.0); }
  double GetSlope() const { return std::clamp(slope.Get(), -9.0, 9.0); }
  double GetDeharmonize() const { return std::clamp(deharmonize.Get(), 0.0, 1.0); }
  double GetDecay() const { return std::clamp(decay.Get(), 0.0, 1.0); }
  int GetResolution() const { return std::clamp(resolution.Get(), -180, -30); }
  double GetOpacity() const { return std::clamp(opacity.Get(), 0.0, 1.0); }
  double GetSonogramOpacity() const { return std::clamp(sonogramOpacity.Get(), 0.0, 1.0); }

  // Under GetLock().

  Spectrum comparison = {};
  ZEnvelope prefilter;  // dB over log10 of Hz; what it raises is shown lower

  /// Saves the settings into an item, or loads them. Loading takes effect with the next Update.
  void SerializeSettings(const ZStoreRecord& store);

  /// Applies the settings. Slow: never call it on the audio thread, or under a lock that the audio thread takes.
  void Update();
  /// Defers Update to the next Process. Any thread.
  void RequestUpdate() { updateRequested.store(true, std::memory_order_release); }

  /// Registers another signal that is analysed like the displayed one, for one kind of result or, without `kind`, for
  /// all. Call it before any audio is fed; the set must live as long as the analyzer is used.
  void AddConsumer(BlockProcessorSet& set, std::optional<BlockProcessorKind> kind);
  /// Null detaches the display. Once this returns, the old display gets no more calls.
  void SetDisplay(AnalyzerDisplay* display);
  /// An editor is about to show the analyzer.
  void PrepareDisplay() { displaySet.ring.Load(); }
  /// True while an editor shows the analyzer. Nothing is fed before the first editor opens; captures need an open one.
  ZRelaxed<bool> displayAttached{false};

  // Input, on the audio thread: these only copy the samples. They return true when Process has work to do. A null
  // channel is silent.

  /// False while nobody would see what is fed.
  bool IsFollowing() const { return displayAttached || (isFollowing && enableWhenHidden); }
  bool FeedAnalyzerInput(const float* const* channels, int frames, int channelCount);
  /// Never drops samples: when the worker is more than a second behind, the calling thread does the analysis.
  bool FeedAnalysisInput(const float* const* channels, int frames, int channelCount, BlockProcessorSet& set);
  /// Silence for all sets, while the host doesn't process. Not while another thread feeds.
  bool AddSilenceToAll(int count);

  /// Analyses what was fed. On a worker, and once more before a capture is read.
  void Process();
  /// For sound files: analyses the same signal as FeedAnalysisInput, but at once and on this thread.
  void AnalyzeChannels(const float* const* channels, int frames, int channelCount, BlockProcessorSet& set);
  /// Resets all sets.
  void Reset();

  // For the display, on the event thread.

  /// The signal that is displayed, and the right channel where left and right are displayed apart.
  BlockProcessorSet& GetDisplaySet() { return displaySet; }
  BlockProcessorSet& GetRightDisplaySet() { return rightSet; }
  void ApplyPrefilterWeights(Spectrum& spectrum);
  /// Slope, gain, smoothing and bands.
  void PostProcess(Spectrum& spectrum);
  /// Raises the loudest of all curves to 0 dB when that is switched on.
  void Normalize(Spectrum& spectrum, float loudest) const;

 private:
  struct Consumer {
    BlockProcessorSet* set;
    std::optional<BlockProcessorKind> kind;
  };

  void UpdatePrefilter();

  std::atomic<bool> updateRequested{false};
  // The applied settings. Update writes them, the audio thread reads them.
  ZRelaxed<bool> active{false};  // the analyzer or its sonogram
  ZRelaxed<ZSpectralAnalyzerChannelMode> activeChannelMode{ZSpectralAnalyzerChannelMode::Left};

  bool isFollowing = false;  // audio thread: the display is fed, with an editor or after it

  BlockProcessorSet displaySet, rightSet;
  std::vector<Consumer> consumers;

  // Under the lock.

  AnalyzerDisplay* display = nullptr;
  ZGaussianSmoother smoother;
  Spectrum prefilterWeights;
};
