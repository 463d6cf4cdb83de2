#pragma once

/// Keeps transients from overshooting far. Whatever moves leaves some in the sound, and low slopes and copies that
/// overlap may lift them by up to hundreds of dB. So while something moves, the bands let out at most 30 dB more than
/// the louder of what goes in and what was heard just before. That limit rises by 30 dB a second, since a sound may
/// rightly become louder. Ordinary settings never reach it, and at rest no sample changes.
///
///     Limiter limiter(48000);    // where the bands begin anew: of the sound before, nothing counts
///     limiter.Wake();            // while something moves
///     limiter.Process(samples, channelCount, frames, loudestInput);
class Limiter {
 public:
  explicit Limiter(double sampleRate = 48000);

  /// The highest magnitude in all channels; NaN if there is one.
  static float GetPeak(const float* const* channels, int channelCount, int frames);

  void Wake() { awake = hold; }
  bool IsAwake() const { return awake > 0; }
  /// All channels together, in place. `loudestInput`: the peak of what went into the bands, which counts only while
  /// awake. A block beyond all measure becomes silent. False when a sample was infinite or NaN, so that the filters must
  /// begin anew.
  bool Process(float* const* channels, int channelCount, int frames, double loudestInput);

 private:
  double sampleRate;
  int hold;           // frames from a movement on until its transients have faded
  int awake;          // of those, the frames to come
  double level = 0;   // that the limit refers to
  double volume = 1;  // of what is let out
};
