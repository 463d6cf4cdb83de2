#include "core/threads/thread.h"

#include <thread>

#include "core/base/exception.h"
#include "platform/thread.h"

struct ZThread::Handle {
  std::thread thread;
  uint32_t id = 0;  // written by the thread before `started`
  ZSemaphore started;
  ZSemaphore gate;
  bool resumed = false;  // under startLock
  std::atomic<bool> ended{false};
  ZSemaphore end;  // whoever takes it puts it back: all waiters see the end
};

ZThread::ZThread() = default;
ZThread::~ZThread() {
  Join();
}

void ZThread::Start() {
  ZSynchronizerGuard hold(startLock);
  if (handle) return;
  auto created = std::make_shared<Handle>();
  try {
    created->thread = StartThread([this, self = created.get()] {
      self->id = CurrentThreadId();
      self->started.Unlock();
      self->gate.Lock();
      try {
        Main();
      } catch (...) {
        exitCode = -1;
      }
      self->ended = true;
      self->end.Unlock();
    });
  } catch (const std::system_error&) {
    throw ZException(Translate("Could not create system thread."));
  }
  created->started.Lock();
  handle = std::move(created);
}

void ZThread::Main() {
  if (IsStopRequested()) return;
  try {
    exitCode = Run();
  } catch (const ZException&) {
    exitCode = -1;
  }
  OnRunFinished();
  if (notifyProcessor) onThreadNotify.Post(*notifyProcessor, {{nullptr, this}});
}

void ZThread::Resume() {
  ZSynchronizerGuard hold(startLock);
  stopRequested = false;
  Start();
  if (!handle->resumed) {
    handle->resumed = true;
    handle->gate.Unlock();
  }
}

void ZThread::SetPriority(Priority priority) {
  ZSynchronizerGuard hold(startLock);
  Start();
  if (!SetThreadPriority(handle->id, static_cast<int>(priority)))
    throw ZException(Translate("Could not set thread priority."));
}

void ZThread::RequestStop() {
  stopRequested.store(true, std::memory_order_release);
  wakeUp.Unlock();
}

bool ZThread::Stop(uint32_t timeout) {
  std::shared_ptr<Handle> current;
  {
    ZSynchronizerGuard hold(startLock);
    current = handle;
    if (!current) return true;
    if (current->id == CurrentThreadId()) return false;
    if (!current->resumed) {
      stopRequested = true;
      current->resumed = true;
      current->gate.Unlock();
    }
  }
  // Without the lock: the thread may ask for its own state until its end.
  if (current->end.Lock(timeout) != 0) return false;
  current->end.Unlock();

  ZSynchronizerGuard hold(startLock);
  if (handle == current) {
    handle->thread.join();
    handle.reset();
    exitCode = -2;
    stopRequested = false;
  }
  return true;
}

void ZThread::Join() {
  RequestStop();
  Stop(NoTimeout);
}

bool ZThread::IsRunning() const {
  ZSynchronizerGuard hold(startLock);
  return handle && handle->resumed && !handle->ended;
}
