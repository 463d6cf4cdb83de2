/*
 * Takes values out of a text by walking it alongside a pattern. The constructor stores the piece
 * of text for each placeholder under its number and stops at the first mismatch, keeping what it
 * has. The Read calls then convert the pieces in the order of their numbers, with next and count
 * as shared state.
 */
#include "core/text/text_scanner.h"

#include <algorithm>
#include <limits>

#include "core/text/number_text.h"
#include "core/text/placeholder.h"

namespace {

bool IsBlank(char16_t c) {
  // This includes 0, so a placeholder at the end of the pattern takes the text up to the next
  // blank.
  return c <= 32;
}

template <class T>
ZVector2DT<T> ParsePair(const ZString& text) {
  for (const char* pattern : {"{0},{1}", "{0};{1}"}) {
    ZTextScanner scanner(pattern, text);
    // With "3;4" the first pattern finds no comma, takes the whole text as one value and gives way
    // to the second.
    if (scanner.Count() < 2) continue;
    ZVector2DT<T> result;
    scanner.Read(result.x).Read(result.y);
    return result;
  }
  // A lone number is the first of the two.
  ZVector2DT<T> result;
  ZTextScanner("{0}", text).Read(result.x);
  return result;
}

}  // namespace

ZTextScanner::ZTextScanner(const ZString& pattern, const ZString& text) {
  int at = 0;
  for (int i = 0; pattern[i] != 0 && text[at] != 0; i++) {
    if (pattern[i] == u'{' && pattern[i + 1] != u'{') {
      const ZPlaceholder place = ZPlaceholder::Read(pattern, ++i);
      // The value ends where the pattern goes on, or at the next blank.
      const char16_t stop = pattern[i + 1];
      const int start = at;
      while (text[at] != 0 && (IsBlank(stop) ? !IsBlank(text[at]) : text[at] != stop)) at++;
      // Counted even if the number is out of range and the value is not stored, so the readers
      // check the size of values as well.
      count++;
      if (place.number < 0 || place.number >= ZPlaceholder::MaximumCount) continue;
      if (place.number >= static_cast<int>(values.size())) values.resize(place.number + 1);
      values[place.number] = {text.Mid(start, at - start), place.hexadecimal};
    } else if (IsBlank(pattern[i])) {
      // Any run of blanks matches any other.
      if (!IsBlank(text[at])) return;
      while (pattern[i + 1] != 0 && IsBlank(pattern[i + 1])) i++;
      while (text[at] != 0 && IsBlank(text[at])) at++;
    } else {
      if (pattern[i] == u'{' || pattern[i] == u'}') i++;  // written twice
      if (text[at] != pattern[i]) return;
      at++;
    }
  }
}

bool ZTextScanner::NextInteger(int64_t& number) {
  if (next >= count) return false;
  const Value value = next < static_cast<int>(values.size()) ? values[next] : Value();
  int consumed = 0;
  // StringToInteger knows only the minus sign.
  const ZString digits = value.text[0] == u'+' ? value.text.Mid(1) : value.text;
  number = StringToInteger(digits, value.hexadecimal ? 16 : 10, &consumed);
  // A value without a number yields 0 once and ends the reading: of "7", "x" and "9" the calls
  // give 7, then 0, then false.
  if (consumed > 0)
    next++;
  else
    count = next;
  return true;
}

ZTextScanner& ZTextScanner::Read(double& value) {
  if (next >= count) return *this;
  // Unlike NextInteger, this goes on after a value that is no number, which gives 0.
  value = next < static_cast<int>(values.size()) ? StringToDouble(values[next].text) : 0;
  next++;
  return *this;
}

ZTextScanner& ZTextScanner::Read(float& value) {
  double number = value;
  Read(number);
  constexpr double largest = std::numeric_limits<float>::max();
  // A double may exceed the range of a float, and converting it then would be undefined: "1e300"
  // becomes the largest float.
  value = static_cast<float>(std::clamp(number, -largest, largest));
  return *this;
}

ZPoint ParsePointText(const ZString& text) {
  return ParsePair<int>(text);
}

ZVector2DT<double> ParseVectorText(const ZString& text) {
  return ParsePair<double>(text);
}
