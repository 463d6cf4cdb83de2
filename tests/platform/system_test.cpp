#include <gtest/gtest.h>

#include <filesystem>

#include "platform/clock.h"
#include "platform/fonts.h"
#include "platform/library.h"
#include "tests/support/temporary_folder.h"

TEST(Clock, RunsAndKnowsTheDate) {
  const uint32_t start = GetMilliseconds();
  SleepMilliseconds(20);
  EXPECT_GE(GetMilliseconds() - start, 19u);
  const time_t now = time(nullptr);
  const CalendarTime utc = GetUTCTime();
  tm t{.tm_sec = utc.second,
       .tm_min = utc.minute,
       .tm_hour = utc.hour,
       .tm_mday = utc.day,
       .tm_mon = utc.month - 1,
       .tm_year = utc.year - 1900};
  EXPECT_NEAR(static_cast<double>(timegm(&t)), static_cast<double>(now), 1);
}

TEST(Library, LoadsAndFinds) {
  Library library;
  std::string error;
  EXPECT_FALSE(library.Open("/no/such/library.so", &error));
  EXPECT_NE(error.find("/no/such/library.so"), std::string::npos);
  EXPECT_EQ(library.Find("cos"), nullptr);
  ASSERT_TRUE(library.Open("libm.so.6"));
  EXPECT_NE(library.Find("cos"), nullptr);
  EXPECT_EQ(library.Find("no_such_symbol"), nullptr);
  EXPECT_EQ(std::filesystem::path(GetModulePath()).filename(), "platform_tests");
}

// Runs in a process of its own: the font system reads its configuration and the locale once.
TEST(FontsDeathTest, DoNotFollowTheLocale) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto matchesAsInEnglish = [] {
    // As distributions configure it for scripts that the usual faces lack.
    const TemporaryFolder folder;
    const ZString rules = folder.Write("fonts.conf", R"(<fontconfig>
        <match><test name="lang" compare="contains"><string>th</string></test>
          <edit name="family" mode="assign_replace" binding="strong"><string>monospace</string></edit></match>
        <include>/etc/fonts/fonts.conf</include></fontconfig>)");
    setenv("FONTCONFIG_FILE", rules.ToUTF8().c_str(), 1);
    setenv("FC_LANG", "th", 1);
    const auto sans = MatchFont("sans-serif", false, false), mono = MatchFont("monospace", false, false);
    return !sans || sans->path != mono->path;
  };
  EXPECT_EXIT(std::exit(matchesAsInEnglish() ? 0 : 1), testing::ExitedWithCode(0), "");
}
