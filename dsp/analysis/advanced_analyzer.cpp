/*
 * Mixes channels into one signal for each block processor set, queues it, analyses it, and shapes
 * the resulting spectra for display. The feeding methods copy samples into the ring of a set and
 * report whether enough are waiting; Process then drains the rings on another thread. Update turns
 * the user settings into configured sets under the analyzer's lock and publishes `active` and
 * `activeChannelMode` for the feeding side. Until a first Update has run, `active` is false and
 * the display gets no samples. ApplyPrefilterWeights, PostProcess and Normalize change a spectrum
 * of the caller in place.
 */
#include "dsp/analysis/advanced_analyzer.h"

#include <cmath>

#include "core/values/frequency_range.h"
#include "dsp/envelopes/envelope_computer.h"
#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"

namespace {

using ChannelMode = ZSpectralAnalyzerChannelMode;

double Fraction(double value) {
  return std::clamp(value, 0.0, 1.0);
}

/// The mean of some channels; null ones are silent.
struct Signal {
  const float* const* channels;
  int count;
  float sign = 1;  // of all but the first

  void Copy(float* destination, int first, int frames) const {
    // Null channels count too: with one of two channels silent, the other comes out at half level.
    // With a sign of -1, two channels give (first - second) / 2.
    const float gain = 1 / float(count);
    // The first channel overwrites the destination and the others are added to it, so a null first
    // channel must still clear the buffer.
    if (channels[0])
      vec::scaleCopy(destination, channels[0] + first, gain, frames);
    else
      vec::zero(destination, frames);
    for (int c = 1; c < count; c++)
      if (channels[c]) vec::addScaled(destination, channels[c] + first, gain * sign, frames);
  }
};

/// What is displayed and captured in a mode. Where left and right are displayed apart, the mix is captured.
Signal ChooseSignal(ChannelMode mode, float secondInMix, const float* const* channels, int count) {
  // With a single channel, Right falls through and shows that channel.
  if (mode == ChannelMode::Right && count > 1) return {channels + 1, 1};
  // A second channel of weight 0 is left out altogether. Counted in the mean, it would halve the
  // first one.
  if (mode == ChannelMode::Left || secondInMix == 0) return {channels, 1};
  return {channels, count, secondInMix};
}

// Returns how many frames the ring took, which can be fewer than offered. The ring asks for pieces
// by their offset within this write, hence `first + offset`.
int Write(ZSampleRing& ring, const Signal& signal, int first, int frames) {
  return ring.Write(
      frames, [&](float* destination, int offset, int count) { signal.Copy(destination, first + offset, count); });
}

}  // namespace

ZSpectralAnalyzerAdvanced::ZSpectralAnalyzerAdvanced() {
  ProcessorSettings& average = processors[0];
  average.enabled = average.fill = average.peaks = average.showColorValues = true;
  average.overrideColor = false;
  average.color = ZColor(0, 0, 172);
  processors[1].color = ZColor(0, 172, 0);
  processors[3].color = ZColor(172, 0, 172);
  sonogramColors = {ZColor(0, 0, 0, 0), ZColor(0, 0, 0, 128), ZColor(0, 0, 255), ZColor(0, 255, 0), ZColor(255, 0, 0)};

  prefilter.MinX = LowestLogFrequency;
  prefilter.MaxX = HighestLogFrequency;
  prefilter.MinY = -90;
  prefilter.MaxY = 20;
  prefilter.AddEndPoints(0, 0);
  // Neutral weights, so that ApplyPrefilterWeights changes nothing before the first Update.
  prefilterWeights.fill(1);
}

