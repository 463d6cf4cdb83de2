// The GUI thread is the process's event thread. It alone touches windows, controls and styles, so they need no locks.
// Other threads reach it through the calls below. It runs while a ZEventThreadUser lives, as in every plug-in instance.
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

/// Runs `job` on the GUI thread once no code that `editor` started is on that thread's stack, and waits for it: the way
/// to delete an editor or its plug-in. The editor's modal loops, and all above them, are ended with Cancel first.
/// `editor` is only compared, and may be null or deleted; see ZLoopStack. The job also waits for earlier jobs of
/// ZLoopStack::RunAfterLoopsOf. The GUI thread itself cannot wait: inside such a loop, the job runs after this call.
void RunOnGuiThreadAfterLoopsOf(const ZControl* editor, std::function<void()> job);

/// Wakes the GUI thread. Any thread, the audio thread too. Posting an event wakes it already.
inline void SetGuiUpdatePending() {
  WakeEventThread();
}
