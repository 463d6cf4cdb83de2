#pragma once

#include <array>
#include <deque>
#include <functional>
#include <mutex>

#include "core/threads/thread.h"

/// An object's background thread for long jobs. They run one at a time, in order. An exception ends only its own job
/// and is swallowed: jobs report their own failures.
///
///     ZWorker worker;    // the last member: it is destroyed first
///     const int rebuild = worker.AddRequest([this] { BuildTables(); });
///     worker.Request(rebuild);                                  // from the audio thread: no lock, no allocation
///     worker.Post([this, path] { LoadPreset(path); }, "preset");    // a newer preset replaces one that still waits
class ZWorker final : private ZThread {
 public:
  static constexpr int MaximumRequests = 32;

  ZWorker() = default;
  ~ZWorker() override { Finish(); }

  /// Registers a job and returns its number for Request. Starts the thread.
  int AddRequest(std::function<void()> job);
  /// Schedules that job ahead of posted ones, within 10 ms. Repeated requests before it starts are coalesced.
  /// Lock-free; any thread.
  void Request(int number);
  /// Once this returns, the job is done if it was requested: it runs here, or has ended on the worker. Never from
  /// within the job, nor with a lock that it takes.
  void Complete(int number);

  /// Any thread but the audio thread. A queued job of the same kind is dropped; jobs without a kind all run. Returns
  /// false, and does nothing, after Finish. Throws when the thread can't be started.
  bool Post(std::function<void()> job, const char* kind = nullptr);

  /// Drops the queued jobs, waits for the running one, and joins the thread. Never call it on the worker itself.
  void Finish();
  /// For long jobs, to end early.
  bool IsFinishing() const { return finishing.load(std::memory_order_relaxed); }

 private:
  struct Job {
    std::function<void()> run;
    std::string kind;
  };
  struct RequestedJob {
    std::function<void()> run;  // fixed once it is added
    std::mutex running;
  };

  int Run() override;
  static void RunJob(const std::function<void()>& job);

  std::mutex lock;
  std::deque<Job> jobs;  // under lock
  int requestCount = 0;  // under lock
  std::array<RequestedJob, MaximumRequests> requests;
  std::atomic<uint32_t> requested{0};  // one bit a request

  // Waking a thread can take the audio thread longer than a short block. So only the first of many requests does it:
  // the worker then looks for more by itself, until none has come for half a second.
  static constexpr int LookInterval = 10;  // ms
  static constexpr int LooksAfterRequest = 50;
  std::atomic<bool> isAsleep{false};

  std::atomic<bool> finishing{false};
};
