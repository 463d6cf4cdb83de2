#pragma once

#include <optional>

#include "dsp/analysis/spectrum_interpolator.h"
#include "dsp/envelopes/envelope.h"

/// The settings for deriving a correction curve from two long-term spectra.
struct CorrectionSettings {
  double smoothness = 0.05;  // of the spectra, 0 to 1
  /// Keeps the target clear of the source, instead of making it sound like it.
  bool separate = false;
  double spaceInMixLimit = -40;  // dB: where the source is weaker, there is room for the target
  double lowestFrequency = 20, highestFrequency = 20000;  // Hz; outside nothing is corrected
  bool neverAmplify = false;
  ZEnvelope adaptionCurve;  // relative size of a correction, before and after
};

/// The gain that the equalizer must apply to the target, in dB for each bin. Empty when the spectra already match
/// between the lowest and the highest frequency.
std::optional<Spectrum> DeriveCorrection(const Spectrum& target, const Spectrum& source,
                                         const CorrectionSettings& settings);
