#pragma once

/// Bends loud samples towards full level, softly, and adds a little of even harmonics.
class SoftSaturator {
 public:
  /// Identity only limits at full level; so does every number above it.
  enum class Curve { Sine, Cubic, Parabola, Hyperbola, Tanh, Rational, Arctangent, Identity };

  SoftSaturator() { Configure(Curve::Sine, 0); }
  /// Below the knee (0 to 1) samples are only scaled.
  void Configure(Curve curve, double knee);
  /// In place.
  void Process(float* samples, int count) const;

  float wet = 1, dry = 0;
  float evenHarmonics = 0;  // the part of the bend's square that is added

 private:
  template <class Function>
  void Run(float* samples, int count, Function bend) const;

  Curve curve;
  float knee, scale, gain;
  float normalization;  // full level stays full level
};
