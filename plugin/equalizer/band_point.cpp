#include "plugin/equalizer/band_point.h"

namespace {
constexpr int defaultDynamicOrder = 5;
}  // namespace

void BandPoint::Reset(bool dynamic) {
  BandPoint fresh;
  fresh.Frequency = Frequency;
  fresh.Gain = Gain;
  fresh.Enabled = Enabled;
  fresh.Q = DefaultWidth;
  fresh.Order = dynamic ? defaultDynamicOrder : 0;
  fresh.Left = fresh.Right = true;
  fresh.HarmonicsMaxCount = MaximumHarmonics;
  fresh.HarmonicsSemitones = 12;
  for (auto& harmonic : fresh.Harmonics) harmonic = true;

  fresh.DynamicsEnabled = true;
  fresh.DynamicsLinkChannels = 1;
  fresh.DynamicsShape = static_cast<int>(ZDynamicBandEqShape::Squared);
  fresh.DynamicsHighPass = LowestFrequency;
  fresh.DynamicsLowPass = HighestFrequency;
  fresh.DynamicsHighPassQ = fresh.DynamicsLowPassQ = DefaultWidth;
  fresh.DynamicsGainShapeScale = 1;
  if (dynamic) ResetCurveToLine(fresh.DynamicGainShape, 0, 1);
  *this = std::move(fresh);
}
