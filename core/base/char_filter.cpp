/*
 * Defines the ready-made filters and the test of a character against their ranges.
 */
#include "core/base/char_filter.h"

constinit const ZCharFilter ZCharFilter::LettersFilter("azAZ", Letters);
// A single character is a range from itself to itself, such as "--".
constinit const ZCharFilter ZCharFilter::AlphaFilter("azAZ09--..  ", Letters | Digits | DecimalPoint);
constinit const ZCharFilter ZCharFilter::AlphaStrictFilter("azAZ09", Letters | Digits);
constinit const ZCharFilter ZCharFilter::IntegerHexaFilter("09afAF", Digits | HexadecimalLetters);
constinit const ZCharFilter ZCharFilter::IntegerFilter("09--", Digits);
constinit const ZCharFilter ZCharFilter::FloatFilter("09--..", Digits | DecimalPoint);
constinit const ZCharFilter ZCharFilter::AllFilter(nullptr, Letters | Digits | DecimalPoint | Symbols);

bool ZCharFilter::Accept(char16_t character) const {
  if (!ranges) return true;
  // Reads two characters at a time, so the text needs an even length to end at its terminator.
  for (const char* range = ranges; *range; range += 2)
    if (character >= range[0] && character <= range[1]) return true;
  return false;
}
