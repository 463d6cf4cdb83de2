#include "plugin/modulators/pitch_follower.h"

namespace {

const double Lowest = std::log10(20.0), Highest = std::log10(20000.0);
const double HighC = 440 * std::exp2(0.25);  // Hz, note 60

}  // namespace

void ZPitchFollower::Prepare(double sampleRate) {
  detector.SetSampleRate(sampleRate);
  autoTune.sampleRate = sampleRate;
  value = 0;
}

void ZPitchFollower::ApplySettings(const Settings& settings) {
  detector.LevelThreshold = std::pow(settings.Threshold.Current(), 2);
  detector.LowestPitch = std::pow(10, settings.MinRecognized.Current());
  detector.HighestPitch = std::pow(10, settings.MaxRecognized.Current());
  const double nextOverlap = 0.995 - 0.295 * std::pow(1 - settings.Accuracy.Current(), 2);
  if (std::exchange(overlap, nextOverlap) != nextOverlap) detector.SetOverlap(overlap);
  const double nextHoldTime = settings.Stabilization.Current();
  if (std::exchange(holdTime, nextHoldTime) != nextHoldTime) detector.SetHoldTime(holdTime);
  const double nextSmoothing = settings.Speed.Current();
  if (std::exchange(smoothing, nextSmoothing) != nextSmoothing) detector.SetSmoothing(smoothing);
  autoTune.speed = settings.AutoTuneSpeed.Current();
  autoTune.depth = settings.AutoTuneDepth.Current();
}

double ZPitchFollower::Process(const Settings& settings, const float* samples, int frames) {
  ApplySettings(settings);
  detector.Write(samples, frames);
  double pitch = detector.GetPitch();
  if (pitch < 20) return value;
  if (settings.AutoTuneEnable) {
    const double note = autoTune.Process(12 * std::log2(pitch / HighC) + 60, frames);
    pitch = HighC * std::exp2((note - 60) / 12);
  }
  double low = settings.MinFrequency.Current(), high = settings.MaxFrequency.Current();
  if (low >= high) {
    low = Lowest;
    high = Highest;
  }
  const double octaves =
      settings.ShiftOctaves.Current() + settings.ShiftSemitones.Current() / 12 + settings.ShiftCents.Current() / 1200;
  value = 2 * std::clamp((std::log10(pitch) + octaves * std::log10(2.0) - low) / (high - low), 0.0, 1.0) - 1;
  return value;
}
