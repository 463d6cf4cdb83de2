#pragma once

#include <cstdint>
#include <functional>
#include <thread>

// Starting threads, thread IDs and priorities.

/// The operating system's ID of the calling thread; never 0.
uint32_t CurrentThreadId();

/// Priority 0 is idle, 3 is normal, 6 is the highest. `thread` is a CurrentThreadId().
/// False when the system refuses: raising needs privileges that most processes lack, lowering needs none.
[[nodiscard]] bool SetThreadPriority(uint32_t thread, int step);

/// Starts a thread of normal priority, whatever the caller's, with signals blocked so that no host handler runs on it.
/// Throws std::system_error when the system is out of resources.
std::thread StartThread(std::function<void()> main);
