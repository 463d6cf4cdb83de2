/*
 * Checks that a format pattern can be used backwards, to get the numbers out of a text. Successive
 * Read calls take placeholders 0, 1, 2 and so on, wherever these stand in the pattern, and text
 * that does not fit leaves later variables untouched. Point and vector parsing is checked for both
 * separators and for missing parts.
 */
#include "core/text/text_scanner.h"

#include <gtest/gtest.h>

#include "core/base/exception.h"

TEST(TextScanner, ReadsWhatAPatternWrote) {
  struct {
    const char* pattern;
    const char* text;
    int values[4];  // -1: left alone
  } cases[] = {
      {"{0:04}-{1:02}-{2:02}", "2011-07-05", {2011, 7, 5, -1}},
      {"{0:02}:{1:02}:{2:02}.{3}", "12:30:45", {12, 30, 45, -1}},
      {"{0:02}:{1:02}:{2:02}.{3}", "12:30:45.250", {12, 30, 45, 250}},
      {"{0:04}-{1:02}-{2:02}", "2011/07/05", {2011, -1, -1, -1}},
      {"{0},{1},{2}", "a,5,6", {0, -1, -1, -1}},
      {"{1} {0}", "1 \t 2", {2, 1, -1, -1}},
      {"{0}  is {1x}", "7 is fF", {7, 255, -1, -1}},
      {"{{{0}}} {1}", "{3} 4", {3, 4, -1, -1}},
      {"{99} {-1} {0} ", "1 2 3 ", {3, 0, -1, -1}},
      {"", "1", {-1, -1, -1, -1}},
  };
  for (auto& c : cases) {
    // The -1 shows whether Read wrote to a variable: "a,5,6" puts 0 in the first and leaves the
    // others.
    int values[4] = {-1, -1, -1, -1};
    ZTextScanner(c.pattern, c.text).Read(values[0]).Read(values[1]).Read(values[2]).Read(values[3]);
    for (int i = 0; i < 4; i++) EXPECT_EQ(values[i], c.values[i]) << c.pattern << " " << c.text << " " << i;
  }
  double a = -1, b = -1, d = -1;
  // Unlike the integer case "a,5,6", the unreadable x gives 0 and the scan still gets to 2.5. The
  // third Read has no placeholder, so d keeps its -1.
  ZTextScanner("{0};{1}", "x;2.5").Read(a).Read(b).Read(d);
  EXPECT_EQ(a, 0);
  EXPECT_EQ(b, 2.5);
  EXPECT_EQ(d, -1);
  float narrow = -1;
  ZTextScanner("{0}", "0.5").Read(narrow);
  EXPECT_EQ(narrow, 0.5f);
  // An unclosed placeholder is an error in the pattern, not in the text, and is thrown by the
  // constructor.
  EXPECT_THROW(ZTextScanner("{0", "5"), ZException);
}

TEST(TextScanner, Pairs) {
  // The extra parentheses keep the macro from splitting its arguments at the comma inside the
  // braces.
  EXPECT_EQ(ParsePointText("640,480"), (ZPoint{640, 480}));
  EXPECT_EQ(ParsePointText("640;480"), (ZPoint{640, 480}));
  EXPECT_EQ(ParsePointText("640"), (ZPoint{640, 0}));
  EXPECT_EQ(ParsePointText(""), (ZPoint{0, 0}));
  EXPECT_EQ(ParseVectorText("0.5;-2"), (ZVector2DT<double>{0.5, -2}));
}
