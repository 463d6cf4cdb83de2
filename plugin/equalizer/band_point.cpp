#include "plugin/equalizer/band_point.h"

#include "plugin/equalizer/band_fields.h"

void BandPoint::Reset(bool dynamic) {
  BandPoint fresh;
  for (const BandFieldInfo& info : GetBandFields(dynamic)) info.Set(fresh, info.defaultValue);
  fresh.Frequency = Frequency;
  fresh.Gain = Gain;
  fresh.Enabled = Enabled;
  for (auto& harmonic : fresh.Harmonics) harmonic = true;
  if (dynamic) ResetCurveToLine(fresh.DynamicGainShape, 0, 1);
  *this = std::move(fresh);
}
