/*
 * Converts calendar moments to text and back, and to day and second counts. FromText splits at the
 * first blank and gives the halves to DateFromText and TimeFromText, which read with the same
 * patterns that DateToText and TimeToText write. ToSeconds rests on DaysFromDate, whose day 0 is
 * the first of January of year 1.
 */
#include "core/text/date_time.h"

#include <algorithm>

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "core/text/text_scanner.h"
#include "platform/clock.h"

static ZDateTime FromCalendar(const CalendarTime& time) {
  return {time.year, time.month, time.day, time.hour, time.minute, time.second, time.millisecond * 1000};
}

ZDateTime ZDateTime::GetSystemTime() {
  return FromCalendar(GetUTCTime());
}

ZDateTime ZDateTime::GetLocalTime() {
  return FromCalendar(::GetLocalTime());
}

ZString ZDateTime::ToText() const {
  return DateToText() + " " + TimeToText();
}

ZString ZDateTime::DateToText() const {
  return Format("{0:04}-{1:02}-{2:02}", year, month, day);
}

ZString ZDateTime::TimeToText(bool withFraction) const {
  const char* pattern = withFraction ? "{0:02}:{1:02}:{2:02}.{3}" : "{0:02}:{1:02}:{2:02}";
  // Without the fraction the fourth argument has no place in the pattern, and the formatter
  // ignores it.
  return Format(pattern, hour, minute, second, microseconds);
}

ZDateTime ZDateTime::FromText(const ZString& text) {
  ZString trimmed = text;
  // A leading blank would otherwise be taken for the one between date and time.
  trimmed.Trim();
  const int blank = trimmed.FindChar(' ');
  if (blank < 0) throw ZException("Invalid datetime format.");
  ZDateTime result;
  result.DateFromText(trimmed.Mid(0, blank));
  result.TimeFromText(trimmed.Mid(blank + 1));
  return result;
}

void ZDateTime::DateFromText(const ZString& text) {
  // Set first, because the scanner leaves alone what the text lacks: "2011-07" gives the first of
  // July.
  year = 1980, month = 1, day = 1;
  ZTextScanner("{0:04}-{1:02}-{2:02}", text).Read(year).Read(month).Read(day);
}

void ZDateTime::TimeFromText(const ZString& text) {
  hour = minute = second = microseconds = 0;
  ZTextScanner("{0:02}:{1:02}:{2:02}.{3}", text).Read(hour).Read(minute).Read(second).Read(microseconds);
}

int64_t ZDateTime::ToSeconds() const {
  return DaysFromDate(year, month, day) * 86400 + hour * int64_t{3600} + minute * int64_t{60} + second;
}

int64_t DaysFromDate(int year, int month, int day) {
  static constexpr int daysBefore[] = {0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334};
  const bool leap = year > 0 && year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
  // The month indexes the table, so it must be 1 to 12. The day is not limited and runs on into
  // the next month.
  month = std::clamp(month, 1, 12);
  const int64_t before = int64_t{year} - 1;
  // The leap days of the years before are added to 365 a year, and 366 makes the first day 0. For
  // 2000-03-01: 730000 + 499 - 19 + 4 + 59 + 1 + 1 - 366 = 730179.
  return int64_t{year} * 365 + before / 4 - before / 100 + before / 400 + daysBefore[month - 1] +
         (leap && month > 2 ? 1 : 0) + day - 366;
}

ZString TimeSpanToText(int64_t seconds) {
  // Each unit is cut, not rounded: 7500 seconds are 125 minutes or 2 hours, shown as 2 hours and 5
  // min.
  const int64_t minutes = seconds / 60, hours = minutes / 60, days = hours / 24;
  if (days >= 1) return Format(Translate("{0} days, {1} hours"), days, hours % 24);
  if (hours >= 1) return Format(Translate("{0} hours, {1} min"), hours, minutes % 60);
  return Format(Translate("{0} min, {1} sec"), minutes, seconds % 60);
}
