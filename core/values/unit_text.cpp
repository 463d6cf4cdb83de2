/*
 * Turns numbers into texts with a unit, and what users type back into numbers. The readers pass
 * the text to Typed, which evens out signs, blanks and case and splits it into a leading number
 * and the `rest`, where each reader looks for its unit, side or note name. The squared and
 * logarithmic variants convert their value and rely on the plain volume and frequency functions,
 * whose readers they dereference unchecked. Frequencies without a leading number are tried as
 * notes.
 */
#include "core/values/unit_text.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <string_view>

#include "core/base/rounding.h"
#include "core/text/formatter.h"
#include "core/text/number_text.h"

namespace {

constexpr double Nothing = 1e-50;  // what is smaller is shown as 0
const char* const NoteNames[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};

bool IsNothing(double value) {
  return std::abs(value) < Nothing;
}
bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}
bool IsLetter(char c) {
  return c >= 'a' && c <= 'z';
}

/// Where the number that begins at `begin` ends: sign, digits, decimals, exponent. Without one, `begin` itself.
/// Many people write a decimal comma.
size_t EndOfNumber(const std::string& text, size_t begin) {
  const auto isOneOf = [&](size_t at, std::string_view characters) {
    return at < text.size() && characters.find(text[at]) != characters.npos;
  };
  const auto skipDigits = [&](size_t at) {
    while (at < text.size() && IsDigit(text[at])) at++;
    return at;
  };
  // The bool adds 0 or 1, so `digits` is the place behind an optional sign.
  const size_t digits = begin + isOneOf(begin, "+-");
  size_t end = skipDigits(digits);
  // A point or comma belongs to the number only if a digit follows: "5." ends behind the 5, while
  // ",5" is a number.
  if (isOneOf(end, ".,") && skipDigits(end + 1) > end + 1) end = skipDigits(end + 1);
  // A sign alone is no number. The result is then `begin`, so that the "-" of "-inf" stays in the
  // rest, where ReadVolume looks for it.
  if (end == digits) return begin;
  // Only a lower-case e is looked for, because WithPlainSigns has changed the case before. Without
  // digits behind it, the e is left to the text that follows.
  if (isOneOf(end, "e")) {
    const size_t exponent = end + 1 + isOneOf(end + 1, "+-");
    if (skipDigits(exponent) > exponent) end = skipDigits(exponent);
  }
  return end;
}

/// Typeset texts, such as web pages, have a minus sign and blanks of their own.
std::string WithPlainSigns(ZString text) {
  text.ReplaceChar(u'\u2212', "-");
  for (const char16_t blank : {u'\u00A0', u'\u2009', u'\u202F'}) text.ReplaceChar(blank, " ");
  return text.ToLower().ToUTF8();
}

/// What users type: a number in front, 0 without one, and what follows it, in lower case without leading blanks.
struct Typed {
  explicit Typed(const ZString& text) : Typed(WithPlainSigns(text)) {}
  explicit Typed(const std::string& text) {
    // The search gives npos when only blanks are left; held to the size, it remains a valid start
    // for `substr`.
    const auto skipBlanks = [&](size_t at) { return std::min(text.find_first_not_of(" \t\r\n\v\f", at), text.size()); };
    const size_t begin = skipBlanks(0), end = EndOfNumber(text, begin);
    isNumber = end > begin;
    std::string written = text.substr(begin, end - begin);
    std::replace(written.begin(), written.end(), ',', '.');
    number = StringToDouble(ZString::FromNarrow(written));
    rest = text.substr(skipBlanks(end));
  }

  /// The letters that `rest` begins with.
  std::string Word() const {
    return rest.substr(0, std::find_if_not(rest.begin(), rest.end(), IsLetter) - rest.begin());
  }

  double number;
  bool isNumber;
  std::string rest;
};

/// The note number of a frequency: 60 is C5, 57 is 440 Hz.
double NoteOfFrequency(double hertz) {
  return std::log2(hertz / 440) * 12 + 57;
}

/// Octaves count down below note 0.
ZString NoteText(int note) {
  // Integer division cuts toward zero, so notes below 0 need a formula of their own: -1 gives
  // octave -1 and index 11, "B-1"; -12 gives octave -1 and index 0, "C-1"; -13 gives octave -2,
  // "B-2".
  const int octave = note >= 0 ? note / 12 : -((11 - note) / 12);
  return ZString(NoteNames[note - octave * 12]) + ZString::FromInteger(octave);
}

