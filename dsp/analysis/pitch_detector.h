#pragma once

#include "dsp/analysis/pitch_fft.h"

/// Stabilizes raw pitch estimates with a level threshold, a range, a hold time and a glide.
class ZPitchTracker {
 public:
  double LevelThreshold = -1;  // quieter blocks change nothing; for a sine half its amplitude, up to 0 for off
  double LowestPitch = 50;     // Hz; pitches outside change nothing
  double HighestPitch = 2000;

  /// How long a new pitch must last before it is accepted, in seconds.
  void SetHoldTime(double seconds);
  /// 0 to 1, how fast the pitch may glide; 1 lets it jump.
  void SetSmoothing(double smoothing);
  /// Sets the rate at which the analysis delivers blocks, and resets the pitch.
  void Restart(double blocksPerSecond);

  void Take(const ZPitchFFTBase::Block& block);
  /// Hz; 0 until a pitch has been detected.
  double GetPitch() const { return pitch; }

 private:
  void UpdateHold();
  void Accept(double frequency);

  double blocksPerSecond = 1;
  double holdTime = 0;
  double smoothing = 1;
  int holdCount = 0;       // blocks
  double largestStep = 0;  // decades a block, while the pitch glides

  double pitch = 0;
  double candidate = 0;
  int countdown = 0;
};

/// Monophonic pitch detector.
///
///     detector.SetSampleRate(48000);
///     detector.Write(samples, frames);    // allocates nothing
///     if (detector.GetPitch() > 0) ...
///
/// It has no lock: one thread at a time.
class ZPitchDetectorFFT : public ZPitchTracker {
 public:
  ZPitchDetectorFFT() { Restart(analysis.GetBlocksPerSecond()); }

  /// Resets the pitch.
  void SetSampleRate(double rate);
  /// See ZPitchFFTBase. Resets the pitch.
  void SetOverlap(double overlap);
  void Write(const float* samples, int count);

 private:
  ZPitchFFTBase analysis;
};
