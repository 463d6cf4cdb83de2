/*
 * Grants reading and writing from a table with one entry per thread, which counts its reads,
 * writes and waiting writes under one inner mutex. Acquire announces a waiting write, sleeps until
 * CanAcquire agrees, and then counts the hold. Release and a failed Acquire drop an entry that has
 * become empty and wake all sleepers to check again.
 */
#include "core/threads/rw_lock.h"

#include "core/base/exception.h"
#include "platform/thread.h"

ZERWLock::ZERWLock() {
  threads.reserve(8);
}

ZERWLock::Thread& ZERWLock::OwnEntry() {
  const uint32_t id = CurrentThreadId();
  for (Thread& thread : threads)
    if (thread.id == id) return thread;
  return threads.emplace_back(Thread{id, 0, 0, 0});
}

// A writer is not blocked by readers that wait to write themselves, or two upgrades would wait for
// each other. With A and B both reading, A's upgrade waits for B; once B asks too, neither blocks
// the other, and the first to check gets the lock.
bool ZERWLock::CanAcquire(Mode mode, const Thread& own) const {
  if (own.writes > 0 || (mode == Mode::Read && own.reads > 0)) return true;
  return std::none_of(threads.begin(), threads.end(), [mode](const Thread& thread) {
    if (thread.writes > 0) return true;
    return mode == Mode::Read ? thread.waitingWrites > 0 : thread.reads > 0 && thread.waitingWrites == 0;
  });
}

bool ZERWLock::Acquire(Mode mode, int timeout) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(timeout);
  std::unique_lock hold(inner);
  const int writes = mode == Mode::Write ? 1 : 0;
  // A copy, since references into the vector don't survive the wait.
  const uint32_t id = OwnEntry().id;
  OwnEntry().waitingWrites += writes;
  // Other threads add and drop entries meanwhile, so ours is looked up each time.
  auto free = [&] { return CanAcquire(mode, OwnEntry()); };
  bool acquired = free();
  if (!acquired && timeout < 0) {
    changed.wait(hold, free);
    acquired = true;
  } else if (!acquired && timeout > 0) {
    acquired = changed.wait_until(hold, end, free);
  }
  Thread& own = OwnEntry();
  own.waitingWrites -= writes;
  if (acquired) {
    ++(mode == Mode::Write ? own.writes : own.reads);
  } else {
    DropIfUnused(id);
    changed.notify_all();  // readers that stood behind this writer go on
  }
  return acquired;
}

bool ZERWLock::Release(Mode mode) {
  std::lock_guard hold(inner);
  Thread& own = OwnEntry();
  // The mode must be that of the Acquire it undoes, as reads and writes are counted apart.
  --(mode == Mode::Write ? own.writes : own.reads);
  DropIfUnused(own.id);
  changed.notify_all();
  // Entries that only wait don't count as holding.
  return std::none_of(threads.begin(), threads.end(),
                      [](const Thread& thread) { return thread.reads > 0 || thread.writes > 0; });
}

void ZERWLock::DropIfUnused(uint32_t id) {
  std::erase_if(threads, [id](const Thread& thread) {
    return thread.id == id && thread.reads == 0 && thread.writes == 0 && thread.waitingWrites == 0;
  });
}

ZSynchronizationGuard::ZSynchronizationGuard(ZERWLock* lock, ZERWLock::Mode mode, int timeout)
    : lock(lock), mode(mode) {
  if (lock && !lock->Acquire(mode, timeout)) throw ZException("Could not acquire emulated synchronization object.");
}

ZSynchronizationGuard::~ZSynchronizationGuard() {
  if (lock) lock->Release(mode);
}
