#include "core/lock.h"

#include <gtest/gtest.h>

#include <thread>

#include "core/exception.h"
#include "core/never_destroyed.h"
#include "core/semaphore.h"

namespace {

using namespace std::chrono_literals;

// What `function` answers on a thread of its own.
template <class Function>
auto OnOtherThread(Function function) {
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
  lock.Unlock();
  EXPECT_FALSE(OnOtherThread(tryElsewhere));
  lock.Unlock();
  EXPECT_TRUE(OnOtherThread(tryElsewhere));
}

TEST(LockTest, SemaphoreKeepsItsTimeouts) {
  ZSemaphore semaphore;
  EXPECT_EQ(semaphore.Lock(0), 1u);
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(semaphore.Lock(30), 1u);
  EXPECT_GE(std::chrono::steady_clock::now() - start, 30ms);
  std::thread([&] { semaphore.Unlock(); }).join();
  EXPECT_EQ(semaphore.Lock(30), 0u);
  EXPECT_EQ(semaphore.Lock(0), 1u);
}

TEST(LockTest, GuardsThrowWhenTheyCannotHold) {
  ZSemaphore never;
  EXPECT_THROW(ZSynchronizerGuard(never, 0), ZException);
  ZSynchronizerGuard nothing(nullptr);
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
    first.Unlock();
    std::this_thread::sleep_for(20ms);
    EXPECT_FALSE(entered);
  }
  waiting.join();
  EXPECT_TRUE(entered);
}

}  // namespace
