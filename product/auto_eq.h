#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "core/threads/view_slot.h"
#include "core/threads/worker.h"
#include "dsp/analysis/advanced_analyzer.h"
#include "dsp/analysis/sonogram_history.h"
#include "plugin/equalizer/band_point.h"
#include "product/auto_eq_curve.h"
#include "product/auto_eq_fit.h"

class ZEqualizerBase;

/// What an editor shows of the automatic equalizer; null without one. Called on the event thread.
class AutoEqualizerView {
 public:
  /// The analyses, the capture, drawing or the running job: what can be pressed, and which curves are shown.
  virtual void AutoEqualizerChanged() = 0;
  virtual void ShowInformation(const ZString& text) = 0;
  virtual void ShowError(const ZString& text) = 0;

 protected:
  ~AutoEqualizerView() = default;
};

/// The automatic equalizer (match EQ): it compares two long-term spectra and fits the equalizer's bands to their
/// difference, to make one sound like another or to keep it clear of a mix. The spectra are captured from the playing
/// audio, analysed from audio files, loaded, or drawn. Its analyzer is also the one that the editor shows.
///
///     core.ToggleAnalysis(Analysis::Target);    // play the sound
///     core.ToggleAnalysis(Analysis::Target);
///     core.LoadAndAnalyseAudioFile("how it should sound.flac", Analysis::Source);
///     core.Equalize(false);
///
/// Any thread but the audio thread, unless said otherwise. Long jobs run on the plug-in's worker, one at a time: a new
/// one takes the place of the old.
class FelquistCore final : public ZEventTarget {
 public:
  enum class Analysis {
    Target,  // of the sound that is processed
    Source,  // of how it should sound, or of the mix
  };

  /// The equalizer outlives it. A product that fits peak and shelf filters only passes `passNotchUnavailable`.
  explicit FelquistCore(ZEqualizerBase& equalizer, bool passNotchUnavailable = true);
  ~FelquistCore() override;

  /// Call before processing starts. Without the plug-in's worker the core runs its own.
  void SetWorker(ZWorker& next);
  void SetSampleRate(double rate);
  /// Has the worker apply changed analyzer settings.
  void RequestUpdate();
  /// Smoothing of the displayed and of the compared spectra, 0 to 0.2. Safe on the audio thread.
  void SetSmoothness(double smoothness);
  /// Of the display, in seconds, for products that have it as a parameter. The audio thread, too.
  void SetAverageLength(double seconds);

  // On the audio thread, under the equalizer's lock.

  /// True while a capture collects audio; the filters rest meanwhile. It pauses while no editor is open, and while the
  /// host renders a file.
  bool IsListening() const { return capturing && analyzer.displayAttached && !isOffline; }
  void SetOffline(bool next) { isOffline = next; }
  void FeedInput(const float* const* inputs, int frames, int channels);
  void FeedOutput(const float* const* outputs, const float* const* sideChain, int frames, int channels);
  /// For times in which the host doesn't process. Any thread, under the equalizer's lock.
  void FeedSilence(int frames);

  // Analyses.

  /// Starts a capture of the playing audio, or stops it and stores the result as this analysis. False when
  /// nothing was heard: the old analysis stays.
  bool ToggleAnalysis(Analysis which);
  bool IsCapturing() const { return capturing; }
  bool IsCapturingSource() const { return capturing && capturingSource; }
  BlockProcessorSet& GetCaptureSet() { return capture; }

  /// Analyses a whole sound file, whatever is played meanwhile.
  void LoadAndAnalyseAudioFile(const ZString& path, Analysis which);
  /// Both throw on a file error; the analysis is then unchanged.
  void LoadSourceAnalysis(const ZString& path);
  /// Refuses an undefined analysis, and any while the source is undefined.
  void SaveAnalysis(const ZString& path, Analysis which = Analysis::Source);

  /// Drawing the source. What was drawn becomes the analysis when it is switched off. An earlier one stays until a
  /// point is moved.
  void SwitchDrawing(bool on);
  bool IsDrawing() const { return drawing; }
  /// Whoever shows the drawing calls it when the display's resolution has changed.
  void FitDrawingToDisplay();

