/*
 * Turns the raw estimates of the block analysis into one steady pitch. Write passes each finished
 * block to Take, which drops quiet or out-of-range ones and waits out the hold before Accept
 * limits the step. Hold and step are counted in blocks, so a new sample rate or overlap restarts
 * the tracker.
 */
#include "dsp/analysis/pitch_detector.h"

#include <algorithm>
#include <cmath>

namespace {

int Round(double value) {
  return static_cast<int>(std::floor(std::clamp(value, 0.0, 1e9) + 0.5));
}

}  // namespace

void ZPitchTracker::SetHoldTime(double seconds) {
  holdTime = seconds;
  UpdateHold();
}

void ZPitchTracker::SetSmoothing(double value) {
  smoothing = value;
  UpdateHold();
}

void ZPitchTracker::Restart(double nextBlocksPerSecond) {
  blocksPerSecond = nextBlocksPerSecond;
  pitch = candidate = 0;
  countdown = 0;
  UpdateHold();
}

void ZPitchTracker::UpdateHold() {
  holdCount = Round(blocksPerSecond * holdTime);
  // With a hold, a pitch is accepted only once in holdCount blocks, so the step grows by that
  // factor to keep the glide per second.
  largestStep = (20 * std::pow(smoothing, 4) + 0.01) / blocksPerSecond * std::max(holdCount, 1);
}

void ZPitchTracker::Take(const ZPitchFFTBase::Block& block) {
  if (LevelThreshold > 0 && block.level < LevelThreshold) return;
  const double frequency = block.frequency;
  // Also refuses what is not a number.
  if (!(frequency > 0 && frequency >= LowestPitch && frequency <= HighestPitch)) return;

  if (holdCount < 1) return Accept(frequency);
  // The candidate is the previous estimate, so a slow glide does not restart the count. With
  // holdCount 3, the first block starts it and the fourth is accepted.
  if (frequency >= 0.8 * candidate && frequency <= 1.25 * candidate) {
    if (--countdown <= 0) {
      Accept(frequency);
      countdown = holdCount;
    }
  } else {
    countdown = holdCount;
  }
  candidate = frequency;
}

void ZPitchTracker::Accept(double frequency) {
  // The first pitch is taken as it is, since 0 has no logarithm to glide from.
  if (smoothing < 1 && pitch >= 1) {
    const double from = std::log10(pitch);
    frequency = std::pow(10, std::clamp(std::log10(frequency), from - largestStep, from + largestStep));
  }
  pitch = frequency;
}

void ZPitchDetectorFFT::SetSampleRate(double rate) {
  analysis.SetSampleRate(rate);
  Restart(analysis.GetBlocksPerSecond());
}

void ZPitchDetectorFFT::SetOverlap(double overlap) {
  analysis.SetOverlap(overlap);
  Restart(analysis.GetBlocksPerSecond());
}

void ZPitchDetectorFFT::Write(const float* samples, int count) {
  ZPitchFFTBase::Block found;
  while (count > 0)
    if (analysis.Read(samples, count, found)) Take(found);
}
