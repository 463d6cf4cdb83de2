/*
 * Turns the blocks of a shared analysis into one control value. Each Process call applies the
 * settings first, as they choose the analysis to listen to, then feeds the tracker and maps its
 * pitch, optionally tuned, on a logarithmic frequency scale.
 */
#include "plugin/modulators/pitch_follower.h"

#include "core/values/frequency_range.h"

namespace {

constexpr double Lowest = LowestLogFrequency, Highest = HighestLogFrequency;
const double HighC = 440 * std::exp2(0.25);  // Hz, note 60
// Attach relies on this to find a free analysis for each modulator.
static_assert(ZPitchAnalyses::Count >= ZLFO::Count);

}  // namespace

void ZPitchFollower::Prepare(double sampleRate) {
  // Forces a new Attach and tracker restart even for an unchanged source, since the block rate
  // depends on the sample rate.
  isPrepared = false;
  autoTune.sampleRate = sampleRate;
  value = 0;
}

void ZPitchFollower::ApplySettings(const Settings& settings, ZPitchAnalyses& analyses, int bus) {
  tracker.LevelThreshold = std::pow(settings.Threshold.Current(), 2);
  tracker.LowestPitch = lowestPitch(settings.MinRecognized.Current());
  tracker.HighestPitch = highestPitch(settings.MaxRecognized.Current());
  // Accuracy 0 gives an overlap of 0.7, 0.5 about 0.921, and 1 gives 0.995.
  const ZPitchAnalyses::Source next{bus, 0.995 - 0.295 * std::pow(1 - settings.Accuracy.Current(), 2)};
  // The exchange stands first so that it runs whatever the source comparison yields.
  if (!std::exchange(isPrepared, true) || next != source) {
    source = next;
    analysis = analyses.Attach(analysis, source);
    tracker.Restart(analyses.GetBlocksPerSecond(analysis));
  }
  const double nextHoldTime = settings.Stabilization.Current();
  if (std::exchange(holdTime, nextHoldTime) != nextHoldTime) tracker.SetHoldTime(holdTime);
  const double nextSmoothing = settings.Speed.Current();
  if (std::exchange(smoothing, nextSmoothing) != nextSmoothing) tracker.SetSmoothing(smoothing);
  autoTune.speed = settings.AutoTuneSpeed.Current();
  autoTune.depth = settings.AutoTuneDepth.Current();
}

double ZPitchFollower::Process(const Settings& settings, ZPitchAnalyses& analyses, int bus, const float* samples,
                               int frames) {
  ApplySettings(settings, analyses, bus);
  for (const ZPitchFFTBase::Block& found : analyses.Listen(analysis, samples, frames)) tracker.Take(found);
  double pitch = tracker.GetPitch();
  if (pitch < 20) return value;
  if (settings.AutoTuneEnable) {
    // 440 Hz is three semitones below HighC, thus note 57; the next line inverts this.
    const double note = autoTune.Process(12 * std::log2(pitch / HighC) + 60, frames);
    pitch = HighC * std::exp2((note - 60) / 12);
  }
  double low = settings.MinFrequency.Current(), high = settings.MaxFrequency.Current();
  // An empty or reversed range would divide by zero or flip the direction, so the full range
  // replaces it.
  if (low >= high) {
    low = Lowest;
    high = Highest;
  }
  const double octaves =
      settings.ShiftOctaves.Current() + settings.ShiftSemitones.Current() / 12 + settings.ShiftCents.Current() / 1200;
  // All terms are decimal logarithms of hertz: with low 2 and high 3, 100 Hz gives -1, about 316
  // Hz gives 0 and 1000 Hz gives 1.
  value = 2 * std::clamp((pitchLogarithm(pitch) + octaves * std::log10(2.0) - low) / (high - low), 0.0, 1.0) - 1;
  return value;
}
