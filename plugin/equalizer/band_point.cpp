/*
 * Resets a band to the defaults in the table of fields, and copies the dynamics alone from one
 * band to another.
 */
#include "plugin/equalizer/band_point.h"

#include "plugin/equalizer/band_fields.h"

void BandPoint::Reset(bool dynamic) {
  BandPoint fresh;
  for (const BandFieldInfo& info : GetBandFields(dynamic)) info.Set(fresh, info.defaultValue);
  // These three come after the loop, which has just overwritten them with defaults.
  fresh.Frequency = Frequency;
  fresh.Gain = Gain;
  fresh.Enabled = Enabled;
  for (auto& harmonic : fresh.Harmonics) harmonic = true;
  if (dynamic) ResetCurveToLine(fresh.DynamicGainShape, 0, 1);
  *this = std::move(fresh);
}

void CopyBandDynamics(BandPoint& to, const BandPoint& from) {
  for (const BandFieldInfo& info : GetBandFields(true))
    if (info.IsDynamics()) info.Set(to, info.Get(from));
  // The table's entries carry single numbers, so the curve is copied apart.
  to.DynamicGainShape = from.DynamicGainShape;
}
