#pragma once

#include <cstdint>

/// The characters that an edit admits or a text keeps. Looks at single characters only: whether "1-.2" is a number
/// is for its reader to say.
class ZCharFilter {
 public:
  static const ZCharFilter LettersFilter;      // a-z, A-Z
  static const ZCharFilter AlphaFilter;        // letters, digits, "-", "." and blank
  static const ZCharFilter AlphaStrictFilter;  // letters and digits
  static const ZCharFilter IntegerHexaFilter;  // hexadecimal digits
  static const ZCharFilter IntegerFilter;      // digits and "-"
  static const ZCharFilter FloatFilter;        // digits, "-" and "."
  static const ZCharFilter AllFilter;          // everything

  bool Accept(char16_t character) const;
  /// Names the set of characters.
  uint8_t GetCharacterClasses() const { return classes; }

 private:
  constexpr ZCharFilter(const char* ranges, uint8_t classes) : ranges(ranges), classes(classes) {}

  const char* ranges;  // pairs of the first and last character of a range; null for everything
  uint8_t classes;
};
