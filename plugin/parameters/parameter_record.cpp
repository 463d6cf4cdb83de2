/*
 * Converts a parameter's value between host position, shown text and plain number, with `kind`
 * choosing the rule. What is to be stored goes through Set, which lets HoldToRange fit it to the
 * kind; the conversions themselves store nothing. Groups stand apart: their value is a switch
 * owned elsewhere, so it is written through a pointer and `value` is left alone. Numbers also
 * carry `committedValue`, where the next gain ramp starts, and code that makes a value jump
 * without a ramp has to set both.
 */
#include "plugin/parameters/parameter_record.h"

#include "core/base/random.h"
#include "core/base/rounding.h"
#include "core/base/string_compare.h"
#include "core/text/formatter.h"
#include "core/values/unit_text.h"

namespace {

/// Also for a range that is turned round: the lower end wins.
double Hold(double value, double minimum, double maximum) {
  // std::clamp is undefined when the maximum is below the minimum. An enumeration without names
  // asks for 0 to -1 and gets index 0 here.
  return std::max(std::min(value, maximum), minimum);
}

ZString OnOffText(bool on) {
  return on ? "On" : "Off";
}

}  // namespace

bool ZParameterRecord::HasValue() const {
  switch (kind) {
    case ZParameterKind::Number:
    case ZParameterKind::Integer:
    case ZParameterKind::Enumeration:
    case ZParameterKind::Boolean:
      return true;
    case ZParameterKind::Group:
      // Without a switch a group is just a heading: there is nothing to save, copy or randomize.
      return groupSwitch != nullptr;
    default:
      return false;
  }
}

void ZParameterRecord::Set(double next) {
  if (!std::isfinite(next)) return;
  if (kind != ZParameterKind::Group)
    value = HoldToRange(next);
  else if (groupSwitch)
    *groupSwitch = next >= 0.5;
}

double ZParameterRecord::HoldToRange(double next) const {
  switch (kind) {
    case ZParameterKind::Number:
      return Hold(next, minimum, maximum);
    case ZParameterKind::Integer:
      return Hold(RoundedHalfUp(next), minimum, maximum);
    case ZParameterKind::Enumeration:
      // Cuts off the fraction instead of rounding, so that in FromNormalized each name gets an
      // equal share of the positions.
      return Hold(std::trunc(next), 0, static_cast<double>(valueNames.size()) - 1);
    default:
      return next >= 0.5;
  }
}

double ZParameterRecord::FromNormalized(double position) const {
  position = std::isfinite(position) ? std::clamp(position, 0.0, 1.0) : 0;
  switch (kind) {
    case ZParameterKind::Number:
      // The curve bends the position before it is scaled, so ToNormalized has to undo these steps
      // in reverse order.
      return minimum + (maximum - minimum) * ApplyCurve(curve, position);
    case ZParameterKind::Integer:
      return HoldToRange(minimum + (maximum - minimum) * position);
    case ZParameterKind::Enumeration:
      // With 4 names, position 0.3 gives 1.2 and so index 1. Position 1 gives 4, one past the end,
      // which HoldToRange brings back to 3.
      return HoldToRange(static_cast<double>(valueNames.size()) * position);
    default:
      return position >= 0.5;
  }
}

double ZParameterRecord::ToNormalized(double value) const {
  double first = 0, last = 1;
  if (kind == ZParameterKind::Number || kind == ZParameterKind::Integer) {
    first = minimum;
    last = maximum;
  } else if (kind == ZParameterKind::Enumeration) {
    // Index 1 of 4 names lies at 1/3, and FromNormalized turns that into 4/3, cut off to 1 again.
    last = static_cast<double>(valueNames.size()) - 1;
  }
  const double position = last > first ? (value - first) / (last - first) : 0;
  // Negated so that NaN also ends as 0. UndoCurve thus sees only positions above 0.
  if (!(position > 0)) return 0;
  return std::min(kind == ZParameterKind::Number ? UndoCurve(curve, position) : position, 1.0);
}

ZString ZParameterRecord::GetText(double shown) const {
  // Comes before `texts` and `unit`, so neither has a say in how a switch is shown. ParseText
  // keeps the same order.
  if (kind == ZParameterKind::Boolean || kind == ZParameterKind::Group) return OnOffText(shown >= 0.5);
  if (texts) return texts->FormatValue(*this, shown);
  if (unit) return unit->format(shown);
  switch (kind) {
    case ZParameterKind::Number:
      return displayFormat.IsEmpty() ? ZString::FromDouble(shown, 6) : Format(displayFormat, shown);
    case ZParameterKind::Integer: {
      const auto number = static_cast<int64_t>(shown);
      return displayFormat.IsEmpty() ? ZString::FromInteger(number) : Format(displayFormat, number);
    }
    case ZParameterKind::Enumeration: {
      const auto index = static_cast<size_t>(shown);
      return index < valueNames.size() ? ZString(valueNames[index]) : ZString();
    }
    default:
      return {};
  }
}

double ZParameterRecord::ParseText(const ZString& input) const {
  if (kind == ZParameterKind::Boolean || kind == ZParameterKind::Group) {
    if (EqualNoCase(input, "On")) return 1;
    return ReadNumber(input).value_or(0) >= 0.5;
  }
  if (texts) return HoldToRange(texts->ReadValue(*this, input));
  if (unit) {
    // Text that the unit can't read falls back to the value that was set, not to the one a running
    // ramp has reached.
    const double read = unit->read(input).value_or(value);
    // What doesn't vibrate has no frequency: the value stays.
    return HoldToRange(unit == &FrequencyUnit && read <= 0 ? value.Get() : read);
  }
  if (kind == ZParameterKind::Enumeration) {
    for (size_t i = 0; i < valueNames.size(); i++)
      if (EqualNoCase(input, valueNames[i])) return static_cast<double>(i);
    return 0;
  }
  // The fallback 0 is still held to the range: "abc" reads as 20 in a range of 20 to 100. Typed
  // integers lose their fraction, so "2.7" reads as 2, while Set would round it to 3.
  const double number = ReadNumber(input).value_or(0);
  return HoldToRange(kind == ZParameterKind::Integer ? std::trunc(number) : number);
}