/// Below that no octave is counted; also refuses what is no number.
bool HasNote(double note) {
  // A frequency of 0 has the note minus infinity and a negative one has NaN; both fail the first
  // comparison. The bounds also keep the later conversion to int in range.
  return note >= -1200.5 && note < 1e6;
}

}  // namespace

std::optional<double> ReadNumber(const ZString& text) {
  const Typed typed(text);
  return typed.isNumber ? std::optional(typed.number) : std::nullopt;
}

ZString FormatPercents(double fraction) {
  // Below one percent a second decimal is shown: 0.005 is "0.50%", 0.05 is "5.0%".
  return Format(std::abs(fraction) < 0.01 ? "{0.2}%" : "{0.1}%", fraction * 100);
}

std::optional<double> ReadPercents(const ZString& text) {
  return Typed(text).number * 0.01;
}

ZString FormatDecibels(double factor) {
  // Tested before the logarithm, which would be minus infinity for 0.
  if (IsNothing(factor)) return "silence";
  const double decibels = 20 * std::log10(factor);
  return FormatRounded(decibels, std::abs(decibels) < 10 ? 2 : 1);
}

ZString FormatVolume(double factor) {
  return IsNothing(factor) ? FormatDecibels(factor) : FormatDecibels(factor) + " dB";
}

std::optional<double> ReadVolume(const ZString& text) {
  const Typed typed(text);
  if (!typed.isNumber && (typed.Word() == "silence" || typed.rest.starts_with("-inf"))) return 0.0;
  // The inverse of 20 * log10: -6.02 * 0.05 is -0.301, and 10 to that power is 0.5.
  return std::pow(10.0, typed.number * 0.05);
}

ZString FormatVolumeSqr(double root) {
  return FormatVolume(root * root);
}

std::optional<double> ReadVolumeSqr(const ZString& text) {
  // ReadVolume returns a number on every path, and never a negative one. Should it ever return
  // nullopt, this needs a check.
  return std::sqrt(*ReadVolume(text));
}

ZString FormatFrequency(double hertz) {
  return FormatFrequencyWithSeparator(hertz, " ");
}

ZString FormatFrequencyWithSeparator(double hertz, const ZString& separator) {
  const double size = std::abs(hertz);
  // The size picks the decimals, fewer as it grows: 5.5 is "5.50 Hz", 55 is "55.0 Hz", 440 is "440
  // Hz". From 10000 on the unit changes to kilohertz.
  if (size < 1e-5) return Format("0{0}Hz", separator);
  if (size < 1) return Format("{0.4}{1}Hz", hertz, separator);
  if (size < 10) return Format("{0.2}{1}Hz", hertz, separator);
  if (size < 100) return Format("{0.1}{1}Hz", hertz, separator);
  if (size < 10000) return Format("{0}{1}Hz", RoundHalfUp(hertz), separator);
  return Format("{0.1}{1}kHz", hertz * 0.001, separator);
}

std::optional<double> ReadFrequency(const ZString& text) {
  const Typed typed(text);
  // Notes are tried only without a leading number, since ReadNote takes a plain number for a note:
  // "440" would become note 440. "A4" gives note 57 and so 440 Hz.
  if (!typed.isNumber)
    if (const std::optional<double> note = ReadNote(text)) return 440 * std::exp2((*note - 57) / 12);
  return typed.rest.starts_with('k') ? typed.number * 1000 : typed.number;
}

ZString FormatLogFrequency(double logarithm) {
  return FormatFrequency(std::pow(10.0, logarithm));
}

ZString FormatLogFrequencyWithSeparator(double logarithm, const ZString& separator) {
  return FormatFrequencyWithSeparator(std::pow(10.0, logarithm), separator);
}

std::optional<double> ReadLogFrequency(const ZString& text) {
  const double hertz = *ReadFrequency(text);
  // Written as a negation so that NaN is refused together with 0 and negative frequencies.
  if (!(hertz > 0)) return std::nullopt;
  return std::log10(hertz);
}

ZString FormatTimeMS(double seconds) {
  const double size = std::abs(seconds), milliseconds = seconds * 1000;
  if (IsNothing(seconds)) return "0 ms";
  if (size >= 0.01) return Format("{0} ms", RoundHalfUp(milliseconds));
  return ZString::FromDouble(milliseconds, size < 0.0001 ? 3 : size < 0.001 ? 2 : 1) + " ms";
}

std::optional<double> ReadTimeMS(const ZString& text) {
  const Typed typed(text);
  // Only an "s" directly behind the number means seconds. "ms" begins with another letter and,
  // like a missing unit, counts as milliseconds: "500" is 0.5.
  return typed.rest.starts_with('s') ? typed.number : typed.number * 0.001;
}

