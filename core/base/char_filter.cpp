#include "core/base/char_filter.h"

constinit const ZCharFilter ZCharFilter::LettersFilter("azAZ", 1);
constinit const ZCharFilter ZCharFilter::AlphaFilter("azAZ09--..  ", 7);
constinit const ZCharFilter ZCharFilter::AlphaStrictFilter("azAZ09", 3);
constinit const ZCharFilter ZCharFilter::IntegerHexaFilter("09afAF", 10);
constinit const ZCharFilter ZCharFilter::IntegerFilter("09--", 2);
constinit const ZCharFilter ZCharFilter::FloatFilter("09--..", 6);
constinit const ZCharFilter ZCharFilter::AllFilter(nullptr, 23);

bool ZCharFilter::Accept(char16_t character) const {
  if (!ranges) return true;
  for (const char* range = ranges; *range; range += 2)
    if (character >= range[0] && character <= range[1]) return true;
  return false;
}
