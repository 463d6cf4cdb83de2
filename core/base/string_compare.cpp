#include "core/base/string_compare.h"

#include <algorithm>
#include <climits>

#include "core/base/name_matcher.h"

namespace {

char16_t WithoutAccent(char16_t c) {
  return c < 0xC0 ? c : GetBaseLetter(c);
}

char16_t WithoutAccentAndCase(char16_t c) {
  c = WithoutAccent(c);
  return c >= u'A' && c <= u'Z' ? c + 32 : c;
}

// Texts end with a 0, so that the shorter one differs there.
template <class Fold>
int Compare(const ZString& a, int startA, const ZString& b, int startB, int count, Fold fold) {
  startA = std::clamp(startA, 0, a.Length());
  startB = std::clamp(startB, 0, b.Length());
  return a.Visit([&](auto left) {
    return b.Visit([&](auto right) {
      for (int i = 0; i < count; i++) {
        const char16_t x = fold(left[startA + i]), y = fold(right[startB + i]);
        if (x != y) return x - y;
        if (x == 0) break;
      }
      return 0;
    });
  });
}

}  // namespace

int CompareNoCase(const ZString& a, const ZString& b) {
  return CompareNoCase(a, 0, b, 0, INT_MAX);
}

int CompareNoCase(const ZString& a, int startA, const ZString& b, int startB, int count) {
  return Compare(a, startA, b, startB, count, WithoutAccentAndCase);
}

int CompareBaseLetters(const ZString& a, const ZString& b) {
  return CompareBaseLetters(a, b, INT_MAX);
}

int CompareBaseLetters(const ZString& a, const ZString& b, int count) {
  return Compare(a, 0, b, 0, count, WithoutAccent);
}

// Long texts are told apart by their first and fifth character alone: the hash only picks a bucket, and the order of
// the buckets is the order in which lists of names are written.
int32_t CaseInsensitiveHash(const ZString& text) {
  const int length = text.Length();
  const int step = length < 16 ? 1 : 4;
  const int end = length < 16 ? length : std::min(length / 4, 8);
  uint32_t hash = 0;
  for (int i = 0; i < end; i += step) {
    char16_t c = text[i];
    if (c >= u'A' && c <= u'Z') c += 32;
    hash ^= static_cast<uint32_t>(static_cast<int8_t>(c)) << i;
  }
  return static_cast<int32_t>(hash);
}

int ScoreWordMatch(const ZString& a, const ZString& b) {
  return ZNameMatcher(std::span(&b, 1)).Score(a, 0);
}

ZString JoinWithDash(const ZString& a, const ZString& b) {
  if (a.IsEmpty()) return b;
  if (b.IsEmpty()) return a;
  return a + " - " + b;
}
