#pragma once

#include <cstdint>

/// Milliseconds since some moment. Runs steadily, whatever happens to the calendar, and wraps after 49 days:
/// compare differences only. Any thread, the audio thread too.
uint32_t GetMilliseconds();

/// The Gregorian calendar; months and days count from 1.
struct CalendarTime {
  int year, month, day;
  int hour, minute, second, millisecond;
};

CalendarTime GetUTCTime();
CalendarTime GetLocalTime();

void SleepMilliseconds(uint32_t milliseconds);
