#pragma once

#include <span>

#include "core/base/relaxed.h"
#include "core/base/string.h"
#include "core/values/value_curve.h"
#include "plugin/parameters/parameter_appearance.h"

class ZXMLItem;
struct ZUnit;
struct ZParameterRecord;

/// Custom formatting and parsing of values, supplied by the record's owner: a multiparameter shows the units of its
/// target. Any thread; changes nothing.
class ZParameterTexts {
 public:
  virtual ZString FormatValue(const ZParameterRecord& record, double value) const = 0;
  virtual double ReadValue(const ZParameterRecord& record, const ZString& text) const = 0;

 protected:
  ~ZParameterTexts() = default;
};

enum class ZParameterKind {
  None = 0,
  Number = 1,
  Integer = 2,
  Enumeration = 3,
  Boolean = 4,
  Group = 5,   // begins a group of the records that follow; may have a switch
  Action = 6,  // a button in the editor. It must not be `exposed`: hosts would get no plug-in at all
  Text = 7,
};

/// One parameter: its range, texts and current value. Effects, modulators and multiparameters own arrays of them; the
/// plug-in's automation adapters expose them to the host.
/// Texts and ranges are fixed before the host sees the plug-in; values change on any thread.
struct ZParameterRecord {
  ZParameterKind kind = ZParameterKind::None;
  ZString name;        // shown to users and hosts
  ZString identifier;  // names the parameter in files
  ZString helpText;
  ZString titlePrefix;  // the title is prefix and part, joined by a dash
  ZString titlePart;
  ZString displayFormat;                   // a formatter pattern, used without a unit
  const ZUnit* unit = nullptr;             // of core/values/unit_text.h
  const ZParameterTexts* texts = nullptr;  // in place of format and unit; outlives the record
  int sortKey = 0;  // hosts number parameters in the order of these keys, equal ones in the order of their records

  double minimum = 0;
  double maximum = 1;
  ZRelaxed<double> defaultValue;
  ZValueCurve curve = ZValueCurve::Linear;  // of a number
  std::span<const char* const> valueNames;  // of an enumeration; its value is the index

  bool exposed = true;        // hosts see it
  bool smoothed = false;      // ramped across long blocks, against zipper noise
  bool updatesEffect = true;  // a change triggers ZPlugin::Update
  bool randomizable = true;
  bool endsGroup = false;     // this record and those after it belong to no group
  bool integral = false;      // a number that takes whole values when randomized
  bool isOutputGain = false;  // in dB; takes up the gain that the loudness compensation has measured

  ZParameterAppearance appearance;

  ZRelaxed<double> value;                 // numbers, integers, the index of an enumeration, 0 or 1 of a boolean
  ZRelaxed<bool>* groupSwitch = nullptr;  // of a group; owned elsewhere, and is its value
  ZString text;                           // of a text parameter

  // While a ramp runs, the effect follows it; `value` stays what the host has set, and is where the ramp ends.
  ZRelaxed<double> rampValue;
  ZRelaxed<bool> ramping;
  ZRelaxed<double> committedValue;  // what the last gain ramp ended on

  double Current() const { return ramping ? rampValue : value; }
  bool IsOn() const { return Get() >= 0.5; }
  int Index() const { return static_cast<int>(Current()); }

  /// True for the kinds that a host can automate.
  bool HasValue() const;
  /// The value that was set, ramp or not; of a group its switch.
  double Get() const { return groupSwitch ? groupSwitch->Get() : value.Get(); }
  /// Ignores NaN and infinity; other values are clamped to the range.
  void Set(double next);
  /// Clamps to the range, and rounds where the kind needs it.
  double HoldToRange(double next) const;

  // For numbers, integers, enumerations, booleans and group switches. Positions are clamped to 0..1 and values to the
  // range; an empty range gives position 0.

  double FromNormalized(double position) const;
  double ToNormalized(double value) const;
  /// The text of a value, which need not be the current one.
  ZString GetText(double value) const;
  /// The inverse of GetText. No number or an unknown name reads as 0; what the unit can't hold keeps the current value.
  double ParseText(const ZString& text) const;

  ZString GetTitle() const;
  /// Identifier and help text, joined by a dash.
  ZString GetHelpTitle() const;
  /// Randomizes the value: by at most `amount` of the range, entirely at 1. Does nothing unless the record is
  /// randomizable or `force` is set.
  void Randomize(double amount, bool force = false);
};

// Parameters that start at their defaults.

ZParameterRecord MakeNumberParameter(ZString name, ZString identifier, ZString helpText, double minimum, double maximum,
                                     double defaultValue, ZString displayFormat = ZString(),
                                     const ZUnit* unit = nullptr);
ZParameterRecord MakeEnumParameter(ZString name, ZString identifier, ZString helpText,
                                   std::span<const char* const> valueNames, int defaultIndex = 0);
/// A group whose switch is kept in `storage`, which outlives the record.
ZParameterRecord MakeSwitchParameter(ZString name, ZString identifier, ZString helpText, ZRelaxed<bool>& storage,
                                     bool defaultValue = false);

/// Makes `to` a parameter of the same kind, names, texts and value. Its help text, its range and the storage of its
/// switch stay.
void AssignParameterRecord(ZParameterRecord& to, const ZParameterRecord& from);

/// The next gain ramps start from the current values.
void CommitParameterValues(std::span<ZParameterRecord> records);

// Parameters in files: an attribute each, "parameter" + identifier.

void WriteParameters(std::span<const ZParameterRecord> records, ZXMLItem& item);
/// A parameter without attribute takes its default.
void ReadParameters(std::span<ZParameterRecord> records, const ZXMLItem& item);

// A group in files: the record `first` and those behind it, up to the next group. The numbers at the ends of their
// names are left out, so that groups of the same build can read each other's settings.

void WriteParameterGroup(std::span<const ZParameterRecord> records, int first, ZXMLItem& item);
void ReadParameterGroup(std::span<ZParameterRecord> records, int first, const ZXMLItem& item);