  /// Nothing when it isn't defined.
  std::optional<Spectrum> GetAnalysis(Analysis which) const;

  /// True when both analyses are defined, and neither a capture nor drawing is under way.
  bool CanEqualize() const;
  /// Whether Equalize would take away bands that are heard and that are not as its own last run has left them. On the
  /// event thread.
  bool WouldReplaceBands() const;
  /// Sets the bands, or tells the view why not. `separate`: cuts where the source is loud.
  void Equalize(bool separate);
  /// The bands as its last run has left them; none before the first one.
  std::vector<BandPoint> GetLastFit() const;

  /// Of the running job, 0 to 1; negative without one.
  double GetProgress() const { return progress; }
  void StopJob();
  /// Ends a capture, whose result becomes the analysis, drawing, and a job, which leaves none.
  void EndWork();

  /// Saves or loads the analyses and settings, except those of the analyzer.
  void Serialize(const ZStoreRecord& store);

  ZSpectralAnalyzerAdvanced analyzer;
  ZSonogramHistory sonogram{analyzer};

  // Settings.

  ZRelaxed<int> maximumBands{4};         // 1 to 7
  ZRelaxed<double> lowestFrequency{20};  // Hz
  ZRelaxed<double> highestFrequency{20000};
  ZRelaxed<double> spaceInMixLimit{-40};  // dB, -100 to 0
  ZRelaxed<ZFAAlgorithm> algorithm{ZFAAlgorithm::Default};
  ZRelaxed<bool> neverAmplify{false};
  const bool passNotchUnavailable;  // disablePassNotch stays on, and is neither shown nor stored
  ZRelaxed<bool> disablePassNotch{passNotchUnavailable};

  /// Under GetLock().
  ZEnvelope adaptionCurve;  // relative size of each correction, before and after
  ZEnvelope drawnCurve;     // dB over log10 of Hz
  ZSynchronizer& GetLock() { return lock; }

  ZViewSlot<AutoEqualizerView> view;
  /// The bands were set. On the event thread.
  ZEvent<ZOnNotifyParams> onBandsChanged;

 private:
  /// A job runs in steps, and may be stopped after each, so only what the last one returns changes anything.
  struct Step {
    double progress;                 // 1 when the job is done
    std::function<void()> result{};  // writes what it has found
  };
  using Job = std::function<Step()>;

  void StartJob(Job job);
  void ContinueJob(int number, const std::shared_ptr<Job>& job);
  bool FinishStep(int number, const Step& step);
  bool EndCapture(Analysis which);
  void RequestAnalysis();

  void SetAnalysis(Analysis which, const Spectrum& spectrum);
  /// The source if drawing ended now. Under the lock.
  Spectrum GetDrawnSource() const;
  /// Before an analysis begins: the drawing would later replace its result.
  void EndDrawing();
  std::unique_ptr<BandFitter> PrepareFit(FilterFitContext& context, bool separate);
  void SetBands(const std::vector<FittedBand>& fitted);
  void Notify();

  ZEqualizerBase& equalizer;
  BlockProcessorSet capture;
  ZRelaxed<bool> capturing{false}, capturingSource{false};  // written under the equalizer's lock
  ZRelaxed<bool> drawing{false};
  ZRelaxed<bool> isOffline{false};

  mutable ZLock lock;              // for copying what it guards
  std::vector<BandPoint> lastFit;  // under it
  std::optional<Spectrum> analyses[2];
  std::vector<ZEnvelope::ControlPoint> pointsBefore;  // of the drawn curve, when drawing began

  // Written under the equalizer's lock, so that no result comes after the stop.
  ZRelaxed<int> jobNumber{0};  // of the one that runs; others have been stopped
  ZRelaxed<double> progress{-1};

  int analysisRequest = -1;  // the worker's number for it
  ZWorker* worker;
  ZWorker ownWorker;  // the last member: its jobs end first
};