ZString ZParameterRecord::GetTitle() const {
  return JoinWithDash(titlePrefix, titlePart);
}

ZString ZParameterRecord::GetHelpTitle() const {
  return JoinWithDash(identifier, helpText);
}

void ZParameterRecord::Randomize(double amount, bool force) {
  if (!(randomizable || force) || !std::isfinite(amount)) return;
  // The doubles next to 1 are much further away than this tolerance, so in effect only an amount
  // of exactly 1 counts.
  const bool entirely = std::abs(amount - 1) < 1e-50;
  switch (kind) {
    case ZParameterKind::Number: {
      double position = NextRandom01();
      // Moves the position, not the value, so that the step follows the curve. From 0.5 with
      // amount 0.2, a random 0.75 leads to 0.5 + 0.5 * 0.2 = 0.6.
      if (!entirely) position = std::clamp(ToNormalized(value) + (position * 2 - 1) * amount, 0.0, 1.0);
      const double next = FromNormalized(position);
      // Set only clamps a Number, so whole values have to be made here.
      Set(integral ? RoundedHalfUp(next) : next);
      // Lets the next gain ramp start at the new value instead of sliding there from the old one.
      committedValue = value;
      break;
    }
    case ZParameterKind::Integer: {
      const double range = maximum - minimum, random = NextRandom01();
      // A partial step can round to nothing: a range of 4 with amount 0.1 moves by at most 0.4, so
      // the value stays.
      Set(entirely ? minimum + random * range : value + RoundedHalfUp((random * 2 - 1) * range * amount));
      break;
    }
    case ZParameterKind::Enumeration: {
      const double count = static_cast<double>(valueNames.size()), random = NextRandom01();
      // The step is rounded before it is added, because Set cuts off: 3 - 0.4 would fall to 2,
      // while 3 + 0.4 would stay at 3.
      Set(entirely ? random * count : value + RoundedHalfUp((random * 2 - 1) * count * amount));
      break;
    }
    case ZParameterKind::Boolean:
    case ZParameterKind::Group:
      // A switch can't move by a part, so it is tossed anew from half the amount on and left alone
      // below that.
      if (HasValue() && amount >= 0.5) Set(NextRandom() & 1);
      break;
    default:
      break;
  }
}

ZParameterRecord MakeNumberParameter(ZString name, ZString identifier, ZString helpText, double minimum, double maximum,
                                     double defaultValue, ZString displayFormat, const ZUnit* unit) {
  ZParameterRecord record;
  record.kind = ZParameterKind::Number;
  record.name = std::move(name);
  record.identifier = std::move(identifier);
  record.helpText = std::move(helpText);
  record.minimum = minimum;
  record.maximum = maximum;
  record.defaultValue = defaultValue;
  record.displayFormat = std::move(displayFormat);
  record.unit = unit;
  // Stored directly, without Set: the default must already lie in the range. With both fields
  // equal, the first gain ramp starts at the default.
  record.value = record.committedValue = defaultValue;
  return record;
}

ZParameterRecord MakeEnumParameter(ZString name, ZString identifier, ZString helpText,
                                   std::span<const char* const> valueNames, int defaultIndex) {
  ZParameterRecord record;
  record.kind = ZParameterKind::Enumeration;
  record.name = std::move(name);
  record.identifier = std::move(identifier);
  record.helpText = std::move(helpText);
  // Only a view: the array of names must outlive the record and its copies.
  record.valueNames = valueNames;
  record.value = record.defaultValue = defaultIndex;
  return record;
}

ZParameterRecord MakeSwitchParameter(ZString name, ZString identifier, ZString helpText, ZRelaxed<bool>& storage,
                                     bool defaultValue) {
  ZParameterRecord record;
  record.kind = ZParameterKind::Group;
  record.name = std::move(name);
  record.identifier = std::move(identifier);
  record.helpText = std::move(helpText);
  record.groupSwitch = &storage;
  record.defaultValue = defaultValue;
  // Takes effect at once and overwrites what the storage held before.
  storage = defaultValue;
  return record;
}

void AssignParameterRecord(ZParameterRecord& to, const ZParameterRecord& from) {
  to.kind = from.kind;
  to.name = from.name;
  to.identifier = from.identifier;
  to.texts = from.texts;
  to.unit = from.unit;
  to.displayFormat = from.displayFormat;
  // A switch is copied as a value into the storage `to` already has, never by pointer, so the two
  // groups stay independent. If either has no switch, no value is copied.
  if (from.kind == ZParameterKind::Text)
    to.text = from.text;
  else if (from.kind == ZParameterKind::Group && to.groupSwitch && from.groupSwitch)
    *to.groupSwitch = from.groupSwitch->Get();
  else if (from.kind != ZParameterKind::Group && from.HasValue())
    to.value = from.value;
}

void CommitParameterValues(std::span<ZParameterRecord> records) {
  for (ZParameterRecord& record : records)
    if (record.kind == ZParameterKind::Number) record.committedValue = record.value;
}
