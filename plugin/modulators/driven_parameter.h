#pragma once

#include <array>

#include "core/values/enum_catalogue.h"
#include "dsp/envelopes/envelope_computer.h"
#include "plugin/parameters/parameter_record.h"

class ZAudioPlugin;
struct ZStoreRecord;

/// How a modulation moves a parameter within its range.
enum class ZRangeMode { UpAndDown, FullRange, UpOnly, DownOnly, Interval };
const ZEnumNames& NamesOf(ZRangeMode);

/// Where a control value `x`, -1 to 1, puts a parameter; all else is normalized. Modulators, multiparameters and MIDI
/// controllers share it.
///
///     ApplyRangeMode(1, 0.9, 0, 1, ZRangeMode::UpAndDown, false)    // 1: around 0.9 there is room for 0.1
double ApplyRangeMode(double x, double value, double maxValue, double range, ZRangeMode mode, bool invert);

/// A modulation target: the parameter that a modulator or multiparameter drives, its range and its transfer curve.
/// Numbers and switches are read and written on any thread; texts, curve and banks under the plug-in's
/// channelCountLock.
struct ZValueRangeParameters {
  static constexpr int MaximumBanks = 32;

  /// The owner's texts show the two ends of the range in the units of what is moved.
  explicit ZValueRangeParameters(const ZParameterTexts& texts);
  ZValueRangeParameters(const ZValueRangeParameters&) = delete;
  ZValueRangeParameters& operator=(const ZValueRangeParameters&) = delete;

  ZRelaxed<int> ParameterID{0};
  ZString ParameterName;  // its identifier text, by which files find it again

  ZParameterRecord Value;     // where the movement starts, or its middle
  ZParameterRecord MaxValue;  // where it ends in an interval
  ZParameterRecord Range;     // how far it goes otherwise
  ZRelaxed<ZRangeMode> RangeMode{ZRangeMode::UpAndDown};
  ZRelaxed<bool> Invert{false};
  ZRelaxed<bool> UseFirstRange{false};  // the range of the list's first entry, but the own direction
  ZRelaxed<bool> ParameterEnabled{true};

  ZRelaxed<bool> ShapeEnabled{false};
  ZEnvelope Shape;                  // 0 to 1 in both directions
  ZEnvelopeComputer ShapeComputer;  // built from Shape

  /// Of modulators, for files: the parameter's unmodulated value, -1 for none. While the modulator is on, the plug-in
  /// has it.
  double ValueBackup = -1;

  /// Of multiparameters: the value for each bank, and whether values between two banks blend them.
  std::array<float, MaximumBanks> Banks;
  ZRelaxed<bool> Interpolate{true};

  /// The next entry of the list that moves the same parameter, null for the last one. Set by the list.
  const ZValueRangeParameters* NextOfParameter = nullptr;
  /// Whether a later entry moves the same parameter, so that this one has no effect. Under the lock.
  bool IsOverridden() const;

  // While it is learned: the least and the greatest value so far, -1 for none yet.
  double Low = -1, High = -1;
  bool IsPlaceholder = false;  // stays only if it gets moved

  /// The parameter's value for a control value of -1 to 1. `first` is the first entry of the list.
  double Map(double x, const ZValueRangeParameters& first);

  /// Takes over everything but the records' identity, to which hosts are bound. `source` keeps the old curve.
  void TakeSettings(ZValueRangeParameters& source);
  /// Points the entry at another parameter.
  void Choose(const ZAudioPlugin& plugin, int identifier);
  void TakeValueBackup(const ZAudioPlugin& plugin);

  /// `banks`: how many of them to save or load; 0 leaves them out. `withBackup`: the value before modulation too.
  void Store(const ZStoreRecord& record, const ZAudioPlugin& plugin, int banks, bool withBackup);
};
