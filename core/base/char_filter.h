#pragma once

#include <cstdint>

/// The set of characters that an edit field accepts or a string keeps. It tests single characters only: whether "1-.2"
/// is a number is for the parser to decide.
class ZCharFilter {
 public:
  static const ZCharFilter LettersFilter;      // a-z, A-Z
  static const ZCharFilter AlphaFilter;        // letters, digits, "-", "." and blank
  static const ZCharFilter AlphaStrictFilter;  // letters and digits
  static const ZCharFilter IntegerHexaFilter;  // hexadecimal digits
  static const ZCharFilter IntegerFilter;      // digits and "-"
  static const ZCharFilter FloatFilter;        // digits, "-" and "."
  static const ZCharFilter AllFilter;          // everything

  /// Bits for the keys that an on-screen keyboard offers.
  enum CharacterClass : uint8_t { Letters = 1, Digits = 2, DecimalPoint = 4, HexadecimalLetters = 8, Symbols = 16 };

  bool Accept(char16_t character) const;
  /// CharacterClass bits.
  uint8_t GetCharacterClasses() const { return classes; }

 private:
  constexpr ZCharFilter(const char* ranges, uint8_t classes) : ranges(ranges), classes(classes) {}

  const char* ranges;  // pairs of the first and last character of a range; null for everything
  uint8_t classes;
};
