#pragma once

#include <array>

#include "core/base/relaxed.h"
#include "core/values/frequency_range.h"
#include "dsp/envelopes/envelope.h"
#include "plugin/equalizer/band_types.h"

/// One band of an equalizer. The numbers are read and written on any thread; the curve only under the equalizer's lock.
/// Frequencies are stored as log10 of Hz, widths as 0 (Q 20) to 1 (Q 0.05). Ranges, defaults and texts: band_fields.h.
struct BandPoint {
  static constexpr double LowestFrequency = LowestLogFrequency, HighestFrequency = HighestLogFrequency;
  static constexpr double GainRange = 24;  // dB up and down
  static constexpr int MaximumHarmonics = 16;

  ZRelaxed<double> Frequency;
  ZRelaxed<double> Gain;  // dB
  ZRelaxed<bool> Enabled;
  ZRelaxed<double> Q;
  ZRelaxed<int> Type;          // in the table of the equalizer
  ZRelaxed<int> Order;         // slope step of the types that have one
  ZRelaxed<bool> Left, Right;  // the channels that the band acts on; mid and side when these are processed

  // Harmonics: copies of the band at higher frequencies, up to Nyquist.
  ZRelaxed<double> HarmonicsDepth;  // -1 to 1: gain of each against the one before it
  ZRelaxed<int> HarmonicsMaxCount;
  ZRelaxed<double> HarmonicsSemitones;  // spacing
  ZRelaxed<bool> HarmonicsLinear;       // multiples of the frequency instead
  std::array<ZRelaxed<bool>, MaximumHarmonics> Harmonics;

  // Dynamics: the gain follows a detector's level. Only in the seven-band equalizer.
  ZRelaxed<bool> DynamicsEnabled;
  ZRelaxed<double> DynamicsDepth;         // dB, the largest dynamic gain
  ZRelaxed<double> DynamicsAttack;        // seconds, 0 is automatic
  ZRelaxed<double> DynamicsRelease;       // seconds, 0 is automatic
  ZRelaxed<double> DynamicsThreshold;     // 0 to 1
  ZRelaxed<double> DynamicsLevelGain;     // dB, on the detected level
  ZRelaxed<double> DynamicsLinkChannels;  // 1: all channels have one level
  ZRelaxed<int> DynamicsMode;             // ZDynamicBandEqMode
  ZRelaxed<int> DynamicsShape;            // ZDynamicBandEqShape
  ZRelaxed<bool> DynamicsSideChain;
  ZRelaxed<double> DynamicsHighPass, DynamicsHighPassQ;  // the detector's own band-pass
  ZRelaxed<double> DynamicsLowPass, DynamicsLowPassQ;
  ZRelaxed<bool> DynamicsBandPassEnabled;
  ZRelaxed<bool> DynamicsGainShapeEnabled;
  ZRelaxed<double> DynamicsGainShapeShift, DynamicsGainShapeScale;
  ZEnvelope DynamicGainShape;  // level to gain, both 0 to 1; the equalizer's UpdateCurves follows a change

  /// All defaults but frequency, gain and switch.
  void Reset(bool dynamic);
};

/// Copies all that has to do with a band's dynamics, the gain shape too, and nothing else.
void CopyBandDynamics(BandPoint& to, const BandPoint& from);
