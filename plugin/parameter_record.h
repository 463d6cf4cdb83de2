#pragma once

#include <span>

#include "core/relaxed.h"
#include "core/string.h"

class ZXMLItem;

enum class ZParameterKind {
  None = 0,
  Number = 1,
  Integer = 2,
  Enumeration = 3,
  Boolean = 4,
  Group = 5,    // begins a group of the records that follow; may have a switch
  Text = 7,
};

/// How the normalized position of a number is bent: square and fourth power give the low end more room.
enum class ZParameterCurve { Linear = 0, Square = 1, FourthPower = 2 };

struct ZParameterRecord;

/// With an empty `input` it gives the text of the record's value; otherwise it reads `input` into the value.
using ZParameterTextFunction = ZString (*)(ZParameterRecord& record, const ZString& input);

/// One parameter: its range, texts and current value. Effects, modulators and multiparameters own arrays of them; the
/// plug-in's automation adapters expose them to the host.
/// Texts and ranges are fixed before the host sees the plug-in; values change on any thread.
struct ZParameterRecord {
  ZParameterKind kind = ZParameterKind::None;
  ZString name;          // shown to users and hosts
  ZString identifier;    // names the parameter in files
  ZString helpText;
  ZString titlePrefix;    // the title is prefix and part, joined by a dash
  ZString titlePart;
  ZString displayFormat;    // a formatter pattern, used without a text function
  ZParameterTextFunction textFunction = nullptr;
  int sortKey = 0;    // hosts number parameters in the order of these keys, equal ones in the order of their records

  double minimum = 0;
  double maximum = 1;
  double defaultValue = 0;
  ZParameterCurve curve = ZParameterCurve::Linear;
  std::span<const char* const> valueNames;    // of an enumeration; its value is the index

  bool exposed = true;          // hosts see it
  bool smoothed = false;        // ramped across long blocks
  bool updatesEffect = true;    // a change has the effect rebuild what it derives from its parameters
  bool randomizable = true;
  bool endsGroup = false;    // this record and those after it belong to no group
  bool integral = false;     // a number that takes whole values when randomized

  ZRelaxed<double> value;                   // numbers, integers, the index of an enumeration, 0 or 1 of a boolean
  ZRelaxed<bool>* groupSwitch = nullptr;    // of a group; owned elsewhere
  ZString text;                             // of a text parameter

  // While a ramp runs, the effect follows it; `value` stays what the host has set, and is where the ramp ends.
  ZRelaxed<double> rampValue;
  ZRelaxed<bool> ramping;
  ZRelaxed<double> committedValue;    // what the last gain ramp ended on

  double Current() const { return ramping ? rampValue : value; }
  bool IsOn() const { return Current() >= 0.5; }
  int Index() const { return static_cast<int>(Current()); }

  // Number, integer, enumeration, boolean and a group's switch. Positions are held to 0..1 and values to the range; an
  // empty range gives position 0.

  double FromNormalized(double position) const;
  double ToNormalized(double value) const;
  /// The text of a value, which need not be the current one.
  ZString GetText(double value) const;
  /// The value that a text names. Every text of GetText reads back as its value.
  double ParseText(const ZString& text) const;

  ZString GetTitle() const;
  /// Changes the value at random: by at most `amount` of the range, entirely at 1. Nothing unless the record is
  /// randomizable or `force` is set.
  void Randomize(double amount, bool force = false);
};

/// A number parameter that starts at its default.
ZParameterRecord MakeNumberParameter(ZString name, ZString identifier, ZString helpText, double minimum, double maximum,
                                     double defaultValue, ZString displayFormat = ZString(),
                                     ZParameterTextFunction textFunction = nullptr);

/// Parameters in files, each an attribute "parameter" + identifier.
void WriteParameters(std::span<const ZParameterRecord> records, ZXMLItem& item);
/// A parameter without attribute takes its default.
void ReadParameters(std::span<ZParameterRecord> records, const ZXMLItem& item);
