#pragma once

#include <functional>

/// Runs `job` on a thread of its own and waits at most `milliseconds` for its end. False: it goes on, perhaps for ever,
/// as in a system call that never returns. So it owns all it uses, and our code stays loaded for it. The job does not
/// throw. Throws std::system_error, without running it, when the system has no thread to give.
bool RunWithin(int milliseconds, std::function<void()> job);

/// Releases what the jobs that took longer, and have ended since, still hold. Gives the others 20 ms to end. The last
/// plug-in instance calls it, so that the library can be unloaded.
void ReleaseLateJobs();

/// Whether there are jobs that took longer and have not been released. Never waits.
bool HasLateJobs();
