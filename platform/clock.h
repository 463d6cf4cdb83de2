#pragma once

#include <cstdint>

// The monotonic clock, the calendar time and sleeping.

/// A monotonic clock in milliseconds. It wraps after 49 days: compare only differences. Any thread, including the audio
/// thread.
uint32_t GetMilliseconds();

/// The Gregorian calendar; months and days count from 1.
struct CalendarTime {
  int year, month, day;
  int hour, minute, second, millisecond;
};

CalendarTime GetUTCTime();
CalendarTime GetLocalTime();

void SleepMilliseconds(uint32_t milliseconds);