void ZSpectralAnalyzerAdvanced::Update() {
  ZSynchronizerGuard hold(GetLock());
  // Written as a negation so that NaN is refused too. The settings applied before then stay in
  // force.
  if (!(sampleRate > 0)) return;

  // Tones stand as high above noise at any sample rate when blocks last as long, to the next octave.
  Settings analysis{.sampleRate = sampleRate, .blockSize = sampleRate > 66000 ? 8192 : 4096};
  BlockProcessorConfiguration configuration{.averageLength = GetAverageLength()};
  // While comparing, the user's block size, window and overlap are ignored, and the overlap stays
  // at its default of 0.75.
  if (!isComparing) {
    analysis.blockSize = superResolution ? 2048 : 1 << GetBlockSizePower();
    analysis.timeResolution = Fraction(timeResolution);
    analysis.windowType = windowType;
    // A power of 2 means four blocks over each sample: 1 - 1/4 = 0.75. The clamp to 12 keeps the
    // result below 1, as the configuration demands.
    configuration.overlap = 1 - std::ldexp(1.0, -GetOverlapPower());
    configuration.multiLevel = superResolution;
  }
  Setup(analysis);
  smoother.SetSmoothness(GetSmoothness());

  // Consumers are configured even when the display is off. They share one configuration object, so
  // all its `wanted` flags are rewritten for each of them, and again for the display below.
  for (const Consumer& consumer : consumers) {
    for (int i = 0; i < BlockProcessorKinds; i++)
      configuration.wanted[i] = !consumer.kind || *consumer.kind == BlockProcessorKind(i);
    ConfigureBlockProcessorSet(*consumer.set, configuration);
  }
  const bool isOn = enabled || sonogramEnabled;
  // Read once: another thread may change the setting meanwhile, and the sets configured here must
  // match the mode published below.
  const ChannelMode mode = channelMode;
  if (isOn) {
    for (int i = 0; i < BlockProcessorKinds; i++) configuration.wanted[i] = enabled && processors[i].enabled;
    // The sonogram needs the moving average, even if that curve is switched off.
    if (sonogramEnabled) configuration.wanted[0] = true;
    ConfigureBlockProcessorSet(displaySet, configuration);
    if (mode == ChannelMode::LeftAndRight) ConfigureBlockProcessorSet(rightSet, configuration);
    UpdatePrefilter();
  } else {
    ReleaseBlockProcessorSet(displaySet);  // megabytes, after some settings
  }
  if (!isOn || mode != ChannelMode::LeftAndRight) ReleaseBlockProcessorSet(rightSet);
  activeChannelMode = mode;
  active = isOn;
  if (display) display->OnSettingsChanged();
}

void ZSpectralAnalyzerAdvanced::UpdatePrefilter() {
  if (prefilter.IsConstant(0)) return prefilterWeights.fill(1);
  ZEnvelopeComputer(prefilter).Render(prefilterWeights.data(), prefilter.MinX,
                                      (prefilter.MaxX - prefilter.MinX) / SpectrumBins, SpectrumBins);
  // The factor is -ln(10) / 20, negative because raising the curve lowers the display. At full
  // depth, 20 dB becomes -2.3026, and exp makes that a weight of 0.1.
  vec::scale(prefilterWeights.data(), float(Fraction(prefilterDepth) * -0.115129255), SpectrumBins);  // dB to ln
  vec::exp(prefilterWeights.data(), SpectrumBins);
}

// The set gets its configuration with the next Update.
void ZSpectralAnalyzerAdvanced::AddConsumer(BlockProcessorSet& set, std::optional<BlockProcessorKind> kind) {
  ZSynchronizerGuard hold(GetLock());
  consumers.push_back({&set, kind});
}

void ZSpectralAnalyzerAdvanced::SetDisplay(AnalyzerDisplay* next) {
  ZSynchronizerGuard hold(GetLock());
  // The old display leaves before the new one joins, so setting the same display again keeps it
  // registered once. Listeners are called with the lock held, so no call can be running here.
  RemoveListener(displaySet, std::exchange(display, next));
  if (next) AddListener(displaySet, *next);
}

bool ZSpectralAnalyzerAdvanced::FeedAnalyzerInput(const float* const* channels, int frames, int channelCount) {
  // Refreshed before any early return, because it remembers that an editor was open. If
  // `enableWhenHidden` is off while no editor is attached, it drops to false and stays so until an
  // editor opens.
  isFollowing = IsFollowing();
  if (!active || !isFollowing || freeze || frames <= 0 || channelCount <= 0) return false;
  const ChannelMode mode = activeChannelMode;
  if (mode == ChannelMode::LeftAndRight) {
    const float* const silence = nullptr;  // the right curve falls when its channel is gone
    Write(displaySet.ring, {channels, 1}, 0, frames);
    Write(rightSet.ring, {channelCount > 1 ? channels + 1 : &silence, 1}, 0, frames);
  } else {
    Write(displaySet.ring, ChooseSignal(mode, secondInMix, channels, channelCount), 0, frames);
  }
  // Both sets are offered the same number of frames, so the left one answers for the right one as
  // well.
  return displaySet.HasEnough();
}

bool ZSpectralAnalyzerAdvanced::FeedAnalysisInput(const float* const* channels, int frames, int channelCount,
                                                  BlockProcessorSet& set) {
  if (!displayAttached || frames <= 0 || channelCount <= 0) return false;
  const Signal signal = ChooseSignal(activeChannelMode, secondInMix, channels, channelCount);
  // If the ring takes 600 of 1000 frames, this thread analyses what is queued to make room, then
  // writes the other 400 starting at frame 600.
  for (int done = 0; (done += Write(set.ring, signal, done, frames - done)) < frames;) AddWaitingSamples(set);
  return set.HasEnough();
}

