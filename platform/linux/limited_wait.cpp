/*
 * Runs a job on its own thread and waits a limited time for it. A job that ends in time is joined
 * at once; a late one goes into a list, with a reference to this module so that its code stays
 * loaded. Later calls of RunWithin and ReleaseLateJobs join those that have ended and take them
 * out.
 */
#include "platform/limited_wait.h"

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>

#include "platform/library.h"
#include "platform/thread.h"

namespace {

// Shared by the thread and the one who waits, since either may be done with it first.
struct Ending {
  std::mutex lock;
  std::condition_variable ended;
  bool hasEnded = false;

  void Report() {
    const std::lock_guard hold(lock);
    hasEnded = true;
    ended.notify_all();
  }
  bool Await(std::chrono::steady_clock::time_point until) {
    std::unique_lock hold(lock);
    // The test comes before the wait, so an earlier Report is not missed, and a time in the past
    // makes this a mere query.
    return ended.wait_until(hold, until, [this] { return hasEnded; });
  }
};

struct LateJob {
  std::thread thread;
  std::shared_ptr<Ending> ending;
  Library code;  // stays loaded for the thread
  LateJob* next;
};

// A plain list: what is left in it when the process ends must not be destroyed, since the threads may still run.
constinit std::mutex lateLock;
constinit LateJob* lateJobs = nullptr;
constinit std::atomic<int> lateJobCount{0};

// `until` is one moment for the whole list: three stuck jobs cost ReleaseLateJobs 20 ms together,
// not 60.
void ReleaseEnded(std::chrono::steady_clock::time_point until) {
  const std::lock_guard hold(lateLock);
  for (LateJob** link = &lateJobs; *link;) {
    LateJob* const job = *link;
    // A late job may itself call RunWithin, and a thread cannot join itself.
    const bool isOwn = job->thread.get_id() == std::this_thread::get_id();
    if (isOwn || !job->ending->Await(until)) {
      link = &job->next;
      continue;
    }
    *link = job->next;
    job->thread.join();
    lateJobCount--;
    delete job;
  }
}

}  // namespace

bool RunWithin(int milliseconds, std::function<void()> job) {
  ReleaseEnded({});
  const auto until = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
  const auto ending = std::make_shared<Ending>();
  std::thread thread = StartThread([ending, job = std::move(job)]() mutable {
    job();
    // What the job has captured is destroyed before the report, so nothing of it is left when
    // RunWithin returns true.
    job = nullptr;
    ending->Report();
  });
  if (ending->Await(until)) {
    thread.join();
    return true;
  }
  const std::lock_guard hold(lateLock);
  lateJobCount++;
  lateJobs = new LateJob{std::move(thread), ending, Library::OpenSelf(), lateJobs};
  return false;
}

void ReleaseLateJobs() {
  ReleaseEnded(std::chrono::steady_clock::now() + std::chrono::milliseconds(20));
}

bool HasLateJobs() {
  return lateJobCount > 0;
}
