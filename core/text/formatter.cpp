/*
 * Fills numbered placeholders. The constructor cuts the pattern into pieces, each a literal text
 * and the place behind it, and files the settings of each place under its number. Every Add turns
 * its value into text at once, with the settings of the next number, and ToString joins pieces and
 * arguments. So the order of the Add calls decides which place a value gets.
 */
#include "core/text/formatter.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "core/base/exception.h"
#include "core/text/placeholder.h"

struct ZFormatter::Pattern {
  struct Piece {
    ZString text;  // what stands before the place
    int number;    // of the place; -1 when nothing goes there
  };

  std::vector<Piece> pieces;
  ZString end;  // what stands behind the last place
  std::array<ZPlaceholder, ZPlaceholder::MaximumCount> places;
  // Its size is also the number of the next argument.
  std::vector<ZString> arguments;

  /// The place of the next argument.
  ZPlaceholder Next() const { return arguments.size() < places.size() ? places[arguments.size()] : ZPlaceholder(); }
};

ZFormatter::ZFormatter(const ZString& text) : pattern(std::make_unique<Pattern>()) {
  std::u16string literal;
  for (int i = 0; i < text.Length(); i++) {
    if (text[i] == u'{' && text[i + 1] != u'{') {
      // Read leaves i at the "}", which the loop then steps over.
      const ZPlaceholder place = ZPlaceholder::Read(text, ++i);
      const bool fits = place.number >= 0 && place.number < ZPlaceholder::MaximumCount;
      // For "{0} {0}" and the argument "a" the first piece loses its number, and the result is "
      // a". A number outside the range keeps its literal text but prints nothing.
      if (fits) {
        // Of two places with one number the last receives the argument.
        for (auto& piece : pattern->pieces)
          if (piece.number == place.number) piece.number = -1;
        pattern->places[place.number] = place;
      }
      pattern->pieces.push_back({ZString::FromWide(literal), fits ? place.number : -1});
      literal.clear();
    } else {
      // "{{" and "}}" stand for one brace; a "}" before another character is dropped.
      if (text[i] == u'{' || text[i] == u'}') i++;
      // A single "}" at the end has moved i past the last character, so there is nothing to add.
      if (i < text.Length()) literal += text[i];
    }
  }
  pattern->end = ZString::FromWide(literal);
}

ZFormatter::~ZFormatter() = default;

ZFormatter& ZFormatter::Add(const ZString& text) {
  // The other overloads end here too, so each value takes exactly one number. Text ignores the
  // settings of its place.
  pattern->arguments.push_back(text);
  return *this;
}

ZFormatter& ZFormatter::Add(int64_t value) {
  const ZPlaceholder place = pattern->Next();
  const ZString text = ZString::FromInteger(value, place.hexadecimal ? 16 : 10, place.width, place.fill);
  // The sign goes before the filled text and is not part of the width: "{+03}" with 5 gives
  // "+005".
  return Add(place.plus && value > 0 ? "+" + text : text);
}

ZFormatter& ZFormatter::Add(uint64_t value) {
  const ZPlaceholder place = pattern->Next();
  const ZString text = ZString::FromUnsigned(value, place.hexadecimal ? 16 : 10, place.width, place.fill);
  return Add(place.plus && value > 0 ? "+" + text : text);
}

ZString FormatRounded(double value, int decimals) {
  const ZString text = ZString::FromDouble(value, decimals);
  // Only a text made up of nothing but "-", "0" and "." loses its sign; "-0.01" keeps it.
  return text.ToUTF8().find_first_not_of("-0.") == std::string::npos && text[0] == '-' ? text.Mid(1) : text;
}

ZFormatter& ZFormatter::Add(double value) {
  const ZPlaceholder place = pattern->Next();
  const ZString text = FormatRounded(value, place.decimals);
  return Add(place.plus && value > 1e-20 ? "+" + text : text);
}

ZString ZFormatter::ToString() const {
  ZString result;
  for (const auto& piece : pattern->pieces) {
    result += piece.text;
    // A place whose argument was not added stays empty.
    if (piece.number >= 0 && piece.number < static_cast<int>(pattern->arguments.size()))
      result += pattern->arguments[piece.number];
  }
  return result += pattern->end;
}
