#pragma once

#include <array>
#include <deque>
#include <functional>
#include <mutex>

#include "core/threads/thread.h"

/// The one worker thread of an object, for jobs that take long. They run one after the other, in order; one that
/// throws ends alone and reports nothing: a job tells its own failures.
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

  /// A job that is asked for by number. Starts the thread. Before anyone calls Request with the number.
  int AddRequest(std::function<void()> job);
  /// Runs that job soon, before posted ones; asking again before it has begun changes nothing. Any thread.
  void Request(int number);
  /// Once this returns, the job is done if it was requested: it runs here, or has ended on the worker. Never from
  /// within the job, nor with a lock that it takes.
  void Complete(int number);

  /// Any thread but the audio thread. A job of the same kind that still waits gives up its place and is dropped;
  /// without a kind all run. False, and nothing done, after Finish. Throws when the thread can't be started.
  bool Post(std::function<void()> job, const char* kind = nullptr);

  /// Drops what waits, lets the running job end, and joins the thread. Not on the worker itself.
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
  /// False when nothing waits.
  bool TakeNext(std::function<void()>& job);
  static void RunJob(const std::function<void()>& job);

  std::mutex lock;
  std::deque<Job> jobs;  // under lock
  int requestCount = 0;  // under lock
  std::array<RequestedJob, MaximumRequests> requests;
  std::atomic<uint32_t> requested{0};  // one bit a request
  std::atomic<bool> finishing{false};
};
