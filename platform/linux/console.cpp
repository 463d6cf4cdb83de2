/*
 * Passes bytes to standard output and from standard input, repeating calls that a signal
 * interrupted.
 */
#include "platform/console.h"

#include <unistd.h>

#include <cerrno>

#include "platform/error_text.h"

bool WriteConsole(const void* data, int64_t count) {
  for (int64_t done = 0; done < count;) {
    const auto n = write(STDOUT_FILENO, static_cast<const char*>(data) + done, count - done);
    if (n >= 0) {
      // The system may take only a part; the loop goes on behind it.
      done += n;
    } else if (errno != EINTR) {
      KeepLastError();
      return false;
    }
  }
  return true;
}

int64_t ReadConsole(void* data, int64_t count) {
  int64_t n;
  do n = read(STDIN_FILENO, data, count);
  while (n < 0 && errno == EINTR);
  if (n < 0) KeepLastError();
  // May be fewer than `count` before the end, too.
  return n;
}
