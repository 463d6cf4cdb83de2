/*
 * Keeps one error number per thread. Success does not clear it, so ask only after a failure.
 */
#include "platform/error_text.h"

#include <cerrno>
#include <cstring>

static thread_local int lastError = 0;

std::string LastErrorText() {
  const char* text = lastError ? strerrordesc_np(lastError) : nullptr;
  return text ? text : "";
}

void KeepLastError() {
  lastError = errno;
}

void KeepLastError(int error) {
  lastError = error;
}
