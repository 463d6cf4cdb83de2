#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "core/threads/event.h"
#include "core/threads/lock.h"
#include "core/threads/semaphore.h"

struct ZOnThreadNotifyParams : ZEventParams {};

/// A worker thread. A subclass writes Run in this shape, and stops the thread in its own destructor:
///
///     int Run() override {
///       while (!IsStopRequested()) {
///         WorkOnce();
///         Wait(100);    // ms, or until someone calls WakeUp
///       }
///       return 0;
///     }
///     ~Worker() { Join(); }
class ZThread {
 public:
  enum class Priority { Idle, Lowest, Low, Normal, High, Highest, Critical };

  ZThread();
  /// The subclass has joined the thread already; this only makes sure.
  virtual ~ZThread();
  ZThread(const ZThread&) = delete;
  ZThread& operator=(const ZThread&) = delete;

  /// Creates the thread, suspended until Resume. Does nothing when it exists.
  /// Throws "Could not create system thread.".
  void Start();
  /// Starts the thread when there is none, withdraws a request to stop, and lets the thread run.
  /// A thread whose work has ended runs again only after Stop.
  void Resume();
  /// Starts the thread. Throws "Could not set thread priority.".
  void SetPriority(Priority priority);

  void RequestStop();
  /// Waits at most `timeout` milliseconds for the thread to end. False: it is still running and can be joined later.
  /// A thread that was never resumed ends without calling Run. On the thread itself: false.
  bool Stop(uint32_t timeout);
  /// RequestStop, then Stop without limit.
  void Join();

  /// From Resume until the work has ended.
  bool IsRunning() const;
  /// What Run returned, -1 when it threw; -2 before the end and after Stop.
  int GetExitCode() const { return exitCode; }
  void WakeUp() { wakeUp.Unlock(); }

  /// Posted when the thread's work has ended, if a processor is set.
  ZEvent<ZOnThreadNotifyParams> onThreadNotify;
  ZEventProcessor* notifyProcessor = nullptr;  // set before Resume
  /// Set before Resume, on an object made with `new`: the thread deletes it when its work has ended and
  /// `onThreadNotify` has been delivered. After Resume nobody else may touch the object.
  bool autoDelete = false;
  /// Set before Resume: a wake-up is not used up, so that every later Wait returns at once too.
  bool keepsWakeUp = false;

  /// Asks all `autoDelete` threads to stop and waits for them. The last plug-in instance calls it.
  static void JoinAutoDeleted();

 protected:
  virtual int Run() { return 0; }
  /// On the thread, after Run, also when that threw a ZException.
  virtual void OnRunFinished() {}

  bool IsStopRequested() const { return stopRequested.load(std::memory_order_acquire); }
  void Wait(uint32_t milliseconds);

 private:
  struct Handle;
  class AutoDeleted;

  void Main();
  void DeleteSelf();

  std::shared_ptr<Handle> handle;  // under startLock
  mutable ZLock startLock;
  ZSemaphore wakeUp;
  std::atomic<bool> stopRequested{false};
  std::atomic<int> exitCode{-2};
};
