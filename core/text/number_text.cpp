#include "core/text/number_text.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <limits>
#include <string>

#include "core/base/exception.h"

namespace {

/// -1 for a character that is no digit of any radix up to 16.
int DigitValue(char16_t c) {
  if (c >= u'0' && c <= u'9') return c - u'0';
  if (c >= u'A' && c <= u'F') return c - u'A' + 10;
  if (c >= u'a' && c <= u'f') return c - u'a' + 10;
  return -1;
}

/// True for a number that is too large, false for one that is too small: whether its first digit that counts stands
/// before the point once the exponent has moved it.
bool IsAboveRange(std::string_view number) {
  const size_t exponentAt = std::min(number.find_first_of("eE"), number.size());
  int exponent = 0;
  if (exponentAt < number.size()) {
    std::string_view digits = number.substr(exponentAt + 1);
    if (digits.starts_with('+')) digits.remove_prefix(1);
    if (std::from_chars(digits.data(), digits.data() + digits.size(), exponent).ec == std::errc::result_out_of_range)
      return !digits.starts_with('-');
  }
  const std::string_view mantissa = number.substr(0, exponentAt);
  const auto point = static_cast<long long>(std::min(mantissa.find('.'), mantissa.size()));
  const auto first = static_cast<long long>(mantissa.find_first_of("123456789"));
  return point - first + exponent > 0;
}

}  // namespace

int64_t StringToInteger(const ZString& text, int radix, int* consumed) {
  const bool negative = text[0] == u'-';
  int i = negative ? 1 : 0;
  uint64_t value = 0;
  for (int digit; (digit = DigitValue(text[i])) >= 0 && digit < radix; i++) value = value * radix + digit;
  if (consumed) *consumed = i;
  return static_cast<int64_t>(negative ? -value : value);
}

std::optional<double> ReadDouble(const ZString& text) {
  int i = 0;
  while (text[i] == u' ' || (text[i] >= u'\t' && text[i] <= u'\r')) i++;
  const bool negative = text[i] == u'-';
  if (negative || text[i] == u'+') i++;

  std::string number;
  for (char16_t c; (c = text[i]) != 0 && c < 0x80 && std::strchr("0123456789.eE+-", c); i++)
    number += static_cast<char>(c);
  double value = 0;
  const char* const begin = number.data();
  // A second sign is no number; the words for infinity have no letter in common with the characters above.
  const auto [end, error] = std::from_chars(begin, begin + number.size(), value);
  if (error == std::errc::invalid_argument || number.starts_with('-')) return std::nullopt;
  if (error == std::errc::result_out_of_range)
    value = IsAboveRange({begin, end}) ? std::numeric_limits<double>::max() : 0;
  return negative ? -value : value;
}

double StringToDouble(const ZString& text) {
  return ReadDouble(text).value_or(0);
}

int HexDigitValue(char16_t character) {
  const int value = DigitValue(character);
  if (value < 0) throw ZException(Translate("Invalid character to be converted to a number."));
  return value;
}
