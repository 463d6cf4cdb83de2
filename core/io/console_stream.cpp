#include "core/io/console_stream.h"

#include "core/base/exception.h"
#include "platform/console.h"

void ZConsoleStream::Write(const void* data, int64_t count) {
  if (count > 0 && !WriteConsole(data, count)) throw ZException(GetLastErrorText(), ZErrorCode::StreamData);
}

int64_t ZConsoleStream::Read(void* data, int64_t count) {
  int64_t done = 0;
  while (done < count) {
    const int64_t received = ReadConsole(static_cast<char*>(data) + done, count - done);
    if (received < 0) throw ZException(GetLastErrorText(), ZErrorCode::StreamData);
    if (received == 0) break;
    done += received;
  }
  return done;
}
