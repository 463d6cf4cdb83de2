#include "plugin/host/instance_removal.h"

#include "core/module/module.h"
#include "core/threads/event.h"
#include "core/threads/semaphore.h"
#include "platform/limited_wait.h"
#include "plugin/base/guarded.h"

namespace {

constexpr int Patience = 2000;  // ms

void AwaitEventThread() {
  const auto delivered = std::make_shared<ZSemaphore>();
  GlobalEventProcessor.Post([delivered] { delivered->Unlock(); });
  delivered->Lock();
}

void Destroy(const std::function<void()>& destroy) {
  // The last one to leave joins the event thread, under a lock that the next instance takes. It must not do that while
  // the thread is stuck.
  const ZModuleUser module;
  Guarded(destroy);
  AwaitEventThread();
}

}  // namespace

void RemoveInstance(std::function<void()> destroy) {
  if (IsEventThread()) return destroy();
  try {
    RunWithin(Patience, [destroy] { Guarded([&] { Destroy(destroy); }); });
  } catch (const std::system_error&) {  // there is no thread to be had
    destroy();
  }
}
