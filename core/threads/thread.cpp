#include "core/threads/thread.h"

#include <mutex>
#include <thread>

#include "core/base/exception.h"
#include "core/base/never_destroyed.h"
#include "platform/thread.h"

struct ZThread::Handle {
  std::thread thread;
  uint32_t id = 0;  // written by the thread before `started`
  ZSemaphore started;
  ZSemaphore gate;
  bool resumed = false;  // under startLock
  std::atomic<bool> ended{false};
  ZSemaphore end;  // whoever takes it puts it back: all waiters see the end

  bool deletesOwner = false;  // written before `gate` opens
  ZThread* owner = nullptr;   // of an autoDelete thread, until it is deleted; under AutoDeleted's lock
  ZSemaphore notified;        // an autoDelete thread waits here until its notification has been delivered
};

/// Joins the threads that have no owner left to do it.
class ZThread::AutoDeleted {
 public:
  static AutoDeleted& Get() {
    static NeverDestroyed<AutoDeleted> all;
    return *all;
  }

  void Add(const std::shared_ptr<Handle>& added, ZThread* owner) {
    std::lock_guard hold(lock);
    std::erase_if(handles, [](const auto& each) {
      if (each->ended) each->thread.join();
      return !each->thread.joinable();
    });
    added->deletesOwner = true;
    added->owner = owner;
    handles.push_back(added);
  }

  void ForgetOwner(Handle& ending) {
    std::lock_guard hold(lock);
    ending.owner = nullptr;
  }

  void JoinAll() {
    while (const auto next = StopNext()) next->thread.join();
  }

 private:
  // Never the calling thread, which cannot join itself.
  std::shared_ptr<Handle> StopNext() {
    std::lock_guard hold(lock);
    const auto found = std::ranges::find_if(handles, [](const auto& each) { return each->id != CurrentThreadId(); });
    if (found == handles.end()) return nullptr;
    auto next = std::move(*found);
    handles.erase(found);
    if (next->owner) next->owner->RequestStop();
    next->notified.Unlock();
    return next;
  }

  std::mutex lock;
  std::vector<std::shared_ptr<Handle>> handles;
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
      if (self->deletesOwner) DeleteSelf();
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

void ZThread::DeleteSelf() {
  std::shared_ptr<Handle> own;
  {
    // Without its handle the destructor does not wait for this very thread.
    ZSynchronizerGuard hold(startLock);
    own = std::move(handle);
  }
  // Destroying the event would withdraw the notification. A job posted after it runs after it.
  if (notifyProcessor) {
    notifyProcessor->Post([own] { own->notified.Unlock(); });
    own->notified.Lock();
  }
  AutoDeleted::Get().ForgetOwner(*own);
  delete this;
}

void ZThread::JoinAutoDeleted() {
  AutoDeleted::Get().JoinAll();
}

void ZThread::Wait(uint32_t milliseconds) {
  if (wakeUp.Lock(milliseconds) == 0 && keepsWakeUp) wakeUp.Unlock();
}

void ZThread::Resume() {
  ZSynchronizerGuard hold(startLock);
  stopRequested = false;
  Start();
  if (!handle->resumed) {
    if (autoDelete) AutoDeleted::Get().Add(handle, this);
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
