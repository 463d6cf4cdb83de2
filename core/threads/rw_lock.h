#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <vector>

/// A re-entrant lock for many readers or one writer; every window has one.
///
/// A writer may read and write again, a reader may read again at any time. Writers come first: a thread that holds
/// nothing waits while another writes or waits to write. A reader may ask to write; it gets its turn when all other
/// readers wait to write, too. These have read by then, so what they read may have changed when they hold the lock.
class ZERWLock {
 public:
  enum class Mode { Read, Write };

  ZERWLock();
  ZERWLock(const ZERWLock&) = delete;
  ZERWLock& operator=(const ZERWLock&) = delete;

  /// Milliseconds; -1 waits without limit, 0 tries once. False when the time ran out.
  [[nodiscard]] bool Acquire(Mode mode, int timeout = -1);
  /// Drops one hold of the calling thread. True when nobody holds the lock any more.
  bool Release(Mode mode);

 private:
  struct Thread {
    uint32_t id;
    int reads;
    int writes;
    int waitingWrites;
  };

  Thread& OwnEntry();
  bool CanAcquire(Mode mode, const Thread& own) const;
  void DropIfUnused(uint32_t id);

  std::mutex inner;
  std::condition_variable changed;
  std::vector<Thread> threads;  // those that hold the lock or wait to write; under inner
};

/// Holds a reader/writer lock for a scope. Throws "Could not acquire emulated synchronization object.".
class ZSynchronizationGuard {
 public:
  /// Null holds nothing.
  ZSynchronizationGuard(ZERWLock* lock, ZERWLock::Mode mode, int timeout = -1);
  ~ZSynchronizationGuard();
  ZSynchronizationGuard(const ZSynchronizationGuard&) = delete;
  ZSynchronizationGuard& operator=(const ZSynchronizationGuard&) = delete;

 private:
  ZERWLock* lock;
  ZERWLock::Mode mode;
};
