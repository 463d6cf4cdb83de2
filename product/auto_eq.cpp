/*
 * Turns two long-term spectra into equalizer bands. A spectrum comes from a capture of the playing
 * audio, an audio file, a saved file or a drawn curve and ends up in `analyses`; Equalize derives
 * a correction from both, fits bands to it and hands them to the equalizer. Long work is a job,
 * which the worker calls step by step, and only the result of its last step changes shared state.
 * The equalizer's lock covers the capture flags, job number and progress, the core's own lock the
 * spectra, curves and last fit. Where both are held, the equalizer's is taken first.
 */
#include "product/auto_eq.h"

#include <cmath>
#include <new>

#include "core/base/exception.h"
#include "core/values/store_fields.h"
#include "core/values/value_units.h"
#include "dsp/analysis/spectrum_xml.h"
#include "dsp/envelopes/envelope_computer.h"
#include "dsp/envelopes/envelope_xml.h"
#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"
#include "plugin/base/automation_adapter.h"
#include "plugin/equalizer/equalizer_base.h"
#include "product/analysis_files.h"

namespace {

constexpr double LowestX = BandPoint::LowestFrequency, HighestX = BandPoint::HighestFrequency;
constexpr double LowestLevel = -180;  // dB, of all displays
constexpr int MostBands = 7;

constexpr const char* NothingToEqualize =
    "There is nothing to equalize, because the analysis shows it is already perfect.";
constexpr const char* NothingToSeparate =
    "Since you are trying to separate, you may want to use Settings/Space in mix limit controller to increase "
    "requested separation limit.";

// X is log10 of Hz, so 2 and 3 are 100 and 1000 Hz. The two inner points go between the end
// points, which keeps the points in order of X.
ZEnvelope MakeDrawnCurve() {
  ZEnvelope curve;
  curve.MinX = LowestX;
  curve.MaxX = HighestX;
  curve.MinY = -90;
  curve.MaxY = 0;
  curve.AddEndPoints(-20, -40);
  ZEnvelope::ControlPoint from, to;  // 0 dB from 100 to 1000 Hz
  from.X = 2;
  to.X = 3;
  curve.Points.insert(curve.Points.begin() + 1, {from, to});
  return curve;
}

/// What a drawn curve stands for, without the slope that the display adds to spectra (dB an octave).
Spectrum RenderDrawnCurve(const ZEnvelope& curve, double slope) {
  // This is ln(10) / 20, which lets exp() turn decibels into amplitudes: -20 dB becomes -2.303,
  // and that becomes 0.1.
  constexpr double NepersPerDecibel = 0.115129255;
  Spectrum spectrum;
  // Dividing by one less than the number of bins puts the first bin at LowestX and the last at
  // HighestX.
  ZEnvelopeComputer(curve).Render(spectrum.data(), LowestX, (HighestX - LowestX) / (SpectrumBins - 1), SpectrumBins);
  // The slope counts from the first bin. At 3 dB an octave, a bin two octaves up loses 6 dB.
  for (int i = 0; i < SpectrumBins; i++)
    spectrum[i] = float((spectrum[i] - slope * OctavesPerBin * i) * NepersPerDecibel);
  vec::exp(spectrum.data(), SpectrumBins);
  return spectrum;
}

/// A value in an item of its own. Without that, loading takes the default.
void StoreValue(const ZStoreRecord& store, const char* name, ZValue& value) {
  if (store.saving) return value.Save(store.item.GetOrAddSubItem(name));
  const ZXMLItem* const item = store.item.FindSubItem(name);
  value.Load(item ? *item : ZXMLItem());
  // A stored value may lie outside the range, so it is limited before anyone uses it.
  value.Clamp();
}

/// What was there stays when the item says nothing of it. What can't be read is not defined.
void StoreAnalysis(const ZStoreRecord& store, const char* name, std::optional<Spectrum>& analysis) {
  const ZString isDefined = ZString(name) + "Defined";
  if (store.saving) {
    store.item.SetAttribute(isDefined, analysis.has_value());
    // An undefined analysis also removes its old item, or a spectrum from an earlier save would
    // stay in the store.
    if (analysis)
      SerializeSpectrum(*analysis, store.Below(name));
    else
      store.item.RemoveSubItems(name);
  } else if (store.item.HasAttribute(isDefined)) {
    // From here the item decides. The old analysis goes first, so a false attribute, a missing
    // item or a spectrum that fails to load all leave it undefined.
    ZXMLItem* const item = store.item.FindSubItem(name);
    Spectrum spectrum;
    analysis.reset();
    if (item && store.item.GetBool(isDefined, false) && SerializeSpectrum(spectrum, {false, *item}))
      analysis = spectrum;
  }
}

// Reset comes first, because it would undo the fields set after it. The band keeps frequency as
// log10 of Hz, so 1000 Hz becomes 3, and a width in place of Q.
BandPoint MakeBand(const FittedBand& fitted) {
  BandPoint band;
  band.Reset(true);
  band.Enabled = true;
  band.Type = static_cast<int>(fitted.type);
  band.Frequency = std::log10(fitted.frequency);
  band.Gain = fitted.gain;
  band.Q = WidthFromQ(fitted.Q);
  band.Order = FittedBand::Order;
  return band;
}

}  // namespace

