#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <vector>

/// A recursive reader/writer lock.
///
/// A writer may lock again in either mode, and a reader may always read again. Writers have priority: a thread that
/// holds nothing waits while another writes or waits to write. A reader may upgrade to writing, and gets its turn once
/// all other readers are waiting to upgrade too; what it has read may have changed by then.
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
