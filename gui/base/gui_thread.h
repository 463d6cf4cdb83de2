// The GUI thread is the process's event thread. It alone touches windows, controls and styles, so they need no locks.
// Other threads reach it through the calls below. It runs while a ZEventThreadUser lives, as in every plug-in instance.
//
// A system call that never returns, as on a network folder whose server is gone, holds up this thread for ever. Calls
// of a host therefore wait for a limited time. Their jobs own all they use, and hand results over in shared records,
// since the caller may be gone when they run.
#pragma once

#include <functional>

#include "core/threads/event_thread.h"

class ZControl;

inline bool IsGuiThread() {
  return IsEventThread();
}

/// Runs `job` on the GUI thread and waits for it; what it throws is thrown to the caller. The job may run inside a
/// modal loop. The caller holds no lock that the GUI thread may wait for. On the GUI thread, a plain call.
void RunOnGuiThread(const std::function<void()>& job);

/// The same for callers who cannot wait for ever. False when the time ran out: a job that had not begun never will, any
/// other goes on. Once that has happened, these calls answer false at once until the GUI thread delivers events again.
[[nodiscard]] bool RunOnGuiThreadWithin(int milliseconds, std::function<void()> job);

inline constexpr int WithoutLimit = -1;

/// Runs `job` on the GUI thread once no code that an editor started is on that thread's stack, and waits for it: the
/// way to delete an editor or its plug-in. The editor's modal loops, and all above them, are ended with Cancel first.
/// `findEditor` names it, on the GUI thread. It is only compared, and may be deleted; with null the job runs at once.
/// See ZLoopStack::RunAfterLoopsOf, for whose earlier jobs this one waits as well. False as above; the GUI thread
/// itself cannot wait.
bool RunOnGuiThreadAfterLoopsOf(std::function<const ZControl*()> findEditor, std::function<void()> job,
                                int milliseconds = WithoutLimit);

/// Wakes the GUI thread. Any thread, the audio thread too. Posting an event wakes it already.
inline void SetGuiUpdatePending() {
  WakeEventThread();
}
