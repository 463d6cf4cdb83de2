#pragma once

#include "core/base/string.h"

// Comparing and hashing strings without regard to case or accents, and fuzzy matching of names.

/// Below 0, 0 or above 0, like all comparisons. Ignores ASCII case and accents.
int CompareNoCase(const ZString& a, const ZString& b);
/// At most `count` characters, from `startA` and `startB` on.
int CompareNoCase(const ZString& a, int startA, const ZString& b, int startB, int count);
/// Ignores accents, but not case.
int CompareBaseLetters(const ZString& a, const ZString& b);
/// The same for the first `count` characters.
int CompareBaseLetters(const ZString& a, const ZString& b, int count);
inline bool EqualNoCase(const ZString& a, const ZString& b) {
  return CompareNoCase(a, b) == 0;
}

/// The letter without its accent, the character itself when it has none.
char16_t GetBaseLetter(char16_t character);

/// Equal for texts that differ in ASCII case alone.
int32_t CaseInsensitiveHash(const ZString& text);

/// How well two names match: higher is better, 0x7FFFFFFF when all words of one are found in the other.
int ScoreWordMatch(const ZString& a, const ZString& b);
/// "a - b", or the one that is not empty.
ZString JoinWithDash(const ZString& a, const ZString& b);
