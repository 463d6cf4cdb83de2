/*
 * Binds a number to its range, its step sizes and its texts. Steps, positions and typed texts end
 * in Set, which replaces NaN, clamps, and writes once if the number differs. Texts for users go
 * through `unit` if there is one, else through the pattern in `format`; the texts of files bypass
 * both. Step and Increment calculate in long double and narrow the result with To, so that integer
 * types do not overflow on the way.
 */
#include "core/values/value_number.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

#include "core/base/char_filter.h"
#include "core/base/rounding.h"
#include "core/base/string_compare.h"
#include "core/text/formatter.h"
#include "core/text/number_text.h"
#include "core/text/text_scanner.h"
#include "core/values/unit_text.h"
#include "core/xml/xml_item.h"

namespace {

/// Into the value's own type, held to its limits. Whole numbers lose their decimals.
template <class T>
T To(long double value) {
  using Limits = std::numeric_limits<T>;
  if constexpr (std::is_integral_v<T>)
    return ToInteger<T>(value);
  else
    return static_cast<T>(std::clamp<long double>(value, Limits::lowest(), Limits::max()));
}

/// A number as files hold it.
template <class T>
std::optional<T> ReadStored(const ZString& text) {
  if constexpr (std::is_integral_v<T>) {
    int consumed;
    const int64_t number = StringToInteger(text, 10, &consumed);
    // Without a consumed character there was no number, which the returned 0 alone could not tell.
    if (consumed == 0) return std::nullopt;
    return To<T>(number);
  } else {
    const std::optional<double> number = ReadDouble(text);
    if (!number) return std::nullopt;
    return To<T>(*number);
  }
}

/// The literal text in front of a pattern's number.
ZString PrefixOf(const ZString& format) {
  // A pattern without a brace has an empty prefix; the maximum with 0 prevents a negative length.
  return format.Mid(0, std::max(0, format.FindChar(u'{')));
}

}  // namespace

template <class T>
ZValueNumber<T>::ZValueNumber(ZValueStorage<T> storage, T minimum, T maximum, const ZUnit* unit)
    : minimum(minimum), maximum(maximum), defaultValue(minimum), storage(storage), unit(unit) {
  // Set may already need `defaultValue`, if the variable holds NaN; that is why the initializer
  // gives it `minimum` first. Afterwards the default is the clamped number.
  Set(Get());
  defaultValue = Get();
  // Subtracted as long double, since the distance between the limits of an int range may not fit
  // an int.
  const double range = static_cast<double>(static_cast<long double>(maximum) - minimum);
  // As double: 0.001L lies below a thousandth, and a step of 2 would be cut to 1.
  increment = To<T>(range * 0.001);
  // An integer range from 0 to 100 gives 0.1, cut to 0, with which steps would not move; it
  // becomes 1. So does the increment of an empty floating-point range. From 0 to 2000 the
  // increment is 2 and its maximum 20.
  if (std::is_integral_v<T> ? increment < 1 : !(increment > 0)) increment = 1;
  maximumIncrement = To<T>(increment * 10.0L);
}

template <class T>
T ZValueNumber<T>::Held(T value) const {
  // Unlike std::clamp this stays defined if `minimum` exceeds `maximum`, as a definition may have
  // it; `minimum` then wins.
  return std::max(minimum, std::min(value, maximum));
}

template <class T>
bool ZValueNumber<T>::Set(T value) {
  const T old = Get();
  // Only NaN differs from itself. It leaves the old number in place, or gives way to the default
  // if the old one is NaN too.
  if (value != value) value = old == old ? old : defaultValue;
  // One write: other threads never read a number outside the range.
  const T held = Held(value);
  if (held == old) return false;
  storage.Set(held);
  return true;
}

template <class T>
ZString ZValueNumber<T>::ToText() const {
  if constexpr (std::is_integral_v<T>)
    return ZString::FromInteger(Get());
  else
    return ZString::FromDouble(Get(), std::is_same_v<T, float> ? 6 : 12);
}

template <class T>
bool ZValueNumber<T>::FromText(const ZString& text) {
  const std::optional<T> number = ReadStored<T>(text);
  if (number) storage.Set(*number);
  return number.has_value();
}

template <class T>
void ZValueNumber<T>::LoadDefinition(const ZXMLItem& item) {
  ZValue::LoadDefinition(item);
  const auto read = [&](const char* attribute, T& into) {
    const ZString* text = item.FindAttribute(attribute);
    // An attribute that is there but cannot be read gives 0 and still counts as present.
    if (text) into = ReadStored<T>(*text).value_or(0);
    return text != nullptr;
  };
  read("min", minimum);
  read("max", maximum);
  const bool hasDefault = read("default", defaultValue);
  // Starts as the default, so that "default" alone also becomes the current number. "value" alone
  // becomes the default in turn; with both, each keeps its own.
  T value = defaultValue;
  const bool hasValue = read("value", value);
  if (hasDefault || hasValue) storage.Set(value);
  if (hasValue && !hasDefault) defaultValue = value;
  read("inc", increment);
  // Without "maxinc" the maximum rises to the increment just read, since Step would otherwise cut
  // each step to the smaller maximum.
  if (!read("maxinc", maximumIncrement)) maximumIncrement = std::max(maximumIncrement, increment);
  if (const ZString* text = item.FindAttribute("format")) format = *text;
}

template <class T>
const ZCharFilter& ZValueNumber<T>::GetCharFilter() const {
  return std::is_integral_v<T> ? ZCharFilter::IntegerFilter : ZCharFilter::FloatFilter;
}

