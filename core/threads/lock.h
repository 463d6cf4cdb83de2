#pragma once

#include <atomic>
#include <cstdint>
#include <thread>

#include "platform/sync.h"

constexpr uint32_t NoTimeout = 0xFFFFFFFF;

/// The interface of all locks.
class ZSynchronizer {
 public:
  /// Milliseconds: 0 tries once, NoTimeout waits without limit. 0 when the lock is now held.
  virtual uint32_t Lock(uint32_t timeout = NoTimeout) = 0;
  virtual void Unlock() = 0;

 protected:
  ~ZSynchronizer() = default;
};

/// The ordinary recursive mutex. A timeout of 0 tries once; any other waits without limit. It has priority inheritance,
/// against priority inversion of the audio thread.
class ZLock final : public ZSynchronizer {
 public:
  uint32_t Lock(uint32_t timeout = NoTimeout) override;
  void Unlock() override;
  /// True when the lock is now held. Never waits.
  bool TryLock() { return Lock(0) == 0; }

#ifndef NDEBUG
  /// For AssertHeld.
  bool IsHeldHere() const {
    return holder == std::this_thread::get_id();
  }
#endif

 private:
  SystemMutex mutex;
#ifndef NDEBUG
  // Here and not in a list of each thread: hosts that load many plug-ins have hardly any thread-local memory left.
  std::atomic<std::thread::id> holder{};
  int holds = 0;  // the holder's alone
#endif
};

/// A robust recursive mutex with timeouts. If its owning thread ends without unlocking, the next thread gets it.
class ZMutex final : public ZSynchronizer {
 public:
  /// Throws "Could not acquire mutex." when the system has none to give.
  ZMutex();
  uint32_t Lock(uint32_t timeout = NoTimeout) override { return mutex.Lock(timeout) ? 0 : 1; }
  void Unlock() override { mutex.Unlock(); }

 private:
  SystemRobustMutex mutex;
};

/// A scoped lock guard. Throws "Could not acquire mutex." when locking fails.
class ZSynchronizerGuard {
 public:
  explicit ZSynchronizerGuard(ZSynchronizer& lock, uint32_t timeout = NoTimeout) : ZSynchronizerGuard(&lock, timeout) {}
  /// Null holds nothing.
  explicit ZSynchronizerGuard(ZSynchronizer* lock, uint32_t timeout = NoTimeout);
  ~ZSynchronizerGuard();
  ZSynchronizerGuard(const ZSynchronizerGuard&) = delete;
  ZSynchronizerGuard& operator=(const ZSynchronizerGuard&) = delete;

 private:
  ZSynchronizer* lock;
};

/// Holds the LibraryLock for a scope: the one lock that guards the handlers and queues of all events. Never held while
/// a handler runs. Throws as ZSynchronizerGuard does.
class ZLibraryGuard {
 public:
  ZLibraryGuard();
  ~ZLibraryGuard() { lock->Unlock(); }
  ZLibraryGuard(const ZLibraryGuard&) = delete;
  ZLibraryGuard& operator=(const ZLibraryGuard&) = delete;

 private:
  ZSynchronizer* lock;
};

/// A host built on the same framework puts its own LibraryLock in the place of ours. It must be re-entrant and outlive
/// this library. Waits until nobody holds the old one; the caller must not hold it.
void ReplaceLibraryLock(ZSynchronizer& lock);
/// For handing it to a library that we load. To hold it, use ZLibraryGuard.
ZSynchronizer& GetLibraryLock();
