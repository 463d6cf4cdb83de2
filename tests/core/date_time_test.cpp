/*
 * Checks dates as text, as counts of days and seconds, and as spans. Day counts start from the
 * first day of year 1 and are compared with the system's own calendar.
 */
#include "core/text/date_time.h"

#include <gtest/gtest.h>

#include <ctime>

#include "core/base/exception.h"

TEST(DateTime, TextsBothWays) {
  const ZDateTime time{2011, 7, 5, 9, 4, 0, 250000};
  EXPECT_EQ(time.ToText(), "2011-07-05 09:04:00");
  EXPECT_EQ(time.TimeToText(true), "09:04:00.250000");
  EXPECT_EQ(ZDateTime{}.TimeToText(true), "00:00:00.0");
  // Parts that are absent get their lowest value. The digits after the point are taken as a count
  // of microseconds, so .5000 is 5000 and not half a second.
  struct {
    const char* text;
    ZDateTime time;
  } cases[] = {{"  2011-07-05 09:04:00\n", {2011, 7, 5, 9, 4}},
               {"2011-07-05 9:4", {2011, 7, 5, 9, 4}},
               {"2011-07-05 09:04:00.5000", {2011, 7, 5, 9, 4, 0, 5000}},
               {"2011 x", {2011, 1, 1}}};
  for (auto& c : cases) EXPECT_EQ(ZDateTime::FromText(c.text), c.time) << c.text;
  for (const char* text : {"", "  ", "2011-07-05"}) EXPECT_THROW(ZDateTime::FromText(text), ZException) << text;
}

TEST(DateTime, CountsDaysAsTheSystemDoes) {
  EXPECT_EQ(DaysFromDate(1, 1, 1), 0);
  EXPECT_EQ(DaysFromDate(5, 1, 1), 4 * 365 + 1);
  EXPECT_EQ(DaysFromDate(2000, 3, 1) - DaysFromDate(2000, 2, 29), 1);
  EXPECT_EQ(DaysFromDate(1900, 3, 1) - DaysFromDate(1900, 2, 28), 1);
  // A month out of range is moved to the nearest valid one.
  EXPECT_EQ(DaysFromDate(2000, 0, 1), DaysFromDate(2000, 1, 1));
  EXPECT_EQ(DaysFromDate(2000, 13, 1), DaysFromDate(2000, 12, 1));
  const int64_t epoch = DaysFromDate(1970, 1, 1);
  // Covers about 547 years on either side of 1970. Steps of 37 days land on changing days of the
  // month.
  for (time_t day = -200000; day < 200000; day += 37) {
    const time_t seconds = day * 86400;
    tm t;
    gmtime_r(&seconds, &t);
    ASSERT_EQ(DaysFromDate(t.tm_year + 1900, t.tm_mon + 1, t.tm_mday) - epoch, day);
  }
  EXPECT_EQ((ZDateTime{1, 1, 2, 1, 1, 1}.ToSeconds()), 86400 + 3661);
}

TEST(DateTime, Spans) {
  EXPECT_EQ(TimeSpanToText(59), "0 min, 59 sec");
  EXPECT_EQ(TimeSpanToText(3600), "1 hours, 0 min");
  // 90061 seconds are a day, an hour, a minute and a second; only the two largest units are shown.
  EXPECT_EQ(TimeSpanToText(90061), "1 days, 1 hours");
}
