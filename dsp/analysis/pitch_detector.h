#pragma once

#include "dsp/analysis/pitch_fft.h"

/// Decides which pitches count, of those that an analysis finds.
class ZPitchTracker {
 public:
  double LevelThreshold = -1;  // quieter blocks change nothing; for a sine half its amplitude, up to 0 for off
  double LowestPitch = 50;     // Hz; pitches outside change nothing
  double HighestPitch = 2000;

  /// How long a new pitch has to last before it counts, in seconds.
  void SetHoldTime(double seconds);
  /// 0 to 1, how fast the pitch may glide; 1 lets it jump.
  void SetSmoothing(double smoothing);
  /// How often the analysis tells of a block. Forgets the pitch.
  void Restart(double blocksPerSecond);

  void Take(const ZPitchFFTBase::Block& block);
  /// Hz; 0 until there was one.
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

/// Finds the pitch of a single voice.
///
///     detector.SetSampleRate(48000);
///     detector.Write(samples, frames);    // allocates nothing
///     if (detector.GetPitch() > 0) ...
///
/// It has no lock: one thread at a time.
class ZPitchDetectorFFT : public ZPitchTracker {
 public:
  ZPitchDetectorFFT() { Restart(analysis.GetBlocksPerSecond()); }

  /// Forgets the pitch.
  void SetSampleRate(double rate);
  /// See ZPitchFFTBase. Forgets the pitch.
  void SetOverlap(double overlap);
  void Write(const float* samples, int count);

 private:
  ZPitchFFTBase analysis;
};
