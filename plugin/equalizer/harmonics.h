#pragma once

#include <algorithm>
#include <bitset>
#include <cmath>

#include "plugin/equalizer/band_point.h"

/// The spacing and level of a band's harmonic copies.
struct HarmonicSettings {
  HarmonicSettings() = default;
  explicit HarmonicSettings(const BandPoint& band)
      : depth(band.HarmonicsDepth),
        semitones(band.HarmonicsSemitones),
        maximumCount(std::min(band.HarmonicsMaxCount.Get(), BandPoint::MaximumHarmonics)),
        linear(band.HarmonicsLinear) {
    for (int i = 0; i < BandPoint::MaximumHarmonics; i++) on[i] = band.Harmonics[i];
  }
  bool operator==(const HarmonicSettings&) const = default;

  double depth = 0;
  double semitones = 12;
  int maximumCount = 0;
  bool linear = false;
  std::bitset<BandPoint::MaximumHarmonics> on;
};

/// Iterates over a band and its harmonic copies, giving the frequency, Q and gain of each.
///
///     HarmonicSeries series(harmonics, frequency, width, gain, depth);
///     do {
///       if (series.IsOn()) Design(series.frequency, series.Q, series.gain);
///     } while (series.Next(sampleRate / 2));
struct HarmonicSeries {
  static constexpr double Inaudible = 0.001;  // dB

  /// Hz and dB; `dynamics` is the dynamic depth.
  HarmonicSeries(const HarmonicSettings& settings, double frequency, double width, double gain, double dynamics)
      : frequency(frequency),
        Q(QFromWidth(width)),
        width(width),
        gain(gain),
        dynamics(dynamics),
        first(frequency),
        settings(settings) {}

  /// The band itself is always on; each copy has a switch.
  bool IsOn() const { return index == 0 || settings.on[index - 1]; }

  /// False when no audible copy is left below `limit` (Hz), which is normally the Nyquist frequency.
  bool Next(double limit) {
    if (++index > settings.maximumCount) return false;
    gain *= settings.depth;
    dynamics *= settings.depth;
    if (std::abs(gain) < Inaudible && std::abs(dynamics) < Inaudible) return false;
    const double ratio = std::exp2(settings.semitones / 12);
    if (settings.linear) {
      frequency = first * std::pow(index + 1, ratio - 1);  // an octave's spacing gives whole multiples
      const double narrower = Q + (HighestBandQ - Q) * 0.1;
      width *= Q / narrower;
      Q = narrower;
    } else {
      frequency *= ratio;
    }
    return frequency < limit;
  }

  double frequency, Q, width, gain, dynamics;
  int index = 0;
  const double first;  // Hz: the band itself

 private:
  const HarmonicSettings& settings;
};
