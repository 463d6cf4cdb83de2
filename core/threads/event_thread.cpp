#include "core/threads/event_thread.h"

#include "core/base/never_destroyed.h"
#include "core/threads/event.h"
#include "core/threads/thread.h"
#include "platform/thread.h"

namespace {

std::atomic<uint32_t> eventThreadId{0};

// Posters may still hold its address when the thread is gone.
ZSemaphore& Posted() {
  static NeverDestroyed<ZSemaphore> semaphore;
  return *semaphore;
}

class EventThread final : public ZThread {
 public:
  EventThread() {
    GlobalEventProcessor.SetWakeUp([] { Posted().Unlock(); });
    Resume();
    running.Lock();  // a thread that is stopped before it runs would deliver nothing
  }
  ~EventThread() override {
    RequestStop();
    Posted().Unlock();
    Join();
    GlobalEventProcessor.SetWakeUp(nullptr);
  }

 private:
  int Run() override {
    eventThreadId = CurrentThreadId();
    running.Unlock();
    while (!IsStopRequested()) {
      Deliver();
      Posted().Lock();
      while (Posted().Lock(0) == 0) {
      }  // one pass serves all that was posted so far
    }
    Deliver();
    eventThreadId = 0;
    return 0;
  }

  // A handler that throws spoils its own event only.
  static void Deliver() {
    for (;;) {
      try {
        GlobalEventProcessor.ProcessEvents();
        return;
      } catch (...) {
      }
    }
  }

  ZSemaphore running;
};

struct Users {
  std::mutex lock;
  int count = 0;
  std::unique_ptr<EventThread> thread;
};

Users& AllUsers() {
  static NeverDestroyed<Users> users;
  return *users;
}

}  // namespace

ZEventThreadUser::ZEventThreadUser() {
  Users& users = AllUsers();
  std::lock_guard hold(users.lock);
  if (!users.thread) users.thread = std::make_unique<EventThread>();
  users.count++;
}

ZEventThreadUser::~ZEventThreadUser() {
  Users& users = AllUsers();
  std::lock_guard hold(users.lock);
  // A thread can't join itself: the next last user does it.
  if (--users.count == 0 && !IsEventThread()) users.thread.reset();
}

bool IsEventThread() {
  return eventThreadId == CurrentThreadId();
}