template <class T>
ZString ZValueNumber<T>::FormatPlain(T value) const {
  if constexpr (std::is_integral_v<T>)
    return Format(format, static_cast<int64_t>(value));
  else
    return Format(format, static_cast<double>(value));
}

template <class T>
ZString ZValueNumber<T>::FormatNumber(T value) const {
  return unit ? unit->format(value) : FormatPlain(value);
}

template <class T>
std::optional<T> ZValueNumber<T>::ReadShown(const ZString& text) const {
  // People also type "12,5" and "1e3", of which the scanner reads only the beginning.
  std::conditional_t<std::is_integral_v<T>, int64_t, double> number = 0;
  if (ZTextScanner(format, text).Read(number).Count() == 0) return std::nullopt;
  const T read = To<T>(number);
  // Accepted only if the number, formatted again, gives the same text apart from case. With the
  // pattern "{0}", "12,5" read as 12 would give "12", so it is refused and ReadNumber tries the
  // other ways.
  return EqualNoCase(FormatPlain(read), text) ? std::optional(read) : std::nullopt;
}

template <class T>
std::optional<T> ZValueNumber<T>::ReadNumber(const ZString& text) const {
  std::optional<double> number;
  if (unit) {
    number = unit->read(text);
  } else {
    // The pattern goes first, because it can have digits of its own in front of the number, which
    // the general reader would take for the value.
    if (const std::optional<T> shown = ReadShown(text)) return shown;
    const ZString prefix = PrefixOf(format);
    const bool hasPrefix = !prefix.IsEmpty() && text.FindNoCase(prefix) == 0;
    // The prefix is removed only at the very start. The `::` is needed to reach the function of
    // unit_text.h, which this member's name hides.
    number = ::ReadNumber(hasPrefix ? text.Mid(prefix.Length()) : text);
  }
  return number ? std::optional(To<T>(*number)) : std::nullopt;
}

template <class T>
bool ZValueNumber<T>::ParseText(const ZString& text) {
  const std::optional<T> number = ReadNumber(text);
  // Returns false for an unreadable text and true after a change; only a number that changed
  // nothing goes on.
  if (!number || Set(*number)) return number.has_value();
  // What is typed is written even if it is there already: a modulator may have just passed this value.
  if (*number == *number) storage.Set(Held(*number));
  return false;
}

template <class T>
bool ZValueNumber<T>::Step(int count, int level) {
  const T factor = To<T>(std::ldexp(1.0, level));
  // Level 3 means a factor of 8: an increment of 2 gives 16. Level 4 would give 32, which a
  // maximum of 20 cuts to 20.
  const T step = std::min(To<T>(static_cast<long double>(factor) * increment), maximumIncrement);
  return Set(To<T>(Get() + static_cast<long double>(step) * count));
}

template <class T>
bool ZValueNumber<T>::Increment(int notches) {
  long double steps = notches;
  // Whole numbers move one increment for every four notches, but at least one: 3 notches give 1, 8
  // give 2, -1 gives -1. Zero is left out because the minimum of 1 would make it move.
  if (std::is_integral_v<T> && notches != 0) steps = std::copysign(std::max(std::abs(notches / 4), 1), notches);
  return Set(To<T>(Get() + steps * increment));
}

template <class T>
double ZValueNumber<T>::GetNormalized() const {
  const double range = static_cast<double>(maximum) - minimum;
  const double position = (static_cast<double>(Get()) - minimum) / range;
  // An empty range has divided by zero above; that quotient is dropped here and the position is 0.
  // NaN fails the comparison and gives 0 as well.
  return range != 0 && position > 0 ? std::min(position, 1.0) : 0;
}

template <class T>
double ZValueNumber<T>::GetNeutralPosition() const {
  const double low = minimum, high = maximum;
  // From -10 to 30 a neutral 0 lies at 10 / 40 = 0.25. On a limit or outside, the position is 0.
  return low < neutral && neutral < high ? (neutral - low) / (high - low) : 0;
}

template <class T>
T ZValueNumber<T>::NumberAt(double position) const {
  const double distance = (static_cast<double>(maximum) - minimum) * position;
  // The distance from `minimum` is rounded, not the number itself, so negative numbers round like
  // positive ones: from -5 to 5, position 0.26 gives 2.6 + 0.5, cut to 3, and so -2.
  if constexpr (std::is_integral_v<T>)
    return To<T>(minimum + std::trunc(static_cast<long double>(distance) + 0.5L));
  else
    return To<T>(distance + minimum);
}

template <class T>
bool ZValueNumber<T>::SetNormalized(double position) {
  // NaN maps to no number, so the value stays.
  if (position != position) return false;
  const T value = NumberAt(position);
  // Taken before Set, which would make both sides equal.
  const bool changes = value != Get();
  Set(value);
  return changes;
}

template <class T>
int ZValueNumber<T>::GetStepCount() const {
  // Both limits count: 0 to 10 has 11 steps. Floating-point types are continuous and have none.
  return std::is_integral_v<T> ? ToInteger<int>(static_cast<long double>(maximum) - minimum + 1) : 0;
}

// The members are defined in this source file, so other files can link only with the types listed
// here; a further type needs its own line.
template class ZValueNumber<double>;
template class ZValueNumber<float>;
template class ZValueNumber<int>;
template class ZValueNumber<int64_t>;
template class ZValueNumber<int16_t>;
