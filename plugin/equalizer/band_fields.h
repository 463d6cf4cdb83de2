// The one table that says for each field of a band its key in files, range, default, curve and text. Host parameters,
// XML and the editor's controls all read it.
//
//     const BandFieldInfo& attack = GetBandFieldInfo(BandField::DynamicsAttack, true);
//     attack.Set(band, attack.FromPosition(0.5));    // 62.5 ms
//     attack.unit->format(attack.Get(band));         // "63 ms"
#pragma once

#include <algorithm>
#include <span>
#include <variant>

#include "core/values/value_curve.h"
#include "plugin/equalizer/band_point.h"

struct ZUnit;

/// Named after the members of BandPoint. The sixteen harmonic switches and the gain curve are not single values and
/// have no row.
enum class BandField {
  // The host parameters of a band, in their order. Plain bands have those up to HarmonicsSemitones.
  Enabled,
  Frequency,
  Gain,
  Q,
  Type,
  HarmonicsDepth,
  HarmonicsSemitones,
  DynamicsDepth,
  DynamicsAttack,
  DynamicsRelease,
  DynamicsThreshold,

  Order,
  Left,
  Right,
  HarmonicsMaxCount,
  HarmonicsLinear,
  DynamicsEnabled,
  DynamicsLevelGain,
  DynamicsLinkChannels,
  DynamicsMode,
  DynamicsShape,
  DynamicsSideChain,
  DynamicsBandPassEnabled,
  DynamicsHighPass,
  DynamicsHighPassQ,
  DynamicsLowPass,
  DynamicsLowPassQ,
  DynamicsGainShapeEnabled,
  DynamicsGainShapeShift,
  DynamicsGainShapeScale,
};

struct BandFieldInfo {
  template <class T>
  using Member = ZRelaxed<T> BandPoint::*;
  BandField field;
  const char* key;  // the attribute in files
  std::variant<Member<double>, Member<int>, Member<bool>> member;
  double minimum, maximum;
  double defaultValue;  // of Frequency and Enabled see also ZEqualizerBase::MakeDefaultBands
  const ZUnit* unit;    // the text that users read and type
  ZValueCurve curve = ZValueCurve::Linear;
  const ZEnumNames& (*names)() = nullptr;  // set when files hold the value by name

  bool IsContinuous() const { return std::holds_alternative<Member<double>>(member); }
  bool IsSwitch() const { return std::holds_alternative<Member<bool>>(member); }
  /// True for the fields that only dynamic bands have.
  bool IsDynamics() const;

  /// Switches are 0 and 1. Any thread.
  double Get(const BandPoint& band) const;
  /// Clamps to the range, rounds whole numbers and switches, and ignores NaN. Any thread.
  void Set(BandPoint& band, double value) const;

  double FromPosition(double position) const { return minimum + (maximum - minimum) * ApplyCurve(curve, position); }
  double ToPosition(double value) const {
    return UndoCurve(curve, std::clamp((value - minimum) / (maximum - minimum), 0.0, 1.0));
  }
};

/// All rows, in the order of BandField. Dynamic and plain bands differ in their types and in their default order.
std::span<const BandFieldInfo> GetBandFields(bool dynamic);
inline const BandFieldInfo& GetBandFieldInfo(BandField field, bool dynamic) {
  return GetBandFields(dynamic)[static_cast<size_t>(field)];
}

/// "Auto" for 0 seconds, else milliseconds.
ZString FormatTimeOrAuto(double seconds);
