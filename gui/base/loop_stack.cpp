/*
 * Keeps the scopes of the running loops and a queue of jobs that wait until their editor has none
 * left. Queuing a job tells the loops in its way to end. Each scope that goes posts RunReadyJobs,
 * which then runs what has become free.
 */
#include "gui/base/loop_stack.h"

#include "core/base/never_destroyed.h"
#include "gui/base/control.h"

namespace {

struct Job {
  const ZControl* editor;
  std::function<void()> run;
  bool isAwaited;
};

struct Stack {
  std::vector<ZLoopScope*> scopes;  // the innermost last
  std::vector<Job> jobs;            // the oldest first
  bool runsJob = false;
};

Stack& TheStack() {
  static NeverDestroyed<Stack> stack;
  return *stack;
}

const ZControl* FindEditor(const ZControl* control) {
  const ZControl* window = control ? control->Window : nullptr;
  while (window && !window->TopLevel.PluginEditor) window = window->TopLevel.GetOwner();
  return window;
}

// A posted event runs only when the present handler has returned, or inside a new scope.
void PostReadyJobs() {
  if (!TheStack().jobs.empty()) GlobalEventProcessor.Post(ZLoopStack::RunReadyJobs);
}

}  // namespace

ZLoopScope::ZLoopScope(const ZControl* window, std::function<void()> end, Kind kind)
    : window(window), editor(FindEditor(window)), end(std::move(end)), kind(kind) {
  Push();
}

ZLoopScope::ZLoopScope() : kind(Kind::Loop) {
  const auto& scopes = TheStack().scopes;
  // Inside a Loop the handlers of all editors run, so the pump can't tell whose it is and its
  // editor stays null.
  if (!scopes.empty() && scopes.back()->kind == Kind::Job) editor = scopes.back()->editor;
  Push();
}

void ZLoopScope::Push() {
  Stack& stack = TheStack();
  stack.scopes.push_back(this);
  // A job still waits for these loops, so a scope that starts now is told to end at once. Indices
  // stay usable if an end callback queues another job.
  for (size_t i = 0; i < stack.jobs.size(); i++) ZLoopStack::EndLoops(stack.jobs[i].editor, stack.jobs[i].isAwaited);
}

ZLoopScope::~ZLoopScope() {
  std::erase(TheStack().scopes, this);
  // A list that is never destroyed must hold no memory when the library is unloaded.
  if (TheStack().scopes.empty()) TheStack().scopes.shrink_to_fit();
  PostReadyJobs();
}

size_t ZLoopStack::FindLoopOf(const ZControl* editor) {
  const auto& scopes = TheStack().scopes;
  return std::ranges::find_if(scopes, [editor](const auto* scope) { return scope->BelongsTo(editor); }) -
         scopes.begin();
}

void ZLoopStack::EndLoopsOf(const ZControl* editor) {
  EndLoops(editor, false);
}

void ZLoopStack::EndLoops(const ZControl* editor, bool withAllAbove) {
  const auto& scopes = TheStack().scopes;
  // For editor A and scopes of B, A, B this starts at 1: the last B ends only if withAllAbove, the
  // first never. Each `end` is cleared before its call, so a nested call can't repeat it.
  for (size_t i = FindLoopOf(editor); i < scopes.size(); i++)
    if (withAllAbove || scopes[i]->BelongsTo(editor))
      if (const auto end = std::exchange(scopes[i]->end, nullptr)) end();
}

bool IsAbove(const ZControl* window, const ZControl& below) {
  while (window && window != &below) window = window->TopLevel.GetOwner();
  return window;
}

bool ZLoopStack::HasLoopOf(const ZControl* editor) {
  return FindLoopOf(editor) < TheStack().scopes.size();
}

bool ZLoopStack::HasLoopAbove(const ZControl& window) {
  return std::ranges::any_of(TheStack().scopes,
                             [&](const ZLoopScope* scope) { return IsAbove(scope->window, window); });
}

void ZLoopStack::RunAfterLoopsOf(const ZControl* editor, std::function<void()> job, bool isAwaited) {
  // Queued before the loops are told to end, so that Push finds it if a callback opens a new
  // scope.
  TheStack().jobs.push_back({editor, std::move(job), isAwaited});
  EndLoops(editor, isAwaited);
  PostReadyJobs();
}

void ZLoopStack::RunReadyJobs() {
  Stack& stack = TheStack();
  // A job may pump messages and get here again; the nested call returns, and the outer one goes on
  // with the queue.
  while (!stack.runsJob) {
    const auto ready = std::ranges::find_if(stack.jobs, [](const Job& job) { return !HasLoopOf(job.editor); });
    if (ready == stack.jobs.end()) return;
    // Taken out before it runs, because the job may change the list.
    const Job job = std::move(*ready);
    stack.jobs.erase(ready);
    if (stack.jobs.empty()) stack.jobs.shrink_to_fit();
    stack.runsJob = true;
    try {
      job.run();
    } catch (...) {
      stack.runsJob = false;
      // The exception leaves this loop, so the jobs that remain need another event.
      PostReadyJobs();
      throw;
    }
    stack.runsJob = false;
  }
}
