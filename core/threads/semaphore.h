#pragma once

#include "core/threads/lock.h"

/// A counter that threads wait for. Starts at 0; Unlock adds one, from any thread.
class ZSemaphore final : public ZSynchronizer {
 public:
  /// Waits for a count and takes it. 0 when it was taken. Time-outs are kept.
  uint32_t Lock(uint32_t timeout = NoTimeout) override;
  /// Never waits: the audio thread may call it.
  void Unlock() override;

 private:
  SystemSemaphore semaphore;
};
