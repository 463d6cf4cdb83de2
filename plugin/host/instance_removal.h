#pragma once

#include <functional>

/// Destroys a plug-in instance that its host has closed. That waits for the GUI thread and for jobs under way, any of
/// which may be stuck in a system call that never returns. So it happens on a thread of its own, for which the host
/// waits 2 seconds at most. No call to the host may come any more.
void RemoveInstance(std::function<void()> destroy);
