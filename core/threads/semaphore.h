#pragma once

#include "core/threads/lock.h"

/// A counting semaphore. Starts at 0; Unlock adds one, from any thread.
class ZSemaphore final : public ZSynchronizer {
 public:
  /// Waits for a count, at most `timeout` milliseconds, and takes it. Returns 0 on success.
  uint32_t Lock(uint32_t timeout = NoTimeout) override;
  /// Never waits: the audio thread may call it.
  void Unlock() override;

 private:
  SystemSemaphore semaphore;
};
