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

std::atomic<ZEventLoop*> eventLoop{nullptr};  // owned
std::atomic<int> wakingThreads{0};            // those that may still hold the loop's address
std::atomic<bool> stopping{false};
std::atomic<bool> borrowed{false};  // by a ZEventThreadHere; written under the users' lock

// A handler that throws spoils its own event only.
void Deliver() {
  for (;;) {
    try {
      GlobalEventProcessor.ProcessEvents();
      return;
    } catch (...) {
    }
  }
}

void BeginEventThread() {
  Posted();  // made here, not by the audio thread's first WakeEventThread
  eventThreadId = CurrentThreadId();
  GlobalEventProcessor.SetWakeUp(WakeEventThread);
}

void EndEventThread() {
  Deliver();
  std::unique_ptr<ZEventLoop> loop(eventLoop.exchange(nullptr));
  while (wakingThreads > 0) std::this_thread::yield();
  loop.reset();
  Deliver();
  GlobalEventProcessor.SetWakeUp(nullptr);
  eventThreadId = 0;
}

class EventThread final : public ZThread {
 public:
  EventThread() {
    Resume();
    running.Lock();  // a thread that is stopped before it runs would deliver nothing
  }
  ~EventThread() override {
    stopping = true;
    WakeEventThread();
    Join();
    stopping = false;
  }

 private:
  int Run() override {
    BeginEventThread();
    running.Unlock();
    while (!stopping) {
      Deliver();
      if (eventLoop) break;  // it has run until now, and taken the wake-ups
      Posted().Lock();
      while (Posted().Lock(0) == 0) {
      }  // one pass serves all that was posted so far
    }
    EndEventThread();
    return 0;
  }

  ZSemaphore running;
};

struct Users {
  std::mutex lock;  // whoever holds it may be joining the thread, so handlers never take it
  std::atomic<int> count{0};
  std::atomic<int> madeByHandlers{0};  // not in `count`: most die with their handler, and none ends the thread
  std::unique_ptr<EventThread> thread;
};

Users& AllUsers() {
  static NeverDestroyed<Users> users;
  return *users;
}

bool IsInHandler() {
  return IsEventThread() && !borrowed;
}

}  // namespace

ZEventThreadUser::ZEventThreadUser() : madeByHandler(IsInHandler()) {
  Users& users = AllUsers();
  if (madeByHandler) {
    users.madeByHandlers++;
    return;
  }
  std::lock_guard hold(users.lock);
  if (!users.thread && !borrowed) users.thread = std::make_unique<EventThread>();
  users.count++;
}

ZEventThreadUser::~ZEventThreadUser() {
  Users& users = AllUsers();
  std::atomic<int>& count = madeByHandler ? users.madeByHandlers : users.count;
  if (IsInHandler()) {
    count--;
    return;
  }
  std::lock_guard hold(users.lock);
  count--;
  if (users.count > 0) return;
  users.thread.reset();
  // What a handler has made for longer goes on with a new thread.
  if (users.madeByHandlers > 0 && !borrowed) users.thread = std::make_unique<EventThread>();
}

ZEventThreadHere::ZEventThreadHere() {
  Users& users = AllUsers();
  std::lock_guard hold(users.lock);
  users.thread.reset();
  borrowed = true;
  BeginEventThread();
}

ZEventThreadHere::~ZEventThreadHere() {
  EndEventThread();
  Users& users = AllUsers();
  std::lock_guard hold(users.lock);
  borrowed = false;
  if (users.count > 0) users.thread = std::make_unique<EventThread>();
}

void SetEventLoop(std::unique_ptr<ZEventLoop> loop) {
  eventLoop = loop.release();
  if (borrowed) return;
  // As a job, so that the loop delivers everything that is posted from now on.
  GlobalEventProcessor.Post([] {
    while (!stopping) eventLoop.load()->Run();
  });
}

void WakeEventThread() {
  wakingThreads++;
  if (ZEventLoop* loop = eventLoop)
    loop->WakeUp();
  else
    Posted().Unlock();
  wakingThreads--;
}

bool IsEventThreadStopping() {
  return stopping;
}

bool IsEventThread() {
  return eventThreadId == CurrentThreadId();
}
