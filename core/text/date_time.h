#pragma once

#include <cstdint>

#include "core/base/string.h"

/// A moment of the Gregorian calendar, as presets store it and windows show it.
struct ZDateTime {
  int year = 1980, month = 1, day = 1;
  int hour = 0, minute = 0, second = 0;
  int microseconds = 0;

  static ZDateTime GetSystemTime();  // UTC
  static ZDateTime GetLocalTime();

  /// "2011-07-05 09:04:00"
  ZString ToText() const;
  ZString DateToText() const;
  /// With the fraction, "." and the microseconds follow as a plain number.
  ZString TimeToText(bool withFraction = false) const;

  /// Reads what ToText wrote. Takes any numbers; parts that are missing keep their defaults.
  /// Throws "Invalid datetime format." when there is no blank between date and time.
  static ZDateTime FromText(const ZString& text);
  void DateFromText(const ZString& text);
  void TimeFromText(const ZString& text);

  /// Since the beginning of year 1, without the fraction: for sorting and for differences.
  int64_t ToSeconds() const;

  friend bool operator==(const ZDateTime&, const ZDateTime&) = default;
};

/// Days since the first of January of year 1. Months outside the year count as the nearest one.
int64_t DaysFromDate(int year, int month, int day);

/// "2 hours, 5 min": how long something takes.
ZString TimeSpanToText(int64_t seconds);
