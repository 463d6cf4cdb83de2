#pragma once

#include "core/io/stream.h"

/// Standard input and standard output as a stream. Text is UTF-8.
class ZConsoleStream final : public ZStream {
 public:
  void Write(const void* data, int64_t count) override;
  /// Waits for input.
  int64_t Read(void* data, int64_t count) override;
  void Flush() override {}
};
