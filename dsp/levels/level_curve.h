#pragma once

#include "dsp/envelopes/envelope_computer.h"

/// A drawn transfer curve from input level to output level. Between its points it is interpolated in the given scale,
/// on both axes. One thread at a time.
class ZLevelCurve {
 public:
  enum class Scale { Linear, SquareRoot, Logarithmic };

  /// The points hold levels (amplitudes).
  ZLevelCurve(ZEnvelope curve, Scale scale);
  /// The linear gain that maps an input level above 0 to the curve's output level.
  double GetGain(double level);

 private:
  Scale scale;
  ZEnvelopeComputer computer;
};

/// The two transfer curves of a dynamic band. A second one that nobody has drawn is the same as the first.
struct ZLevelCurvePair {
  ZLevelCurvePair(const ZEnvelope& first, const ZEnvelope& second, ZLevelCurve::Scale scale)
      : First(first, scale), Second(second.Points.empty() ? first : second, scale) {}

  ZLevelCurve First, Second;
};
