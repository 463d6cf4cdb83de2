#pragma once

#include "dsp/envelopes/envelope_computer.h"

/// A drawn transfer curve: which level comes out for a level that goes in. Between its points it runs as it would on
/// paper with the given scale on both axes. One thread at a time.
class ZLevelCurve {
 public:
  enum class Scale { Linear, SquareRoot, Logarithmic };

  /// The points hold levels (amplitudes).
  ZLevelCurve(ZEnvelope curve, Scale scale);
  /// The factor that turns a level above 0 into the curve's.
  double GetGain(double level);

 private:
  Scale scale;
  ZEnvelopeComputer computer;
};
