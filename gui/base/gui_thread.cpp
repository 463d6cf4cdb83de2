#include "gui/base/gui_thread.h"

#include <future>

#include "core/threads/event.h"
#include "gui/base/loop_stack.h"

namespace {

/// Hands `schedule` a function that runs `job`, and waits until that has been called.
template <class Schedule>
void ScheduleAndWait(std::function<void()> job, Schedule schedule) {
  const auto task = std::make_shared<std::packaged_task<void()>>(std::move(job));
  std::future<void> done = task->get_future();
  schedule([task] { (*task)(); });
  done.get();
}

}  // namespace

void RunOnGuiThread(const std::function<void()>& job) {
  if (IsGuiThread()) return job();
  ScheduleAndWait(std::cref(job), [](std::function<void()> run) { GlobalEventProcessor.Post(std::move(run)); });
}

void RunOnGuiThreadAfterLoopsOf(const ZControl* editor, std::function<void()> job) {
  if (IsGuiThread()) {
    ZLoopStack::RunAfterLoopsOf(editor, std::move(job));
    ZLoopStack::RunReadyJobs();
    return;
  }
  ScheduleAndWait(std::cref(job), [editor](const std::function<void()>& run) {
    GlobalEventProcessor.Post([editor, run] { ZLoopStack::RunAfterLoopsOf(editor, run); });
  });
}