FelquistCore::FelquistCore(ZEqualizerBase& equalizer, bool passNotchUnavailable)
    : passNotchUnavailable(passNotchUnavailable),
      drawnCurve(MakeDrawnCurve()),
      equalizer(equalizer),
      worker(&ownWorker) {
  ResetCurveToLine(adaptionCurve, 0, 1);
  analyzer.enabled = false;
  analyzer.opacity = 0.5;
  for (auto& processor : analyzer.processors) {
    processor.fill = false;
    processor.overrideColor = true;
    processor.color = ZColor(0, 0x60, 0);
  }
  // The capture set gets the infinite average, which EndCapture later reads as the long-term
  // spectrum.
  analyzer.AddConsumer(capture, BlockProcessorKind::AverageInfinite);
}

// Jobs on the own worker use `this`, so that worker finishes while the members still exist.
FelquistCore::~FelquistCore() {
  ownWorker.Finish();
  DetachEvents();
}

// The request number belongs to the worker that gave it out, so the two change together.
void FelquistCore::SetWorker(ZWorker& next) {
  worker = &next;
  analysisRequest = next.AddRequest([this] { analyzer.Process(); });
}

void FelquistCore::SetSampleRate(double rate) {
  // A negative number means that no worker was set yet, so the core falls back on its own.
  if (analysisRequest < 0) SetWorker(ownWorker);
  analyzer.sampleRate = rate;
  RequestUpdate();
}

void FelquistCore::SetSmoothness(double smoothness) {
  if (smoothness == analyzer.smoothness) return;
  analyzer.smoothness = smoothness;
  RequestUpdate();
}

void FelquistCore::SetAverageLength(double seconds) {
  if (seconds == analyzer.averageLength) return;
  analyzer.averageLength = seconds;
  RequestUpdate();
}

void FelquistCore::RequestUpdate() {
  analyzer.RequestUpdate();
  RequestAnalysis();
}

void FelquistCore::RequestAnalysis() {
  // Requests made before a worker is set are dropped. SetSampleRate makes up for them, as it sets
  // one if needed and then asks for an update.
  if (analysisRequest >= 0) worker->Request(analysisRequest);
}

void FelquistCore::FeedInput(const float* const* inputs, int frames, int channels) {
  // This feeds the display only. A capture takes its audio in FeedOutput, even when the display
  // shows the input.
  if (analyzer.pre && analyzer.FeedAnalyzerInput(inputs, frames, channels)) RequestAnalysis();
}

void FelquistCore::FeedOutput(const float* const* outputs, const float* const* sideChain, int frames, int channels) {
  const float* const* const source = analyzer.useSideChain ? sideChain : outputs;
  if (analyzer.useSideChain && sideChain[1]) channels = std::max(channels, 2);  // of one processed channel, too
  bool hasEnough = !analyzer.pre && analyzer.FeedAnalyzerInput(source, frames, channels);
  // `|=` calls the right side even when hasEnough is already true. With a short-circuiting `||`
  // the capture would miss blocks.
  if (IsListening()) hasEnough |= analyzer.FeedAnalysisInput(source, frames, channels, capture);
  if (hasEnough) RequestAnalysis();
}

void FelquistCore::FeedSilence(int frames) {
  if (analyzer.AddSilenceToAll(frames)) RequestAnalysis();
}

bool FelquistCore::ToggleAnalysis(Analysis which) {
  // While a capture runs, either kind ends it, and the result is stored under the kind passed now,
  // not the one it began with.
  if (capturing) return EndCapture(which);
  EndDrawing();
  analyzer.isComparing = true;
  analyzer.Update();
  analyzer.ClearBlockProcessorSet(capture);
  {
    // The set is cleared before this point, and the audio thread sees both flags change together,
    // so no old audio gets into the new average.
    ZSynchronizerGuard hold(equalizer.lock);
    capturing = true;
    capturingSource = which == Analysis::Source;
  }
  Notify();
  return true;
}

