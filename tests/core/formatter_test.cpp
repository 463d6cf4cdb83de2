/*
 * Compares formatted text with the expected result: padding, signs, precision, braces and places
 * without a matching argument, and then patterns that stop too early.
 */
#include "core/text/formatter.h"

#include <gtest/gtest.h>

#include "core/base/exception.h"

TEST(Formatter, Places) {
  // In the last case only "{0 99}" has an argument. It is padded to 99 characters, so from index
  // 97 two are left, " 1", and the invalid places have added nothing.
  struct {
    ZString text;
    const char* expected;
  } cases[] = {
      {Format("{0:02}:{1:02}:{2:02}.{3}", 7, 5, 3, 250000), "07:05:03.250000"},
      {Format("{0:04}|{1 4}|{2x}|{3+}|{4+}", -5, 7, 255, 3, 0), "-0005|   7|FF|+3|0"},
      {Format("{0}", 3.14159), "3.1416"},
      {Format("{0;.2} dB", 3.14159), "3.14 dB"},
      {Format("{0.1}%", 12.345), "12.3%"},
      {Format("{+0.2} dB", 1.5), "+1.50 dB"},
      {Format("{+0.2} dB", -1.5), "-1.50 dB"},
      {Format("{+0.2} dB", 0.0), "0.00 dB"},
      {Format("{0.2} dB", -0.001), "0.00 dB"},
      {Format("{0.2}", 5), "5"},
      {Format("{0:03}", 2.0), "2.0000"},
      {Format("{1} and {0}", "a", "b"), "b and a"},
      {Format("{1}{0}{2}", "A", "B", "C"), "BAC"},
      {Format("{0}", "{0}"), "{0}"},
      // braces
      {Format("{{0}}"), "{0}"},
      {Format("50}}%"), "50}%"},
      {Format("a}b}"), "ab"},
      // arguments without a place, places without an argument
      {Format("Sum: {0}"), "Sum: "},
      {Format("{0}-{0}", 1), "-1"},
      {Format("{2}", 1, 2, 3, 4), "3"},
      {Format("{32}{-1}{999}{0 99}", 1).Mid(97), " 1"},
  };
  for (auto& c : cases) EXPECT_EQ(c.text.ToUTF8(), c.expected);
}

TEST(Formatter, PatternThatEndsInsideAPlaceholder) {
  // Cut off after the number, the brace, the width and the point: each must throw instead of
  // reading past the end.
  for (const char* pattern : {"{0", "{", "a{0:02", "{0."}) {
    try {
      Format(pattern, 1);
      ADD_FAILURE() << pattern;
    } catch (const ZException& e) {
      EXPECT_EQ(e.message, "Formatting string ends in an argument specification.");
    }
  }
}
