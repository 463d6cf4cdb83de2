#include "core/threads/worker.h"

#include <bit>

#include "core/base/exception.h"

int ZWorker::AddRequest(std::function<void()> job) {
  std::lock_guard hold(lock);
  if (requestCount == MaximumRequests) throw ZException("Too many requests.", ZErrorCode::InvalidArgument);
  requests[requestCount].run = std::move(job);
  if (!finishing) Resume();
  return requestCount++;
}

void ZWorker::Request(int number) {
  requested |= 1u << number;
  if (isAsleep.exchange(false)) WakeUp();
}

void ZWorker::Complete(int number) {
  RequestedJob& job = requests[number];
  std::lock_guard hold(job.running);
  // Cleared before the job begins: who asks from now on gets another run.
  const uint32_t bit = 1u << number;
  if (requested.fetch_and(~bit, std::memory_order_acquire) & bit) RunJob(job.run);
}

bool ZWorker::Post(std::function<void()> job, const char* kind) {
  std::function<void()> replaced;  // destroyed after the lock
  {
    std::lock_guard hold(lock);
    if (finishing) return false;
    Resume();
    auto old =
        !kind ? jobs.end()
              : std::find_if(jobs.begin(), jobs.end(), [kind](const Job& waiting) { return waiting.kind == kind; });
    if (old != jobs.end()) {
      replaced = std::move(old->run);
      jobs.erase(old);
    }
    jobs.push_back({std::move(job), kind ? kind : ""});
  }
  WakeUp();
  return true;
}

void ZWorker::Finish() {
  std::deque<Job> dropped;  // destroyed after the lock
  {
    std::lock_guard hold(lock);
    finishing = true;
    dropped.swap(jobs);
  }
  Join();
}

int ZWorker::Run() {
  int looksLeft = 0;
  while (!IsStopRequested()) {
    uint32_t waiting;
    std::function<void()> job;
    {
      std::lock_guard hold(lock);  // a request that was made before a job was posted is seen with it, and goes first
      waiting = finishing ? 0 : requested.load();
      if (!finishing && !waiting && !jobs.empty()) {
        job = std::move(jobs.front().run);
        jobs.pop_front();
      }
    }
    if (waiting) {
      Complete(std::countr_zero(waiting));
      looksLeft = LooksAfterRequest;
    } else if (job) {
      RunJob(job);
    } else if (looksLeft > 0) {
      looksLeft--;
      Wait(LookInterval);
    } else {
      isAsleep = true;
      if (requested == 0) Wait(NoTimeout);  // who requested before that line has woken nobody
      isAsleep = false;
    }
  }
  return 0;
}

void ZWorker::RunJob(const std::function<void()>& job) {
  try {
    job();
  } catch (...) {
  }
}