bool FelquistCore::EndCapture(Analysis which) {
  {
    // Once the flag is cleared under this lock, no further block goes into the capture. If another
    // thread has ended it already, there is nothing left to store.
    ZSynchronizerGuard hold(equalizer.lock);
    if (!capturing) return true;
    capturing = false;
  }
  // Works off audio that was fed but not yet analysed, so the end of the capture counts. The
  // spectrum must be read after this.
  analyzer.Process();
  const Spectrum heard = GetLongTermSpectrum(analyzer, capture);
  analyzer.isComparing = false;
  RequestUpdate();
  const bool hasSound = HasSound(heard);
  if (hasSound) SetAnalysis(which, heard);
  Notify();
  return hasSound;
}

std::optional<Spectrum> FelquistCore::GetAnalysis(Analysis which) const {
  ZSynchronizerGuard hold(lock);
  // The copy is made before the guard lets go of the lock.
  return analyses[int(which)];
}

void FelquistCore::SetAnalysis(Analysis which, const Spectrum& spectrum) {
  {
    ZSynchronizerGuard hold(lock);
    analyses[int(which)] = spectrum;
  }
  Notify();
}

void FelquistCore::LoadAndAnalyseAudioFile(const ZString& path, Analysis which) {
  EndDrawing();
  StartJob([this, path, which, file = std::shared_ptr<AudioFileAnalysis>(), isComplete = false]() mutable -> Step {
    // The file is opened in the first step, on the worker, so its errors reach the user through
    // ContinueJob and not the caller.
    if (!file) file = std::make_shared<AudioFileAnalysis>(path, analyzer);
    if (!isComplete) {
      isComplete = !file->Continue();
      // Progress 1 would end the job without a result, so it stays below that until the spectrum
      // is returned in a step of its own.
      return {std::min(file->GetProgress(), 0.999)};
    }
    // The spectrum is computed here, outside the locks; only storing it waits for FinishStep. For
    // a file without sound this throws, and the old analysis stays.
    return {1, [this, which, spectrum = file->GetSpectrum()] { SetAnalysis(which, spectrum); }};
  });
}

void FelquistCore::LoadSourceAnalysis(const ZString& path) {
  SetAnalysis(Analysis::Source, LoadAnalysisFile(path));
}

void FelquistCore::SaveAnalysis(const ZString& path, Analysis which) {
  const std::optional<Spectrum> analysis = GetAnalysis(which);
  if (!analysis || !GetAnalysis(Analysis::Source))
    throw ZException(Translate("You have to analyse your recording first using Analyse button."));
  SaveAnalysisFile(path, *analysis);
}

void FelquistCore::SwitchDrawing(bool on) {
  {
    ZSynchronizerGuard hold(lock);
    if (on) {
      drawnCurve.MinY = analyzer.GetResolution();
      // GetDrawnSource compares with these points later to tell whether anything was moved.
      pointsBefore = drawnCurve.Points;
    } else {
      analyses[int(Analysis::Source)] = GetDrawnSource();
    }
  }
  drawing = on;
  Notify();
}

Spectrum FelquistCore::GetDrawnSource() const {
  ZEnvelope before = drawnCurve;
  before.Points = pointsBefore;
  const Spectrum drawn = RenderDrawnCurve(drawnCurve, analyzer.GetSlope());
  const std::optional<Spectrum>& source = analyses[int(Analysis::Source)];
  // Compares what the curves render to, not their points, so a point moved and put back counts as
  // untouched and the earlier source stays exact. Without an earlier source, even an untouched
  // curve becomes the source.
  return source && drawn == RenderDrawnCurve(before, analyzer.GetSlope()) ? *source : drawn;
}

void FelquistCore::FitDrawingToDisplay() {
  if (!drawing) return;
  ZSynchronizerGuard hold(lock);
  drawnCurve.MinY = analyzer.GetResolution();
}

void FelquistCore::EndDrawing() {
  if (drawing) SwitchDrawing(false);
}

bool FelquistCore::CanEqualize() const {
  return !capturing && !drawing && GetAnalysis(Analysis::Target) && GetAnalysis(Analysis::Source);
}

