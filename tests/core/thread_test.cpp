/*
 * Checks the life of threads, the shared event thread and job workers, along with the random
 * number formula. Semaphores bring the threads to known points, so most expectations do not depend
 * on timing, and waits with a limit of 10000 ms make a fault fail the test instead of hanging it.
 * Plain strings and flags are shared without locks where one thread writes them and the other
 * reads after a semaphore or the end of that thread. Locals used by a thread are declared before
 * it, so they are destroyed after it has ended.
 */
#include "core/threads/thread.h"

#include <gtest/gtest.h>

#include "core/base/exception.h"
#include "core/base/random.h"
#include "core/module/module.h"
#include "core/threads/event_thread.h"
#include "core/threads/worker.h"

namespace {

struct TestThread : ZThread {
  explicit TestThread(std::function<int(TestThread&)> work = {}) : work(std::move(work)) {}
  // Has to join here, not in the base class: by then work and started would be destroyed while Run
  // might still use them.
  ~TestThread() override { Join(); }

  int Run() override {
    runs++;
    // Unlocked after the counter has gone up, so whoever gets past started.Lock() sees the new
    // count.
    started.Unlock();
    return work ? work(*this) : 0;
  }
  void OnRunFinished() override { finished++; }
  using ZThread::IsStopRequested;
  using ZThread::Wait;

