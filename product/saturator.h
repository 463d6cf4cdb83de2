#pragma once

/// A soft clipper (waveshaper) with an optional share of even harmonics. It is not oversampled.
class SoftSaturator {
 public:
  /// Identity is a hard clip at full scale; so is every unknown curve number.
  enum class Curve { Sine, Cubic, Parabola, Hyperbola, Tanh, Rational, Arctangent, Identity };

  SoftSaturator() { Configure(Curve::Sine, 0); }
  /// Below the knee (0 to 1) samples are only scaled.
  void Configure(Curve curve, double knee);
  /// In place.
  void Process(float* samples, int count) const;

  float wet = 1;            // the share of the saturated sound
  float wetStep = 0;        // what `wet` gains with each sample of a call
  float evenHarmonics = 0;  // weight of the squared distortion term

 private:
  template <class Function>
  void Run(float* samples, int count, Function bend) const;

  Curve curve;
  float knee, scale, gain;
  float normalization;  // maps full scale to full scale
};
