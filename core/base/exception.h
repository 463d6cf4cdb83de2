#pragma once

#include "core/base/string.h"

/// What kind of failure an exception reports.
enum class ZErrorCode : uint32_t {
  General = 0,
  NotImplemented = 1,  // a service that the object does not offer
  InvalidArgument = 2,
  StreamData = 0x100,  // damaged data, input and output errors
  CannotOpen = 0x101,  // a file or a compressor could not be opened or set up
  NotOpen = 0x102,     // a stream used before it was set up
  Network = 0x200,
  HTTP = 0x201,
  Graphics = 0x300,
};

/// The system's one exception: thrown by value, caught by reference. Handlers show its message.
class ZException {
 public:
  explicit ZException(ZString message, ZErrorCode code = ZErrorCode::General)
      : message(std::move(message)), code(code) {}

  ZString message;
  ZErrorCode code;
};

/// The text of the calling thread's last system error, "No error description available." when there is none.
ZString GetLastErrorText();

/// The translation of a user-visible text. No translations are installed, so this returns the text unchanged.
inline ZString Translate(ZString text) {
  return text;
}
