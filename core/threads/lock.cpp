/*
 * Puts the platform's mutex and semaphore behind one locking interface and keeps the one lock that
 * the whole library shares. Lock reports failure by a nonzero result, which the guards turn into
 * an exception. The shared lock is reached through an atomic pointer, so that it can be exchanged
 * while threads wait for it.
 */
#include "core/threads/lock.h"

#include <cstdio>
#include <cstdlib>
#include <system_error>

#include "core/base/exception.h"
#include "core/base/never_destroyed.h"
#include "core/threads/assert_held.h"
#include "core/threads/semaphore.h"

#ifndef NDEBUG
void AssertHeld(const ZLock& lock, std::source_location place) {
  if (lock.IsHeldHere()) return;
  std::fprintf(stderr, "%s:%u: %s needs a lock that its caller doesn't hold\n", place.file_name(),
               static_cast<unsigned>(place.line()), place.function_name());
  std::abort();
}
#endif

uint32_t ZLock::Lock(uint32_t timeout) {
  if (timeout != 0)
    mutex.Lock();
  else if (!mutex.TryLock())
    return 1;
#ifndef NDEBUG
  // Changed only while the mutex is held, so the count needs no atomic. After two Locks and one
  // Unlock it is 1, and the holder stays.
  if (holds++ == 0) holder = std::this_thread::get_id();
#endif
  return 0;
}

void ZLock::Unlock() {
#ifndef NDEBUG
  // Before the mutex is released: afterwards the next owner may already be writing these fields.
  if (--holds == 0) holder = std::thread::id();
#endif
  mutex.Unlock();
}

ZMutex::ZMutex() try {
} catch (const std::system_error&) {
  throw ZException("Could not acquire mutex.");
}

uint32_t ZSemaphore::Lock(uint32_t timeout) {
  return semaphore.Take(timeout) ? 0 : 1;
}

void ZSemaphore::Unlock() {
  semaphore.Add();
}

ZSynchronizerGuard::ZSynchronizerGuard(ZSynchronizer* lock, uint32_t timeout) : lock(lock) {
  // After a throw here the destructor doesn't run, so a lock that wasn't obtained isn't unlocked.
  if (lock && lock->Lock(timeout) != 0) throw ZException("Could not acquire mutex.");
}

ZSynchronizerGuard::~ZSynchronizerGuard() {
  if (lock) lock->Unlock();
}

namespace {

// Usable before any other start-up code has run and after all exit code: its lock is made by the first use.
class DefaultLock final : public ZSynchronizer {
 public:
  uint32_t Lock(uint32_t timeout) override { return Get().Lock(timeout); }
  void Unlock() override { Get().Unlock(); }

 private:
  static ZLock& Get() {
    static NeverDestroyed<ZLock> lock;
    return *lock;
  }
};

constinit DefaultLock DefaultLibraryLock;
constinit std::atomic<ZSynchronizer*> LibraryLock{&DefaultLibraryLock};

}  // namespace

ZLibraryGuard::ZLibraryGuard() {
  for (;;) {
    lock = LibraryLock;
    if (lock->Lock() != 0) throw ZException("Could not acquire mutex.");
    // It may have been replaced while we waited. From now on it can't be: that takes the lock itself.
    if (lock == LibraryLock) return;
    lock->Unlock();
  }
}

void ReplaceLibraryLock(ZSynchronizer& lock) {
  // The guard remembers the old lock and releases that one. Threads that waited for it then find
  // the new pointer and start over.
  ZLibraryGuard hold;
  LibraryLock = &lock;
}

ZSynchronizer& GetLibraryLock() {
  return *LibraryLock;
}
