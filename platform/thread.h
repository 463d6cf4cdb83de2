#pragma once

#include <cstdint>
#include <functional>
#include <thread>

/// The system's number of the calling thread; never 0.
uint32_t CurrentThreadId();

/// 0 runs only when nothing else wants to, 3 is normal, 6 comes before everything. `thread` is a CurrentThreadId().
/// False when the system refuses: raising takes rights that most processes lack, lowering takes none.
[[nodiscard]] bool SetThreadPriority(uint32_t thread, int step);

/// A thread of normal priority, whichever thread starts it, on which no signal handler of the host runs.
/// Throws std::system_error when the system has no room for it.
std::thread StartThread(std::function<void()> main);
