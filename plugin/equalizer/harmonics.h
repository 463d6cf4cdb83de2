#pragma once

#include <cmath>

#include "plugin/equalizer/band_point.h"

/// Walks a band and its harmonic copies: where each lies, how wide and how strong it is.
///
///     HarmonicSeries series(band, frequency, Q, gain, depth);
///     do {
///       if (series.IsOn()) Design(series.frequency, series.Q, series.gain);
///     } while (series.Next(sampleRate / 2));
struct HarmonicSeries {
  static constexpr double Inaudible = 0.001;    // dB

  /// Hz and dB; `dynamics` is the gain that a level may add.
  HarmonicSeries(const BandPoint& band, double frequency, double Q, double gain, double dynamics)
      : frequency(frequency), Q(Q), gain(gain), dynamics(dynamics), band(band), first(frequency) {
    depth = band.HarmonicsDepth;
    semitones = band.HarmonicsSemitones;
  }

  /// The band itself always is; its copies have switches.
  bool IsOn() const { return index == 0 || band.Harmonics[index - 1]; }

  /// False when no audible copy below `limit` (Hz) is left.
  bool Next(double limit) {
    if (++index > std::min(band.HarmonicsMaxCount.Get(), BandPoint::MaximumHarmonics)) return false;
    gain *= depth;
    dynamics *= depth;
    if (std::abs(gain) < Inaudible && std::abs(dynamics) < Inaudible) return false;
    double ratio = std::exp2(semitones / 12);
    if (band.HarmonicsLinear) {
      frequency = first * std::pow(index + 1, ratio - 1);    // an octave's spacing gives whole multiples
      Q += (20 - Q) * 0.1;
    } else {
      frequency *= ratio;
    }
    return frequency < limit;
  }

  double frequency, Q, gain, dynamics;
  // While a ramp of these runs, the caller sets them before the first step.
  double depth, semitones;
  int index = 0;

 private:
  const BandPoint& band;
  double first;
};
