/*
 * Exercises the string class: shared buffers that split on writing, positions outside the text,
 * conversions between narrow, UTF-8 and wide text, and editing in place. Conversions are checked
 * in both directions where they can be undone, and against a separate expectation where they lose
 * something. Editing tests reuse one string, so a later expectation builds on the edits before it.
 */
#include "core/base/string.h"

#include <gtest/gtest.h>

#include "core/base/list.h"

TEST(String, CopyOnWriteIsolatesCopies) {
  ZString a = "Gain";
  ZString b = a;
  b += " 1";
  ZString c = b;
  c.SetAt(0, u'P');
  // At this point c is "Pain 1" and b still "Gain 1", so inserting at 4 gives "Pain" + "Gain 1" +
  // " 1". Shortening b afterwards must not reach into c.
  c.Insert(4, b);
  b.Delete(0, 5);
  EXPECT_EQ(a, "Gain");
  EXPECT_EQ(b, "1");
  EXPECT_EQ(c, "PainGain 1 1");
  // Source and destination are the same text here, so growing the buffer must not lose the
  // characters still to be copied.
  c.Append(c);
  EXPECT_EQ(c, "PainGain 1 1PainGain 1 1");
  c.Clear();
  EXPECT_TRUE(c.IsEmpty());
}

TEST(String, PositionsOutsideTheTextAreHarmless) {
  const ZString text = "abcd";
  EXPECT_EQ(text[-1], 0);
  EXPECT_EQ(text[4], 0);
  // A start before the text gives an empty result instead of being moved to 0, whereas a length
  // that is too long is cut to what is there.
  EXPECT_EQ(text.Mid(-1, 2), "");
  EXPECT_EQ(text.Mid(4), "");
  EXPECT_EQ(text.Mid(2, 100), "cd");
  EXPECT_EQ(text.FindLastChar('a', 100), 0);
  EXPECT_EQ(text.FindLastChar('a', -1), -1);
  EXPECT_EQ(ZString().FindLastChar('a'), -1);
  // Searching forward is more lenient than Mid: a negative start means the beginning.
  EXPECT_EQ(text.FindNoCase("BC", -5), 1);
  EXPECT_EQ(text.FindNoCase("BC", 2), -1);
  EXPECT_EQ(text.FindNoCase("BC", 5), -1);
  ZString changed = text;
  changed.Delete(-1, 2);
  changed.Delete(4, 2);
  changed.SetAt(4, u'x');
  EXPECT_EQ(changed, text);
  // Deletion is cut at the end, leaving "ab", and an insertion beyond the end appends.
  changed.Delete(2, 100);
  changed.Insert(100, "e");
  EXPECT_EQ(changed, "abe");
}

TEST(String, NarrowBytesRoundTrip) {
  std::string bytes;
  // Starts at 1 because a zero byte would end a C string.
  for (int i = 1; i < 256; i++) bytes += static_cast<char>(i);
  EXPECT_EQ(ZString::FromNarrow(bytes).ToNarrow(), bytes);
  // As a signed char 0xE9 is -23, which is 0xFFE9 in 16 bits. The round trip above relies on this
  // mapping being reversible.
  EXPECT_EQ(ZString("\xE9")[0], 0xFFE9);
  EXPECT_EQ(ZString::FromNarrow("\xE9"), ZString("\xE9"));
  EXPECT_EQ(ZString::FromWide(u"\u00C0\u00E7\u00FF\u00A9").ToASCII(), "Acy\xA9");
}

TEST(String, UTF8BothWays) {
  struct {
    const char* bytes;
    const char16_t* text;
    // Kept apart from bytes because decoding drops a byte order mark, stray continuation bytes and
    // a sequence cut off at the end, and these cannot come back.
    const char* again;
  } cases[] = {
      {"plain", u"plain", "plain"},
      {"\xC4\x8D \xE2\x82\xAC \xF0\x9F\x98\x80", u"\u010D \u20AC \U0001F600", "\xC4\x8D \xE2\x82\xAC \xF0\x9F\x98\x80"},
      {"\xEF\xBB\xBF"
       "A",
       u"A", "A"},  // the mark is no character
      {"\xC3\x28"
       "a",
       u"\u0001a",
       "\x01"
       "a"},
      {"\x80\xFF"
       "A",
       u"A", "A"},
      {"A\xE2\x82", u"A", "A"},
  };
  for (auto& c : cases) {
    EXPECT_EQ(ZString::FromUTF8(c.bytes).ToWide(), c.text) << c.bytes;
    EXPECT_EQ(ZString::FromWide(c.text).ToUTF8(), c.again) << c.bytes;
  }
  EXPECT_EQ(ZString::FromWide(u"\xDC00"
                              u"a")
                .ToUTF8(),
            "a");
  // An unpaired high surrogate takes the next character with it, while the unpaired low one above
  // disappears alone.
  EXPECT_EQ(ZString::FromWide(u"\xD800"
                              u"a")
                .ToUTF8(),
            "");
  // The expected letter is 0x41, the lowest byte of the code point.
  EXPECT_EQ(ZString::FromWide(u"\U0010FE41").ToUTF8(), "A");
}

TEST(String, ReplacesWithoutSearchingWhatItInserted) {
  ZString text = "aXa";
  EXPECT_EQ(text.ReplaceNoCase("A", "aa"), 2);
  EXPECT_EQ(text, "aaXaa");
  EXPECT_EQ(text.ReplaceChar('a', ""), 4);
  EXPECT_EQ(text, "X");
  EXPECT_EQ(text.ReplaceNoCase("", "y"), 0);
}

TEST(String, Splits) {
  const auto pieces = [](const ZString& text) {
    // The count is appended because joining alone cannot tell an empty list from a list with one
    // empty piece.
    ZStringList list;
    text.Split(',', list);
    return list.Join("|") + "#" + ZString::FromInteger(list.Count());
  };
  EXPECT_EQ(pieces("a,b"), "a|b#2");
  EXPECT_EQ(pieces("a,"), "a#1");
  EXPECT_EQ(pieces(",,,"), "#0");
  // Empty pieces at the start and in the middle count. Those at the end are dropped, which is why
  // ",,," gives none at all.
  EXPECT_EQ(pieces(",a,,b"), "a||b#3");
  ZStringList list;
  ZString("--a--b--").SplitByText("--", list);
  EXPECT_EQ(list.Join("|"), "|a|b");
  EXPECT_EQ(list.Count(), 3);
}

TEST(String, TrimsControlCharactersToo) {
  ZString text = "\t x y\r\n";
  text.Trim();
  EXPECT_EQ(text, "x y");
  text = " \n ";
  text.Trim();
  EXPECT_TRUE(text.IsEmpty());
}

TEST(String, CaseOfPlainLettersOnly) {
  const ZString text = ZString::FromWide(u"\u00C4bZ\u00E4");
  EXPECT_EQ(text.ToUpper(), ZString::FromWide(u"\u00C4BZ\u00E4"));
  EXPECT_EQ(text.ToLower(), ZString::FromWide(u"\u00C4bz\u00E4"));
}

TEST(String, ToNarrowFoldsAccents) {
  EXPECT_EQ(ZString::FromWide(u"\u010D\u0100x").ToNarrow(), "cAx");
}

TEST(String, FormatPrintfCutsLongOutput) {
  EXPECT_EQ(ZString::FormatPrintf("%s %03d", "band", 7), "band 007");
  // Output is cut at 8191 characters although the format asks for 10000.
  EXPECT_EQ(ZString::FormatPrintf("%10000d", 1).Length(), 8191);
}