bool FelquistCore::WouldReplaceBands() const {
  // Copied before the guard, so the equalizer isn't called while the core's lock is held.
  // FinishStep takes the two locks in the opposite order.
  const std::vector<BandPoint> bands = equalizer.CopyUnmodulatedBands();
  ZSynchronizerGuard hold(lock);
  for (size_t i = 0; i < bands.size(); i++) {
    const BandPoint& band = bands[i];
    // A type without gain is heard whenever it is enabled. Others need a gain or dynamics depth
    // other than 0.
    const bool isHeard =
        band.Enabled && (!equalizer.types.GetInfo(band.Type).hasGain || band.Gain != 0 || band.DynamicsDepth != 0);
    // What a modulator moves has come back from a position, which may change its last digits.
    const auto isAsFitted = [&](const BandFieldInfo& field) {
      return std::abs(field.ToPosition(field.Get(band)) - field.ToPosition(field.Get(lastFit[i]))) <=
             AutomationAdapter::SmallestChange;
    };
    // The size is checked first, because isAsFitted reads lastFit[i]. Before the first run lastFit
    // is empty, so one heard band is enough for true.
    if (isHeard && !(i < lastFit.size() && std::ranges::all_of(GetBandFields(true), isAsFitted))) return true;
  }
  return false;
}

void FelquistCore::Equalize(bool separate) {
  // The catalogue takes 2 MB, and goes with the job.
  StartJob([this, separate, context = std::make_shared<FilterFitContext>(), fitter = std::shared_ptr<BandFitter>(),
            isComplete = false]() mutable -> Step {
    if (!fitter) {
      fitter = PrepareFit(*context, separate);
      // Without a fitter the job ends here with no result, and the bands stay as they are.
      return {fitter ? 0.0 : 1.0};
    }
    if (!isComplete) {
      isComplete = !fitter->FindNext();
      return {std::min(fitter->GetProgress(), 0.999)};
    }
    return {1, [this, fitted = fitter->GetBands()] { SetBands(fitted); }};
  });
}

/// Null when there is nothing to do, which the user has been told then.
std::unique_ptr<BandFitter> FelquistCore::PrepareFit(FilterFitContext& context, bool separate) {
  CorrectionSettings settings;
  std::optional<Spectrum> target, source;
  {
    // Both spectra and the curve are copied under one lock, so they belong together, and the fit
    // runs without holding it.
    ZSynchronizerGuard hold(lock);
    target = analyses[int(Analysis::Target)];
    source = analyses[int(Analysis::Source)];
    settings.adaptionCurve = adaptionCurve;
  }
  // The step runs later than Equalize was called, and Equalize doesn't check. ContinueJob shows
  // this message to the user.
  if (!target || !source) throw ZException(Translate("Invalid source data. Please perform an analysis."));
  const double rate = analyzer.sampleRate;
  settings.smoothness = analyzer.GetSmoothness();
  settings.separate = separate;
  settings.spaceInMixLimit = spaceInMixLimit;
  settings.lowestFrequency = lowestFrequency;
  // Nothing above Nyquist can be corrected: at a rate of 32000 Hz, a setting of 20000 becomes
  // 16000.
  settings.highestFrequency = std::min<double>(highestFrequency, rate / 2);
  settings.neverAmplify = neverAmplify;
  const std::optional<Spectrum> correction = DeriveCorrection(*target, *source, settings);
  if (!correction) {
    ZString text = Translate(NothingToEqualize);
    if (separate) text += ZString("\n\n") + Translate(NothingToSeparate);
    view.Post([text](AutoEqualizerView& editor) { editor.ShowInformation(text); });
    return nullptr;
  }
  // Comes after the correction, so the catalogue isn't built when there is nothing to fit.
  context.Prepare(rate);
  return std::make_unique<BandFitter>(context, *correction,
                                      BandFitter::Settings{.maximumBands = maximumBands,
                                                           .passNotchAllowed = !disablePassNotch,
                                                           .neverAmplify = neverAmplify,
                                                           .algorithm = algorithm});
}

void FelquistCore::SetBands(const std::vector<FittedBand>& fitted) {
  std::vector<BandPoint> bands = equalizer.CopyUnmodulatedBands();
  // All bands are switched off, then the first ones overwritten. With 3 fitted bands, the fourth
  // and later keep their settings but stay off. There must be at least as many bands as fitted
  // ones, as transform checks no bounds.
  for (BandPoint& band : bands) band.Enabled = false;
  std::transform(fitted.begin(), fitted.end(), bands.begin(), MakeBand);
  {
    ZSynchronizerGuard hold(lock);
    // Must come before the move below, which gives the bands away.
    lastFit = bands;
  }
  equalizer.SetBands(std::move(bands));
  equalizer.RequestUpdate();
  onBandsChanged.Post(GlobalEventProcessor, {});
}

std::vector<BandPoint> FelquistCore::GetLastFit() const {
  ZSynchronizerGuard hold(lock);
  return lastFit;
}

