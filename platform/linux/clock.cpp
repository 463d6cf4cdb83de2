/*
 * Reads the system's clocks and sleeps, without any state of its own.
 */
#include "platform/clock.h"

#include <time.h>

#include <cerrno>

namespace {

// `convert` is gmtime_r or localtime_r. Seconds and milliseconds come from one reading, so they
// belong together.
template <class Convert>
CalendarTime Now(Convert convert) {
  timespec now;
  clock_gettime(CLOCK_REALTIME, &now);
  tm t{};
  convert(&now.tv_sec, &t);
  return {.year = t.tm_year + 1900,
          .month = t.tm_mon + 1,
          .day = t.tm_mday,
          .hour = t.tm_hour,
          .minute = t.tm_min,
          .second = t.tm_sec,
          .millisecond = static_cast<int>(now.tv_nsec / 1000000)};
}

}  // namespace

uint32_t GetMilliseconds() {
  timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  // The cast keeps the low 32 bits: 4294967300 becomes 4. Unsigned differences survive this: 4 -
  // 4294967290 is 10.
  return static_cast<uint32_t>(now.tv_sec * 1000 + now.tv_nsec / 1000000);
}

CalendarTime GetUTCTime() {
  return Now(gmtime_r);
}

CalendarTime GetLocalTime() {
  return Now(localtime_r);
}

void SleepMilliseconds(uint32_t milliseconds) {
  timespec rest{.tv_sec = milliseconds / 1000, .tv_nsec = milliseconds % 1000 * 1000000L};
  // nanosleep stores the remaining time in `rest`, so a signal does not lengthen the sleep.
  while (nanosleep(&rest, &rest) != 0 && errno == EINTR) {
  }
}
