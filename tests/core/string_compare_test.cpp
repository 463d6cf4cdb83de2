/*
 * Pins down the text comparison helpers and the string list built on top of them. Comparison
 * results are checked as exact numbers, so callers may rely on the difference between the first
 * unequal characters and not just on its sign. Word scores come before the matcher that picks the
 * best name by shared words, and the list test works on one list from step to step, so its
 * expectations depend on the order of the calls.
 */
#include "core/base/string_compare.h"

#include <gtest/gtest.h>

#include <climits>

#include "core/base/exception.h"
#include "core/base/list.h"
#include "core/base/name_matcher.h"

TEST(StringCompare, IgnoresCaseAndAccents) {
  const ZString accented = ZString::FromWide(u"\u00C9t\u00E9"), greek = ZString::FromWide(u"\u03B1");
  EXPECT_EQ(CompareNoCase(accented, "ete"), 0);
  EXPECT_NE(CompareBaseLetters(accented, "ete"), 0);
  EXPECT_EQ(CompareBaseLetters(accented, "Ete"), 0);
  EXPECT_NE(CompareNoCase(greek, ZString::FromWide(u"\u0391")), 0);
  // A narrow byte is sign-extended when it becomes a character, so "\xC9" turns into U+FFC9 and
  // differs from the real U+00C9.
  EXPECT_NE(CompareNoCase("\xC9", ZString::FromWide(u"\u00C9")), 0);
  EXPECT_EQ(CompareNoCase("a", "B"), -1);
  // The end of the shorter text counts as 0, so the result is 0 - 'd' = -100.
  EXPECT_EQ(CompareNoCase("abc", "abcd"), -100);
  // Each text has its own start, followed by a common length: "ab" from position 1 meets "ab" from
  // position 0.
  EXPECT_EQ(CompareNoCase("xabc", 1, "abd", 0, 2), 0);
  EXPECT_EQ(CompareNoCase("x", 0, "y", 0, 0), 0);
  EXPECT_EQ(CompareBaseLetters("abcd", "abce", 3), 0);
  EXPECT_EQ(CompareBaseLetters("abcd", "abce", 4), -1);
  // A negative length compares nothing and so reports equality.
  EXPECT_EQ(CompareBaseLetters("a", "b", -1), 0);
}

TEST(StringCompare, BaseLetters) {
  struct {
    char16_t letter, base;
  } cases[] = {{0x00C0, 'A'},    {0x0386, 0x0391}, {0x1E9B, 0x017F}, {0x2260, '='}, {0x30F4, 0x30A6},
               {0xFB4E, 0x05E4}, {0x00D7, 0x00D7}, {0xAC01, 0xAC01}, {'A', 'A'},    {0xFFFF, 0xFFFF}};
  for (auto& c : cases) EXPECT_EQ(GetBaseLetter(c.letter), c.base) << int{c.letter};
}

TEST(StringCompare, Hash) {
  EXPECT_EQ(CaseInsensitiveHash(""), 0);
  // The shift binds tighter than the exclusive or: 97 ^ (98 << 1) = 165.
  EXPECT_EQ(CaseInsensitiveHash("aB"), 'a' ^ 'b' << 1);
  EXPECT_EQ(CaseInsensitiveHash("AbC"), CaseInsensitiveHash("aBc"));
  EXPECT_EQ(CaseInsensitiveHash("abcdefghijklmnopqrstuvwxy"), 'a' ^ 'e' << 4);
}

TEST(StringCompare, WordMatch) {
  EXPECT_EQ(ScoreWordMatch("Low Band Gain", "High Band Gain"), 5);
  EXPECT_EQ(ScoreWordMatch("Band 1 Gain", "Band 1 Q"), 1);
  // INT_MAX stands where the second text has all words of the first, which an empty first text
  // meets trivially.
  EXPECT_EQ(ScoreWordMatch("Gain", "Band 1 Gain"), INT_MAX);
  EXPECT_EQ(ScoreWordMatch("", "Gain"), INT_MAX);

  const ZString names[] = {"High Band Gain", "Low Band Q", "Low Band Gain"};
  const ZNameMatcher matcher(names);
  EXPECT_EQ(matcher.FindMostSimilar("Old low band GAIN"), 2);
  EXPECT_EQ(matcher.FindMostSimilar("Low Band Gain of another"), 2);
  EXPECT_EQ(matcher.FindMostSimilar("Band alone"), 0);  // the first of equals
  EXPECT_EQ(matcher.FindMostSimilar("Nothing"), -1);
  EXPECT_EQ(JoinWithDash("", "B"), "B");
  EXPECT_EQ(JoinWithDash("A", "B"), "A - B");
}

TEST(StringList, SortsAndCleans) {
  ZStringList list;
  for (const char* text : {"b", "A", "a", "C"}) list.Add(text);
  list.Sort();
  EXPECT_EQ(list.Join(","), "A,a,b,C");
  EXPECT_THROW(list[4], ZException);
  EXPECT_THROW(list.RemoveAt(-1), ZException);
  for (const char* text : {"z", "y", "x"}) list.Add(text);
  // Both bounds are inclusive: 4 to 5 turns z,y into y,z and leaves x alone. The reversed range
  // after it changes nothing.
  list.Sort(4, 5);
  list.Sort(6, 3);
  EXPECT_EQ(list.Join(","), "A,a,b,C,y,z,x");
  list.Clear();
  EXPECT_EQ(list.GetFirst(), "");
  for (const char* text : {"Band", "1", "-", "(Gain)"}) list.Add(text);
  // The number joins the word before it, the lone dash disappears and the brackets are stripped.
  list.NormalizeWords();
  EXPECT_EQ(list.Join(","), "Band 1,Gain");
}
