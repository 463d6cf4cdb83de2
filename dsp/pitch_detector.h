#pragma once

#include <array>
#include <vector>

#include "dsp/real_fft.h"
#include "dsp/signal_window.h"

/// Finds the pitch of a single voice.
///
///     detector.SetSampleRate(48000);
///     detector.Write(samples, frames);    // audio thread; allocates nothing
///     if (detector.GetPitch() > 0) ...
///
/// It has no lock: one thread at a time.
class ZPitchDetectorFFT {
 public:
  ZPitchDetectorFFT();

  double LevelThreshold = -1;  // quieter blocks change nothing; for a sine twice its amplitude, up to 0 for off
  double LowestPitch = 50;     // Hz; pitches outside change nothing
  double HighestPitch = 2000;

  /// Forgets the pitch.
  void SetSampleRate(double rate);
  /// The part of a block that the next one hears again, 0 to 1: more finds changes sooner and costs more. Forgets the
  /// pitch.
  void SetOverlap(double overlap);
  /// How long a new pitch has to last before it counts, in seconds.
  void SetHoldTime(double seconds);
  /// 0 to 1, how fast the pitch may glide; 1 lets it jump.
  void SetSmoothing(double smoothing);

  void Write(const float* samples, int count);
  /// Hz; 0 until there was one.
  double GetPitch() const { return pitch; }

 private:
  static constexpr int Size = 4096;
  static constexpr int Bins = Size / 2;

  void Prepare();
  void UpdateHold();
  void ProcessBlock();
  void RefineFrequencies();
  void IsolatePeaks();
  int FindFundamental();
  void Accept(double frequency);

  double sampleRate = 44100;
  double overlap = 0.5;
  double holdTime = 0;
  double smoothing = 1;

  int overlapSamples = 0;
  int lowestBin = 0, highestBin = 0;  // those that are searched
  int holdCount = 0;                  // blocks
  double largestStep = 0;             // decades a block, while the pitch glides

  double pitch = 0;
  double candidate = 0;
  int countdown = 0;

  int fill = 0;
  vec::RealFFT transform;
  ZSignalWindow window;
  std::array<float, Size> block, spectrum;
  std::array<float, Bins> magnitudes, phases, work;
  std::array<float, Bins> previousPhases;
  std::array<double, Bins> frequencies;
};
