#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <future>

#include "platform/clock.h"
#include "platform/fonts.h"
#include "platform/library.h"
#include "platform/limited_wait.h"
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

TEST(LimitedWait, LeavesAJobThatDoesNotEndAndReleasesItLater) {
  std::promise<void> answer;
  const auto owned = std::make_shared<std::future<void>>(answer.get_future());
  EXPECT_TRUE(RunWithin(20000, [] {}));
  EXPECT_FALSE(RunWithin(5, [owned] { owned->get(); }));
  ReleaseLateJobs();
  EXPECT_EQ(owned.use_count(), 2) << "the job goes on";
  answer.set_value();
  while (owned.use_count() > 1) ReleaseLateJobs();
  // Its thread ends a moment later. Without such threads the call returns at once.
  for (int i = 0; i < 1000; i++) ReleaseLateJobs();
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

namespace {

std::string BigEndian16(std::initializer_list<size_t> numbers) {
  std::string bytes;
  for (const size_t number : numbers) bytes += {static_cast<char>(number >> 8), static_cast<char>(number)};
  return bytes;
}

/// A TrueType file with its name table replaced: the family is "En" in English and "Ja" in Japanese.
std::string WithLocalizedFamily(const std::string& path) {
  constexpr size_t English = 0x409, Japanese = 0x411;
  const std::string table = BigEndian16({0, 2, 30}) +                 // format, records, offset of the texts
                            BigEndian16({3, 1, English, 1, 4, 0}) +   // platform, encoding, language, ID,
                            BigEndian16({3, 1, Japanese, 1, 4, 4}) +  // length and offset of the text
                            BigEndian16({'E', 'n', 'J', 'a'});
  std::ifstream file(path, std::ios::binary);
  std::string font(std::istreambuf_iterator<char>(file), {});
  // The table's entry in the directory: tag, checksum, offset, length.
  font.replace(font.find("name") + 8, 8, BigEndian16({font.size() >> 16, font.size(), 0, table.size()}));
  return font + table;
}

}  // namespace

TEST(FontsDeathTest, HaveEnglishNamesInAnyLocale) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto namesAreEnglish = [] {
    const TemporaryFolder folder;
    for (const auto& entry : std::filesystem::recursive_directory_iterator("/usr/share/fonts"))
      if (entry.path().filename() == "DejaVuSans.ttf") folder.Write("font.ttf", WithLocalizedFamily(entry.path()));
    const ZString rules = folder.Write("fonts.conf", R"(<fontconfig>
        <dir prefix="relative">.</dir><cachedir prefix="xdg">cache</cachedir></fontconfig>)");
    setenv("XDG_CACHE_HOME", folder.GetPath("").ToUTF8().c_str(), 1);
    setenv("FONTCONFIG_FILE", rules.ToUTF8().c_str(), 1);
    setenv("FC_LANG", "ja", 1);
    const auto installed = InstalledFonts();
    const auto matched = MatchFont("sans-serif", false, false);
    return installed.size() == 1 && installed[0].family == "En" && matched && matched->family == "En";
  };
  // Without the check for leaks at the end: Fontconfig keeps some memory that only FcFini frees.
  EXPECT_EXIT(std::_Exit(namesAreEnglish() ? 0 : 1), testing::ExitedWithCode(0), "");
}
