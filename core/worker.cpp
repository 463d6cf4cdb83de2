/*
 * Runs jobs one after another on the worker's thread. Repeatable jobs are registered with
 * AddRequest and triggered by a bit in `requested`; single jobs wait in the queue that Post fills.
 * Run fetches both through TakeNext and waits when there is nothing to do.
 */
#include "core/worker.h"

#include <bit>

#include "core/exception.h"

int ZWorker::AddRequest(std::function<void()> job) {
  std::lock_guard hold(lock);
  // The number returned is also the job's bit in `requested`, so the count must stay limited.
  if (requests.size() == MaximumRequests) throw ZException("Too many requests.", ZErrorCode::InvalidArgument);
  requests.push_back(std::move(job));
  if (!finishing) Resume();
  return static_cast<int>(requests.size()) - 1;
}

void ZWorker::Request(int number) {
  // Takes no lock. Asking again before the job begins sets the same bit, so it runs once.
  requested.fetch_or(1u << number, std::memory_order_release);
  WakeUp();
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
    // A waiting job of the same kind gives way; the new one goes to the end of the queue.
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
    // From here on Post refuses jobs and TakeNext hands out none.
    finishing = true;
    dropped.swap(jobs);
  }
  Join();
}

int ZWorker::Run() {
  while (!IsStopRequested()) {
    std::function<void()> job;
    if (!TakeNext(job)) {
      Wait(NoTimeout);
      continue;
    }
    // An exception ends its job, not the thread.
    try {
      job();
    } catch (...) {
    }
  }
  return 0;
}

bool ZWorker::TakeNext(std::function<void()>& job) {
  std::lock_guard hold(lock);
  if (finishing) return false;
  if (const uint32_t waiting = requested.load(std::memory_order_relaxed)) {
    // The lowest number goes first, and requests go before the queue.
    const int number = std::countr_zero(waiting);
    // Cleared before the job begins: who asks from now on gets another run.
    requested.fetch_and(~(1u << number), std::memory_order_acquire);
    // Copied, not moved: the request can be made again.
    job = requests[static_cast<size_t>(number)];
    return true;
  }
  if (jobs.empty()) return false;
  job = std::move(jobs.front().run);
  jobs.pop_front();
  return true;
}
