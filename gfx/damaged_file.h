#pragma once

#include "core/base/exception.h"

/// The largest picture that is read from a file, tested before there is memory for it.
constexpr int64_t MaxImagePixels = 16'000'000;

/// What readers of pictures and fonts throw for damaged files.
[[noreturn]] inline void ThrowInvalidFile(const char* reason) {
  throw ZException(Translate("Invalid file contents. ") + Translate(reason), ZErrorCode::StreamData);
}
