/*
 * Checks numbers in both directions: doubles and integers to text, and text back to numbers.
 * Doubles are held to what snprintf writes, over chosen limits and many random values, and those
 * with 17 digits must read back exactly. Reading takes the leading number and ignores what
 * follows.
 */
#include "core/text/number_text.h"

#include <gtest/gtest.h>

#include <bit>
#include <cfloat>
#include <random>

#include "core/base/exception.h"

TEST(NumberText, DoublesReadAsPrintfWritesThem) {
  // The fixed seed gives the same values in each run, so a failure can be repeated.
  std::mt19937_64 random(7);
  std::vector<double> values = {0, -0.0, 0.1, 1.0 / 3, 2.5, 0.5, 440, 1234567, 1e15, 1e-5, DBL_MAX, DBL_MIN, -5e-324};
  for (int i = 0; i < 20000; i++) {
    const double value = std::bit_cast<double>(random());
    if (std::isfinite(value)) values.push_back(value);
    // A whole number of up to 53 bits is scaled by a power of two from -70 to -7. This gives
    // everyday magnitudes, which random bit patterns seldom hit.
    values.push_back(std::ldexp(static_cast<double>(random() >> 11), static_cast<int>(random() % 64) - 70));
  }
  for (const double value : values)
    for (const int decimals : {0, 2, 6, 9, 10, 12, 17}) {
      // The longest text is that of -DBL_MAX with 9 decimals: a sign, 309 digits, a point and 9
      // digits, 320 characters.
      char expected[400];
      // From 10 on, `decimals` counts significant digits instead of places behind the point.
      std::snprintf(expected, sizeof expected, decimals < 10 ? "%.*f" : "%.*g", decimals, value);
      ASSERT_EQ(ZString::FromDouble(value, decimals).ToNarrow(), expected);
      if (decimals == 17) {
        ASSERT_EQ(StringToDouble(expected), value) << expected;
      }
    }
}

TEST(NumberText, ReadsTheLeadingNumber) {
  struct {
    const char* text;
    std::optional<double> value;
  } cases[] = {
      {"  2.5e3xyz", 2500},
      {"+3", 3},
      {"-.5", -0.5},
      {"1,5", 1},
      {"5.", 5},
      {"12 kHz", 12},
      {"2e", 2},
      {"0x10", 0},
      {"1e999", DBL_MAX},
      {"-1e999", -DBL_MAX},
      {"1e-999", 0},
      {"", {}},
      {"Gain 5", {}},
      {"nan", {}},
      {"inf", {}},
      {"--5", {}},
      {"+-5", {}},
      {".", {}},
      {"1e99999999999999999999", DBL_MAX},
      {"1e-99999999999999999999", 0},
      {"10e9223372036854775807", DBL_MAX},
  };
  // ReadDouble tells "no number" from 0, while StringToDouble gives 0 for both. Too large a number
  // becomes DBL_MAX with its sign, and too small a one 0.
  for (auto& c : cases) {
    EXPECT_EQ(ReadDouble(c.text), c.value) << c.text;
    EXPECT_EQ(StringToDouble(c.text), c.value.value_or(0)) << c.text;
  }
  EXPECT_EQ(StringToDouble(ZString::FromNarrow(std::string(400, '9'))), DBL_MAX);
  EXPECT_EQ(StringToDouble(ZString::FromNarrow("0." + std::string(400, '0') + "1")), 0);
}

TEST(NumberText, IntegersWithSignOutsideTheWidth) {
  EXPECT_EQ(ZString::FromInteger(0), "0");
  EXPECT_EQ(ZString::FromInteger(-5, 10, 3, '0'), "-005");
  EXPECT_EQ(ZString::FromInteger(1234, 10, 2, '0'), "1234");
  EXPECT_EQ(ZString::FromInteger(255, 16, 4, '0'), "00FF");
  EXPECT_EQ(ZString::FromInteger(7, 10, 80).Length(), 80);
  EXPECT_EQ(ZString::FromInteger(INT64_MIN), "-9223372036854775808");
  EXPECT_EQ(ZString::FromUnsigned(UINT64_MAX, 16), "FFFFFFFFFFFFFFFF");
  EXPECT_EQ(ZString::FromPointer(255), "00000000000000FF");
}

TEST(NumberText, ReadsIntegersOfAnyRadix) {
  struct {
    const char* text;
    int radix;
    int64_t value;
    int consumed;
  } cases[] = {{"12ab", 10, 12, 2}, {"1F", 16, 31, 2}, {"19", 8, 1, 1},  {"-", 10, 0, 1},
               {"-7", 10, -7, 2},   {"+7", 10, 0, 0},  {" 7", 10, 0, 0}, {"-9223372036854775808", 10, INT64_MIN, 20}};
  for (auto& c : cases) {
    // Starting at -1 shows up a call that leaves the count unset, since 0 is a valid answer.
    int consumed = -1;
    EXPECT_EQ(StringToInteger(c.text, c.radix, &consumed), c.value) << c.text;
    EXPECT_EQ(consumed, c.consumed) << c.text;
  }
  EXPECT_EQ(HexDigitValue('f'), 15);
  EXPECT_THROW(HexDigitValue('g'), ZException);
}