// A position of 0.29 times 100 is 28.999999999999996 in binary; the added 1e-9 lifts it to 29
// before the cut. The limit of 1e9 keeps the conversion to int in range.
ZString FormatPan(double position) {
  if (IsNothing(position)) return "center";
  // Cut, not rounded; what a typed percentage loses in binary must not cost it a whole percent.
  const int percents = static_cast<int>(std::min(std::abs(position) * 100 + 1e-9, 1e9));
  return Format(position < 0 ? "{0}% left" : "{0}% right", percents);
}

std::optional<double> ReadPan(const ZString& text) {
  Typed typed(text);
  const auto isSide = [](const std::string& word) {
    return word == "l" || word == "left" || word == "r" || word == "right";
  };
  std::string side = typed.Word();
  if (!typed.isNumber) {  // "L30", or "left" alone, which is all the way
    if (!isSide(side)) return 0.0;
    // What follows the side is parsed anew: "L30" leaves "30", which becomes the number.
    typed = Typed(typed.rest.substr(side.size()));
    if (!typed.isNumber) typed.number = 100;
  } else if (typed.rest.starts_with('%')) {
    // In "30% left" the word comes behind the percent sign, so `side` was empty until here.
    side = Typed(typed.rest.substr(1)).Word();
  }
  // Without a side the sign decides: "-30" is -0.3.
  if (!isSide(side)) return typed.number * 0.01;
  // A named side overrides the sign: "30 left" and "-30 left" are both -0.3.
  return std::abs(typed.number) * (side[0] == 'l' ? -0.01 : 0.01);
}

ZString FormatDegrees(double turn) {
  const ZString degree = ZString::FromChar(u'\u00B0');
  if (IsNothing(turn)) return Format("0{0} (0%)", degree);
  return Format("{0}{1} ({2.1}%)", RoundHalfUp(turn * 360), degree, turn * 100);
}

std::optional<double> ReadDegrees(const ZString& text) {
  const Typed typed(text);
  if (typed.rest.starts_with('%')) return typed.number * 0.01;
  // Of "526° (146.2%)" the second number is the more exact one.
  const size_t bracket = typed.rest.find('(');
  // "526° (146.2%)" first reads as 526; `exact` then reads 146.2 with a percent sign behind it,
  // and the result is 1.462. Without a bracket `exact` has no number, and "90" gives 90 / 360 =
  // 0.25.
  const Typed exact(bracket == typed.rest.npos ? std::string() : typed.rest.substr(bracket + 1));
  return exact.isNumber && exact.rest.starts_with('%') ? exact.number * 0.01 : typed.number / 360;
}

ZString FormatNote(double note) {
  // The range is tested before the cast, which also turns NaN away. Fractions are cut: 60.9 is
  // still "C5".
  return note >= 0 && note < 1e6 ? NoteText(static_cast<int>(note)) : ZString();
}

std::optional<double> ReadNote(const ZString& text) {
  const Typed typed(text);
  if (typed.isNumber) return typed.number;
  const std::string& name = typed.rest;
  if (name.empty() || name[0] < 'a' || name[0] > 'g') return std::nullopt;
  constexpr int semitones[] = {9, 11, 0, 2, 4, 5, 7};  // from A to G
  int note = semitones[name[0] - 'a'];
  // Starts behind the letter of the note, so in "bb4" the first b is the note and the second a
  // flat: 11 - 1 + 12 * 4 = 58.
  size_t octaveAt = 1;
  for (; octaveAt < name.size() && (name[octaveAt] == '#' || name[octaveAt] == 'b'); octaveAt++)
    note += name[octaveAt] == '#' ? 1 : -1;
  const Typed octave(name.substr(octaveAt));
  // The octave is required. This also refuses words that merely begin with a letter from a to g.
  if (!octave.isNumber) return std::nullopt;
  return note + 12 * octave.number;
}

ZString FormatPitch(double hertz) {
  const double note = NoteOfFrequency(hertz);
  if (!HasNote(note)) return {};
  // 1000 Hz is note 71.21: the nearest is 71, "B5", and the remaining 0.21 is shown as +21 cents.
  const int nearest = RoundHalfUp(note);
  return Format("{0} ({1+} cents)", NoteText(nearest), RoundHalfUp((note - nearest) * 100));
}

ZString FormatNoteName(double hertz) {
  const double note = NoteOfFrequency(hertz);
  return HasNote(note) ? NoteText(RoundHalfUp(note)) : ZString();
}