bool ZSpectralAnalyzerAdvanced::AddSilenceToAll(int count) {
  if (!active) return false;
  const float* const silence[] = {nullptr, nullptr};
  bool hasEnough = FeedAnalyzerInput(silence, count, 2);
  // `|=` doesn't short-circuit. With `||`, the consumers after the first full one would get no
  // silence and fall out of step.
  for (const Consumer& consumer : consumers) hasEnough |= FeedAnalysisInput(silence, count, 1, *consumer.set);
  return hasEnough;
}

void ZSpectralAnalyzerAdvanced::Process() {
  // The flag is cleared before Update runs, so a request that arrives during it is kept for the
  // next Process. Updating first lets the waiting samples be analysed with the new settings.
  if (updateRequested.exchange(false, std::memory_order_acquire)) Update();
  AddWaitingSamples(displaySet);
  AddWaitingSamples(rightSet);
  for (const Consumer& consumer : consumers) AddWaitingSamples(*consumer.set);
}

void ZSpectralAnalyzerAdvanced::AnalyzeChannels(const float* const* channels, int frames, int channelCount,
                                                BlockProcessorSet& set) {
  if (channelCount <= 0) return;
  const Signal signal = ChooseSignal(activeChannelMode, secondInMix, channels, channelCount);
  // Mixes through a small stack buffer and bypasses the ring, so a file of any length needs no
  // allocation here.
  float piece[1024];
  for (int done = 0, now; done < frames; done += now) {
    now = std::min(frames - done, int(std::size(piece)));
    signal.Copy(piece, done, now);
    AddSamples(set, piece, now);
  }
}

void ZSpectralAnalyzerAdvanced::Reset() {
  ZSynchronizerGuard hold(GetLock());
  ResetBlockProcessorSet(displaySet);
  ResetBlockProcessorSet(rightSet);
  for (const Consumer& consumer : consumers) ResetBlockProcessorSet(*consumer.set);
}

void ZSpectralAnalyzerAdvanced::ApplyPrefilterWeights(Spectrum& spectrum) {
  // Update may be rendering the weights on another thread.
  ZSynchronizerGuard hold(GetLock());
  vec::multiply(spectrum.data(), prefilterWeights.data(), SpectrumBins);
}

void ZSpectralAnalyzerAdvanced::PostProcess(Spectrum& spectrum) {
  double factor = std::pow(10, std::clamp(gain.Get(), -48.0, 48.0) / 20);
  // The first bin gets the gain alone and each later bin one more step, so the slope pivots at the
  // low end. At 3 dB an octave, the factor has grown by about 1.41 after one octave.
  const double step = std::pow(10, GetSlope() * OctavesPerBin / 20);
  for (float& value : spectrum) {
    value = float(value * factor);
    factor *= step;
  }

  // Update changes the smoother, so the lock is held for the smoothing, but not for the loops
  // around it.
  if (ZSynchronizerGuard hold(GetLock()); smoother.GetHalfWidth() > 1) {
    if (maximizedSmoothing)
      smoother.ApplyMaximumKernel(spectrum.data(), spectrum.data(), SpectrumBins);
    else
      smoother.ApplySymmetricKernel(spectrum.data(), spectrum.data(), SpectrumBins, true);
  }

  // With no more bands than bins, each band holds at least one bin. A positive `bandCount` wins
  // over the view type; at 0 in the normal view, the loop below doesn't run.
  int bands = std::min(bandCount.Get(), SpectrumBins);
  if (bands <= 0 && viewType != ViewType::Normal) bands = viewType == ViewType::Octaves ? 10 : 30;
  for (int band = 0; band < bands; band++) {
    // A band ends where the next begins, so rounding leaves no gaps. 100 bins in 30 bands would
    // start at 0, 3, 6, 10. Each band takes the level of its strongest bin.
    const int first = SpectrumBins * band / bands, end = SpectrumBins * (band + 1) / bands;
    vec::fill(spectrum.data() + first, vec::maxAbs(spectrum.data() + first, end - first), end - first);
  }
}

void ZSpectralAnalyzerAdvanced::Normalize(Spectrum& spectrum, float loudest) const {
  // The threshold, -120 dB, avoids a division by zero and keeps near silence from being blown up
  // to full level.
  if (normalize && loudest > 1e-6f) vec::scale(spectrum.data(), 1 / loudest, SpectrumBins);
}

const ZEnumNames& NamesOf(ZSpectralAnalyzerChannelMode) {
  static constexpr const char* names[] = {"Left", "Right", "Mix", "Left and right"};
  return EnumTable<names, ZSpectralAnalyzerChannelMode::Mix>;
}
