#include "gui/base/gui_thread.h"

#include <condition_variable>
#include <mutex>

#include "core/threads/event.h"
#include "gui/base/loop_stack.h"

namespace {

/// Somebody has given up waiting for the GUI thread, and it has delivered nothing since.
std::atomic<bool> isOverdue{false};

/// A job on its way to the GUI thread, shared by that and the caller, who may give up.
class AwaitedJob {
 public:
  explicit AwaitedJob(std::function<void()> job) : job(std::move(job)) {}

  /// On the GUI thread.
  void NoteDelivery() {
    const std::lock_guard hold(lock);
    isDelivered = true;
    isOverdue = false;
  }

  void Run() {
    {
      const std::lock_guard hold(lock);
      if (state == State::GivenUp) return;
      state = State::Running;
    }
    std::exception_ptr thrown;
    try {
      job();
    } catch (...) {
      thrown = std::current_exception();
    }
    job = nullptr;
    const std::lock_guard hold(lock);
    failure = thrown;
    state = State::Done;
    isOverdue = false;
    done.notify_all();
  }

  /// False when the time is over: the job is running, or will never run.
  bool Wait(int milliseconds) {
    std::unique_lock hold(lock);
    const auto isDone = [this] { return state == State::Done; };
    if (milliseconds == WithoutLimit)
      done.wait(hold, isDone);
    else
      done.wait_for(hold, std::chrono::milliseconds(milliseconds), isDone);
    if (state == State::Done) {
      if (failure) std::rethrow_exception(failure);
      return true;
    }
    // A job that merely waits for the end of a loop says nothing against the thread.
    if (!isDelivered || state == State::Running) isOverdue = true;
    if (state == State::Waiting) state = State::GivenUp;
    return false;
  }

 private:
  enum class State { Waiting, Running, Done, GivenUp };

  std::mutex lock;
  std::condition_variable done;
  State state = State::Waiting;  // under lock, as the two below
  bool isDelivered = false;
  std::exception_ptr failure;
  std::function<void()> job;  // of the GUI thread
};

/// On the GUI thread, `start` gets a function that runs the job, now or later.
bool PostAndWait(int milliseconds, std::function<void()> job,
                 std::function<void(const std::function<void()>& run)> start) {
  if (isOverdue && milliseconds != WithoutLimit) return false;
  const auto awaited = std::make_shared<AwaitedJob>(std::move(job));
  GlobalEventProcessor.Post([awaited, start = std::move(start)] {
    awaited->NoteDelivery();
    start([awaited] { awaited->Run(); });
  });
  return awaited->Wait(milliseconds);
}

}  // namespace

void RunOnGuiThread(const std::function<void()>& job) {
  if (IsGuiThread()) return job();
  (void)RunOnGuiThreadWithin(WithoutLimit, std::cref(job));
}

bool RunOnGuiThreadWithin(int milliseconds, std::function<void()> job) {
  if (IsGuiThread()) {
    job();
    return true;
  }
  return PostAndWait(milliseconds, std::move(job), [](const std::function<void()>& run) { run(); });
}

bool RunOnGuiThreadAfterLoopsOf(std::function<const ZControl*()> findEditor, std::function<void()> job,
                                int milliseconds) {
  const auto start = [findEditor = std::move(findEditor)](const std::function<void()>& run) {
    const ZControl* const editor = findEditor();
    editor ? ZLoopStack::RunAfterLoopsOf(editor, run) : run();
  };
  if (!IsGuiThread()) return PostAndWait(milliseconds, std::move(job), start);
  const auto awaited = std::make_shared<AwaitedJob>(std::move(job));
  awaited->NoteDelivery();  // whatever becomes of the job, this thread is not stuck
  start([awaited] { awaited->Run(); });
  ZLoopStack::RunReadyJobs();
  return awaited->Wait(0);
}
