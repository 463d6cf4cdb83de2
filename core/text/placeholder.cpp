/*
 * Parses one placeholder from its number to the closing brace. After the number come settings in
 * any order, each begun by its own character. In "{+0.2}" the number has no digits and is 0, "+"
 * sets plus, "0" the fill with width 0, and ".2" two decimals.
 */
#include "core/text/placeholder.h"

#include "core/base/exception.h"
#include "core/text/number_text.h"

namespace {

/// A number of at most `length` characters; `index` moves behind it.
int ReadNumber(const ZString& pattern, int& index, int length) {
  int consumed = 0;
  const auto value = StringToInteger(pattern.Mid(index, length), 10, &consumed);
  // Without digits the index stays where it is and the value is 0.
  index += consumed;
  return static_cast<int>(value);
}

}  // namespace

ZPlaceholder ZPlaceholder::Read(const ZString& pattern, int& index) {
  ZPlaceholder place;
  place.number = ReadNumber(pattern, index, 3);
  while (pattern[index] != u'}') {
    switch (pattern[index++]) {
      // The 0 behind the last character ends the loop for a pattern without "}".
      case 0:
        throw ZException("Formatting string ends in an argument specification.");
      case u'+':
        place.plus = true;
        break;
      case u'x':
        place.hexadecimal = true;
        break;
      case u'0':
        place.fill = u'0';
        place.width = ReadNumber(pattern, index, 2);
        break;
      case u' ':
        place.fill = u' ';
        place.width = ReadNumber(pattern, index, 2);
        break;
      case u'.':
        place.decimals = ReadNumber(pattern, index, 2);
        break;
      default:  // ":" and ";" only separate
        break;
    }
  }
  return place;
}