void FelquistCore::StartJob(Job job) {
  int number;
  {
    ZSynchronizerGuard hold(equalizer.lock);
    // The new number makes an older job obsolete without waiting for it. If job 4 runs and this
    // makes 5, the next check in ContinueJob or FinishStep drops job 4.
    jobNumber = number = jobNumber + 1;
    progress = 0;
  }
  // The job keeps its state between steps in its captures, so all steps share one object instead
  // of copying it.
  ContinueJob(number, std::make_shared<Job>(std::move(job)));
}

void FelquistCore::EndWork() {
  // The capture is stored under the kind with which it began.
  if (capturing) EndCapture(capturingSource ? Analysis::Source : Analysis::Target);
  EndDrawing();
  if (progress >= 0) StopJob();
}

void FelquistCore::StopJob() {
  {
    ZSynchronizerGuard hold(equalizer.lock);
    // A step that is under way runs to its end, but FinishStep then finds another number and drops
    // its result.
    jobNumber = jobNumber + 1;
    progress = -1;
  }
  Notify();
}

/// False when the job was stopped meanwhile.
bool FelquistCore::FinishStep(int number, const Step& step) {
  ZSynchronizerGuard hold(equalizer.lock);  // whoever stops the job takes it, too
  if (number != jobNumber) return false;
  // Check, result and progress share one lock, so a stop comes either before all of them or after.
  // Keep results short, since the audio thread uses this lock too.
  if (step.result) step.result();
  progress = step.progress < 1 ? step.progress : -1;
  return true;
}

void FelquistCore::ContinueJob(int number, const std::shared_ptr<Job>& job) {
  // Between two pieces the worker does what others ask of it.
  worker->Post([this, number, job] {
    if (number != jobNumber) return;
    // If the step throws, this value stays: done, without a result. The job then ends and changes
    // nothing.
    Step step{1};
    const auto showError = [this](const ZString& text) {
      view.Post([text](AutoEqualizerView& editor) { editor.ShowError(text); });
    };
    try {
      step = (*job)();
    } catch (const ZException& failure) {
      showError(failure.message);
    } catch (const std::bad_alloc&) {
      showError(Translate("Out of memory."));
    }
    if (!FinishStep(number, step)) return;
    // Only the end is notified. Until then the progress can be read with GetProgress.
    if (step.progress < 1)
      ContinueJob(number, job);
    else
      Notify();
  });
}

void FelquistCore::Serialize(const ZStoreRecord& store) {
  ZValueFrequency lowest(&lowestFrequency), highest(&highestFrequency);
  ZValueGain limit(&spaceInMixLimit, -100, 0);
  lowest.defaultValue = 20;
  highest.defaultValue = 20000;
  limit.defaultValue = -40;
  {
    ZSynchronizerGuard hold(lock);
    StoreAnalysis(store, "TargetAnalysis", analyses[int(Analysis::Target)]);
    std::optional<Spectrum> drawn;
    if (store.saving && drawing) drawn = GetDrawnSource();  // as if it ended now
    // When loading, `drawn` is always empty, so this refers to the member itself and the loaded
    // spectrum goes straight into it.
    StoreAnalysis(store, "SourceAnalysis", drawn ? drawn : analyses[int(Analysis::Source)]);
    if (store.saving)
      store.item.SetAttribute("MaxAdaptionBars", maximumBands.Get());
    else
      maximumBands = int(store.item.GetInteger("MaxAdaptionBars", 4, 1, MostBands));
    StoreKept(store, "NeverAmplify", neverAmplify);
    // Where pass and notch filters are unavailable, a stored state must not switch this off, so it
    // is not read.
    if (!passNotchUnavailable) StoreKept(store, "DisablePassNotch", disablePassNotch);
    StoreValue(store, "AdaptionFrequencyMin", lowest);
    StoreValue(store, "AdaptionFrequencyMax", highest);
    StoreValue(store, "SpaceInMixLimit", limit);
    StoreKept(store, "AdaptionAlgorithm", algorithm);
    StoreKept(store, "AutoEqEnvelope", adaptionCurve);
    // Widens the range before loading, so that a curve drawn on a display reaching lower still
    // fits.
    if (!store.saving) drawnCurve.MinY = LowestLevel;  // whatever display it was drawn on
    StoreKept(store, "SourceAnalysisEnvelope", drawnCurve);
  }
  // After the guard's scope, because this takes the lock itself. It narrows the range again only
  // while drawing; otherwise SwitchDrawing does so when drawing begins.
  if (!store.saving) FitDrawingToDisplay();
  if (!store.saving) Notify();
}

void FelquistCore::Notify() {
  view.Post([](AutoEqualizerView& editor) { editor.AutoEqualizerChanged(); });
}
