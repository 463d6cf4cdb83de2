#include "core/threads/lock.h"

#include <system_error>

#include "core/base/exception.h"
#include "core/base/never_destroyed.h"
#include "core/threads/semaphore.h"

uint32_t ZLock::Lock(uint32_t timeout) {
  if (timeout == 0) return mutex.TryLock() ? 0 : 1;
  mutex.Lock();
  return 0;
}

void ZLock::Unlock() {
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
  ZLibraryGuard hold;
  LibraryLock = &lock;
}

ZSynchronizer& GetLibraryLock() {
  return *LibraryLock;
}
