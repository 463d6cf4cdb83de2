/*
 * Puts the locks, the semaphore and their guards to the test from second threads, because a thread
 * that already holds a ZLock or ZERWLock may take it again and so cannot see it as busy. Lock
 * answers 0 once it holds and 1 when the wait ran out, while the guards throw instead. Where the
 * order of threads matters, a test polls until the other thread has reached its step.
 */
#include "core/threads/lock.h"

#include <gtest/gtest.h>

#include <thread>

#include "core/base/exception.h"
#include "core/base/never_destroyed.h"
#include "core/threads/assert_held.h"
#include "core/threads/rw_lock.h"
#include "core/threads/semaphore.h"

namespace {

using namespace std::chrono_literals;
using Mode = ZERWLock::Mode;

// What `function` answers on a thread of its own.
template <class Function>
auto OnOtherThread(Function function) {
  // The join comes before the return, so the thread has finished with both captured references and
  // its write is visible here.
  decltype(function()) result;
  std::thread([&] { result = function(); }).join();
  return result;
}

TEST(LockTest, TriesOnceAndCountsItsHolds) {
  ZLock lock;
  auto tryElsewhere = [&] {
    const bool taken = lock.TryLock();
    if (taken) lock.Unlock();
    return taken;
  };
  EXPECT_EQ(lock.Lock(0), 0u);
  EXPECT_EQ(lock.Lock(), 0u);
  EXPECT_FALSE(OnOtherThread(tryElsewhere));
  // Two holds need two unlocks: after the first one the other thread is still refused.
  lock.Unlock();
  EXPECT_FALSE(OnOtherThread(tryElsewhere));
  lock.Unlock();
  EXPECT_TRUE(OnOtherThread(tryElsewhere));
}

#ifndef NDEBUG
TEST(LockTest, AssertHeldEndsTheProgramWithoutTheLock) {
  ZLock lock;
  {
    const ZSynchronizerGuard hold(lock), again(lock);
    AssertHeld(lock);
    // Holding is a matter of the thread: the main thread has the lock twice, yet the assertion
    // fails on a new one.
    EXPECT_DEATH(std::thread([&] { AssertHeld(lock); }).join(), "lock_test.cpp:.*needs a lock");
  }
  EXPECT_DEATH(AssertHeld(lock), "needs a lock");
}
#endif

TEST(LockTest, SemaphoreKeepsItsTimeouts) {
  ZSemaphore semaphore;
  EXPECT_EQ(semaphore.Lock(0), 1u);
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(semaphore.Lock(30), 1u);
  EXPECT_GE(std::chrono::steady_clock::now() - start, 30ms);
  // The semaphore has no owner, so another thread may unlock it. That one unlock pays for one
  // Lock, and the next attempt times out again.
  std::thread([&] { semaphore.Unlock(); }).join();
  EXPECT_EQ(semaphore.Lock(30), 0u);
  EXPECT_EQ(semaphore.Lock(0), 1u);
}

TEST(LockTest, GuardsThrowWhenTheyCannotHold) {
  ZSemaphore never;
  EXPECT_THROW(ZSynchronizerGuard(never, 0), ZException);
  ZSynchronizerGuard nothing(nullptr);

  ZERWLock lock;
  ZSynchronizationGuard hold(&lock, Mode::Write);
  const bool refused = OnOtherThread([&] {
    try {
      ZSynchronizationGuard other(&lock, Mode::Read, 0);
      return false;
    } catch (const ZException& e) {
      return e.message == "Could not acquire emulated synchronization object.";
    }
  });
  EXPECT_TRUE(refused);
}

TEST(ReaderWriterLockTest, OneThreadMayNestBothModes) {
  ZERWLock lock;
  for (Mode mode : {Mode::Read, Mode::Read, Mode::Write, Mode::Read}) EXPECT_TRUE(lock.Acquire(mode, 0));
  // Release tells whether the last hold has gone. Four were taken, so three releases answer false
  // and the fourth true, without regard to the order of the modes.
  EXPECT_FALSE(lock.Release(Mode::Read));
  EXPECT_FALSE(lock.Release(Mode::Write));
  EXPECT_FALSE(lock.Release(Mode::Read));
  EXPECT_TRUE(lock.Release(Mode::Read));
}

TEST(ReaderWriterLockTest, WritersComeFirst) {
  ZERWLock lock;
  auto tryRead = [&] {
    const bool taken = lock.Acquire(Mode::Read, 0);
    if (taken) lock.Release(Mode::Read);
    return taken;
  };
  ASSERT_TRUE(lock.Acquire(Mode::Read));
  EXPECT_TRUE(OnOtherThread(tryRead));
  // A writer that gives up leaves the readers as they were.
  EXPECT_FALSE(OnOtherThread([&] { return lock.Acquire(Mode::Write, 5); }));
  EXPECT_TRUE(OnOtherThread(tryRead));

  std::atomic<bool> written{false};
  std::thread writer([&] {
    ZSynchronizationGuard hold(&lock, Mode::Write);
    written = true;
  });
  while (OnOtherThread(tryRead)) std::this_thread::sleep_for(1ms);  // until the writer waits
  // If this second read had to queue behind the waiting writer, the writer would wait for this
  // thread and this thread for the writer.
  EXPECT_TRUE(lock.Acquire(Mode::Read, 0));                         // who reads already may read again
  EXPECT_FALSE(written);
  lock.Release(Mode::Read);
  lock.Release(Mode::Read);
  writer.join();
  EXPECT_TRUE(written);
}

TEST(ReaderWriterLockTest, ReadersThatAllWantToWriteTakeTurns) {
  ZERWLock lock;
  std::atomic<int> reading{0};
  int value = 0;
  auto readThenWrite = [&] {
    ZSynchronizationGuard read(&lock, Mode::Read);
    // The count never goes down, so both threads hold the read mode before either asks to write.
    // Each then blocks the other unless the lock lets them write in turn.
    reading++;
    while (reading < 2) std::this_thread::sleep_for(1ms);
    ZSynchronizationGuard write(&lock, Mode::Write);
    value++;
  };
  std::thread a(readThenWrite), b(readThenWrite);
  a.join();
  b.join();
  EXPECT_EQ(value, 2);
}

// Who waited for the old lock goes on to wait for the new one.
TEST(LibraryLock, IsReplacedUnderThoseWhoWait) {
  struct HostLock final : ZSynchronizer {
    uint32_t Lock(uint32_t timeout) override {
      asked++;
      return lock.Lock(timeout);
    }
    void Unlock() override { lock.Unlock(); }
    ZLock lock;
    std::atomic<int> asked{0};
  };
  static NeverDestroyed<HostLock> locks[2];  // events still use the last one at the program's end
  HostLock &first = *locks[0], &second = *locks[1];
  ReplaceLibraryLock(first);
  // This is the first request. The waiting thread makes the second, which is how the loop below
  // knows that it has reached the old lock.
  first.Lock(NoTimeout);
  std::atomic<bool> entered{false};
  std::thread waiting([&] {
    ZLibraryGuard hold;
    entered = true;
  });
  while (first.asked < 2) std::this_thread::sleep_for(1ms);
  {
    ReplaceLibraryLock(second);
    ZLibraryGuard hold;
    // The waiting thread now gets the old lock, but the new one is held here, so it must not enter
    // yet.
    first.Unlock();
    std::this_thread::sleep_for(20ms);
    EXPECT_FALSE(entered);
  }
  waiting.join();
  EXPECT_TRUE(entered);
}

TEST(Mutex, TimesOutAndOutlivesItsOwner) {
  ZMutex mutex;
  ASSERT_EQ(mutex.Lock(), 0u);
  ASSERT_EQ(mutex.Lock(0), 0u);
  mutex.Unlock();
  std::thread([&] { EXPECT_EQ(mutex.Lock(10), 1u); }).join();
  mutex.Unlock();

  std::thread([&] { EXPECT_EQ(mutex.Lock(), 0u); }).join();  // and never unlocks
  // The owner's thread ended without unlocking, and the mutex passes to the next who waits instead
  // of timing out.
  EXPECT_EQ(mutex.Lock(5000), 0u);
  mutex.Unlock();
  // A guard that could not hold would throw, and an exception leaving a thread ends the program.
  // One unlock must therefore have freed the mutex fully.
  std::thread([&] { const ZSynchronizerGuard hold(mutex, 0); }).join();
}

}  // namespace
