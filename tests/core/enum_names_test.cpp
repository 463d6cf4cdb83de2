/*
 * Checks names found by number and back. Case does not matter but the whole name must match;
 * otherwise GetName and the lenient Parse fall back on index 1, Find gives -1 and the strict Parse
 * throws.
 */
#include "core/values/enum_names.h"

#include <gtest/gtest.h>

#include "core/base/exception.h"

TEST(EnumNames, NamesAndBack) {
  static constexpr const char* names[] = {"Up and down", "Full range", "Up only"};
  const ZEnumNames lenient(names, 1), strict(names, 1, "Invalid identifier to parse ({0}).");
  EXPECT_EQ(lenient.GetName(2), "Up only");
  EXPECT_EQ(lenient.GetName(-1), "Full range");
  EXPECT_EQ(lenient.GetName(3), "Full range");
  EXPECT_EQ(lenient.Parse("UP ONLY"), 2);
  EXPECT_EQ(lenient.Parse("Up"), 1);
  EXPECT_EQ(strict.Parse(""), 1);
  EXPECT_EQ(lenient.Find("Up"), -1);
  try {
    strict.Parse("Up");
    ADD_FAILURE();
  } catch (const ZException& e) {
    EXPECT_EQ(e.message, "Invalid identifier to parse (Up).");
  }
}