  std::function<int(TestThread&)> work;
  std::atomic<int> runs{0}, finished{0};
  ZSemaphore started;
};

int UntilStopped(TestThread& thread) {
  while (!thread.IsStopRequested()) thread.Wait(NoTimeout);
  return 7;
}

TEST(ThreadTest, RunsFromResumeToStopAndAgain) {
  TestThread thread(UntilStopped);
  EXPECT_TRUE(thread.Stop(0));  // there is none
  // The second round shows that the same object can be started again after Join.
  for (int run = 1; run <= 2; run++) {
    thread.SetPriority(ZThread::Priority::Idle);
    thread.Start();
    EXPECT_FALSE(thread.IsRunning());
    // Start leaves the thread suspended. Run begins with Resume.
    EXPECT_EQ(thread.runs, run - 1);
    thread.Resume();
    thread.started.Lock();
    EXPECT_TRUE(thread.IsRunning());
    EXPECT_FALSE(thread.Stop(5));
    EXPECT_TRUE(thread.IsRunning());  // too early: it is still ours
    thread.Join();
    EXPECT_FALSE(thread.IsRunning());
    EXPECT_EQ(thread.runs, run);
    // A stopped run reports -2, not the 7 that its work returned.
    EXPECT_EQ(thread.GetExitCode(), -2);
  }
}

TEST(ThreadTest, EndsWithoutRunWhenItWasNeverResumed) {
  TestThread thread;
  thread.Start();
  // The thread must be able to end from its suspended state, without entering Run.
  EXPECT_TRUE(thread.Stop(NoTimeout));
  EXPECT_EQ(thread.runs, 0);
  thread.Start();  // and once more through the destructor
}

TEST(ThreadTest, PostsANotificationWhenItEnds) {
  struct {
    std::function<int(TestThread&)> work;
    // A ZException counts as a regular end with code -1, so the hook and the notification still
    // follow. Another exception also gives -1 but skips both.
    int exitCode, finished, notified;
  } cases[] = {
      {[](TestThread&) { return 5; }, 5, 1, 1},
      {[](TestThread&) -> int { throw ZException("lost"); }, -1, 1, 1},
      {[](TestThread&) -> int { throw 1; }, -1, 0, 0},
  };
  for (auto& c : cases) {
    // Processor and target come before the thread, so they outlive it on leaving the scope.
    ZEventProcessor processor;
    ZEventTarget target;
    int notified = 0;
    TestThread thread(c.work);
    thread.notifyProcessor = &processor;
    thread.onThreadNotify.AddHandler(&target,
                                     [&](ZOnThreadNotifyParams& params) { notified += params.sender == &thread; });
    // Resume without Start is enough: it creates the thread when there is none.
    thread.Resume();
    while (thread.IsRunning()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_EQ(thread.GetExitCode(), c.exitCode);
    EXPECT_EQ(thread.finished, c.finished);
    // The notification waits in the processor until this call, so the handler runs on the test's
    // own thread and the plain counter needs no lock.
    processor.ProcessEvents();
    EXPECT_EQ(notified, c.notified);
  }
}

TEST(EventThreadTest, RunsWhileSomeoneUsesIt) {
  std::string order;  // written by the event thread alone, read after it has ended
  ZSemaphore done;
  auto first = std::make_unique<ZEventThreadUser>();
  {
    ZEventThreadUser second;
    // The second user already exists, so the number of users does not fall to zero and the thread
    // keeps running.
    first.reset();
    GlobalEventProcessor.Post([&] {
      order += IsEventThread() ? "event thread, " : "elsewhere, ";
      throw ZException("spoils nothing");
    });
    GlobalEventProcessor.Post([&] { done.Unlock(); });
    EXPECT_EQ(done.Lock(10000), 0u);
    // Nobody waits for this one. The last user's destructor must let the queue run empty before it
    // returns.
    GlobalEventProcessor.Post([&] { order += "last"; });
  }
  EXPECT_EQ(order, "event thread, last");
  EXPECT_FALSE(IsEventThread());

  bool late = false;  // waits for the next thread
  // With no event thread running, the event stays in the queue instead of being run here or lost.
  GlobalEventProcessor.Post([&] { late = true; });
  EXPECT_FALSE(late);
  { ZEventThreadUser next; }
  EXPECT_TRUE(late);
}

TEST(EventThreadTest, HandlersUseItWhileTheLastUserWaitsForItsEnd) {
  ZSemaphore entered, done;
  std::unique_ptr<ZEventThreadUser> kept;
  auto last = std::make_unique<ZEventThreadUser>();
  GlobalEventProcessor.Post([&] {
    entered.Unlock();
    while (!IsEventThreadStopping()) std::this_thread::yield();
    { ZEventThreadUser brief; }
    // Made on the event thread while last.reset() waits for that thread. The reset must return all
    // the same, and the new user must keep events running, which the next post proves.
    kept = std::make_unique<ZEventThreadUser>();
  });
  EXPECT_EQ(entered.Lock(10000), 0u);
  last.reset();
  GlobalEventProcessor.Post([&] { done.Unlock(); });
  EXPECT_EQ(done.Lock(10000), 0u);
  kept.reset();
  EXPECT_FALSE(IsEventThread());
}

TEST(WorkerTest, RunsJobsInOrderAndTheNewestOfAKind) {
  std::string order;
  ZSemaphore entered, go, done;
  ZWorker worker;
  const int request = worker.AddRequest([&] { order += "request "; });
  // Holds the worker at go, so everything added below is waiting at the same time and the order is
  // decided by the worker, not by timing.
  worker.Post([&] {
    entered.Unlock();
    go.Lock();
    throw ZException("spoils nothing");
  });
  entered.Lock();
  worker.Post([&] { order += "old "; }, "preset");
  worker.Post([&] { order += "plain "; });
  // Replaces the waiting job of the same kind and takes a place at the end, hence "plain new" and
  // no "old".
  worker.Post([&] { order += "new "; }, "preset");
  worker.Request(request);
  // Requesting twice before it has run gives one run, and requests go ahead of posted jobs.
  worker.Request(request);
  worker.Post([&] { done.Unlock(); });
  go.Unlock();
  EXPECT_EQ(done.Lock(10000), 0u);
  worker.Finish();
  EXPECT_EQ(order, "request plain new ");
  EXPECT_FALSE(worker.Post([] {}));
}

TEST(WorkerTest, CompletesRequestsForThoseWhoWait) {
  ZSemaphore entered, go;
  ZWorker worker;
  std::atomic<int> ownRuns{0}, otherRuns{0};
  const int own = worker.AddRequest([&] { ownRuns++; });
  const int slow = worker.AddRequest([&] {
    entered.Unlock();
    go.Lock();
    otherRuns++;
  });
  worker.Complete(own);
  EXPECT_EQ(ownRuns, 0) << "nobody asked for it";
  worker.Request(slow);
  entered.Lock();
  worker.Request(own);
  // The worker is still stuck in the slow request, so this can return only if the job runs on the
  // calling thread.
  worker.Complete(own);
  EXPECT_EQ(ownRuns, 1) << "it did not wait for the worker";
  // This job is already running, so here Complete has to wait for the worker instead of running it
  // a second time.
  std::thread waiting([&] {
    worker.Complete(slow);
    EXPECT_EQ(otherRuns, 1) << "it did not wait for the job";
  });
  // Gives the other thread time to get into Complete before the job may end.
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  go.Unlock();
  waiting.join();
  worker.Finish();
  // Shows that the worker did not repeat the request that Complete had already run.
  EXPECT_EQ(ownRuns + otherRuns, 2);
}

TEST(WorkerTest, RunsEachRequestWhetherItSleepsOrStillLooksForMore) {
  ZSemaphore done;
  ZWorker worker;
  const int request = worker.AddRequest([&] { done.Unlock(); });
  for (const int pause : {0, 1, 700, 0}) {  // ms; it falls asleep after half a second
    std::this_thread::sleep_for(std::chrono::milliseconds(pause));
    worker.Request(request);
    ASSERT_EQ(done.Lock(10000), 0u) << pause;
  }
}

TEST(WorkerTest, EndsWithItsOwnerAndDropsWhatWaits) {
  bool dropped = true, ended = false;
  ZSemaphore entered;
  {
    ZWorker worker;
    worker.Post([&] {
      // Unlocking first makes sure that the owner leaves the scope while this job runs and the
      // next one is still queued.
      entered.Unlock();
      while (!worker.IsFinishing()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
      ended = true;
    });
    worker.Post([&] { dropped = false; });
    entered.Lock();
  }
  EXPECT_TRUE(ended);
  EXPECT_TRUE(dropped);
}

TEST(RandomTest, FollowsItsFormula) {
  SetRandomState(0);
  // From state 0 the new state is 2531011, and its upper part is 2531011 >> 16 = 38.
  EXPECT_EQ(NextRandom(), 38);
  SetRandomState(0);
  EXPECT_EQ(NextRandomWord(), 38u);
  EXPECT_EQ(NextRandomWord(), (2531011u * 214013u + 2531011u) >> 16);
  // A seed is the whole 64-bit state without the shift, so the next one follows from it directly.
  const uint64_t seed = NextSeed();
  EXPECT_EQ(NextSeed(), seed * 214013 + 2531011);
}

TEST(Thread, AKeptWakeUpEndsEveryLaterWait) {
  TestThread thread([](TestThread& self) {
    // One wake-up, given before the thread even runs, has to end all three waits, so a wait must
    // not use it up.
    for (int i = 0; i < 3; i++) self.Wait(NoTimeout);
    return 0;
  });
  thread.keepsWakeUp = true;
  thread.WakeUp();
  thread.Resume();
  EXPECT_TRUE(thread.Stop(60'000));
}

TEST(Thread, DeletesItselfAfterItsNotification) {
  ZSemaphore ended, deleted;
  struct SelfDeleting final : ZThread {
    SelfDeleting(ZSemaphore& ended, ZSemaphore& deleted) : ended(ended), deleted(deleted) { autoDelete = true; }
    ~SelfDeleting() override { deleted.Unlock(); }
    int Run() override {
      while (!notifyProcessor && !IsStopRequested()) Wait(NoTimeout);
      return 0;
    }
    void OnRunFinished() override { ended.Unlock(); }
    // References, because the semaphores are still needed when the object has deleted itself.
    ZSemaphore &ended, &deleted;
  };
  ZEventProcessor processor;
  ZEventTarget listener;
  int notifications = 0;
  auto* notifying = new SelfDeleting(ended, deleted);
  notifying->notifyProcessor = &processor;
  notifying->onThreadNotify.AddHandler(&listener, [&](ZOnThreadNotifyParams&) { notifications++; });
  notifying->Resume();
  // From Resume on, the object may vanish at any time, so the test goes by the semaphores and no
  // longer touches the pointer.
  ended.Lock();
  while (deleted.Lock(1) != 0) processor.ProcessEvents();
  EXPECT_EQ(notifications, 1);

  // One that would run for ever ends with the last instance.
  {
    const ZModuleUser instance;
    (new SelfDeleting(ended, deleted))->Resume();
  }
  // The loop above used up the first object's signal, so this one comes from the second. A limit
  // of 0 means that it was deleted before the scope was left.
  EXPECT_EQ(deleted.Lock(0), 0u);
}

}  // namespace
