#include "core/threads/event.h"

#include <algorithm>
#include <deque>

#include "platform/thread.h"

// A firing walks the handlers by their number, not by their place: whatever a handler adds, removes or destroys, the
// next one is the first whose number is higher. The list lives in a state that the firing holds, so the event itself
// may die meanwhile; its state is then empty, and the firing ends.

struct ZEventBase::State {
  struct Handler {
    uint64_t number;
    ZEventTarget* target;
    Invoker invoke;
    Filter filter;

    bool Wants(const ZEventParams& params) const { return !filter || filter(params); }
  };

  std::vector<std::shared_ptr<const Handler>> handlers;  // by rising number
  uint64_t lastNumber = 0;
  uint64_t cancellations = 0;  // records that were posted before the last one are dropped

  /// Calls the handlers up to number `last`.
  void Call(ZEventParams& params, uint64_t last);
};

struct ZEventProcessor::Queue {
  struct Entry {
    std::shared_ptr<ZEventBase::State> event;
    std::shared_ptr<ZEventParams> params;
    uint64_t cancellations;
  };
  std::deque<Entry> entries;
};

constinit ZEventProcessor GlobalEventProcessor;

namespace {

constexpr uint64_t AllHandlers = UINT64_MAX;

// The handler calls of all threads, so that a target can wait for the end of its own.
struct RunningCall {
  ZEventTarget* target;
  uint32_t thread;
  RunningCall* next;
};
constinit RunningCall* runningCalls = nullptr;  // under LibraryLock
constinit std::atomic<uint32_t> endedCalls{0};

class RunningCallGuard {
 public:
  /// The caller holds LibraryLock.
  explicit RunningCallGuard(ZEventTarget* target) : call{target, CurrentThreadId(), runningCalls} {
    runningCalls = &call;
  }
  ~RunningCallGuard() {
    {
      ZLibraryGuard hold;
      RunningCall** link = &runningCalls;
      while (*link != &call) link = &(*link)->next;
      *link = call.next;
    }
    endedCalls.fetch_add(1);
    endedCalls.notify_all();
  }
  RunningCallGuard(const RunningCallGuard&) = delete;
  RunningCallGuard& operator=(const RunningCallGuard&) = delete;

 private:
  RunningCall call;
};

bool RunsOnOtherThread(const ZEventTarget* target) {
  for (const RunningCall* call = runningCalls; call; call = call->next)
    if (call->target == target && call->thread != CurrentThreadId()) return true;
  return false;
}

}  // namespace

ZEventTarget::~ZEventTarget() {
  DetachEvents();
}

void ZEventTarget::DetachEvents() {
  for (;;) {
    const uint32_t seen = endedCalls;
    ZEventBase::Removed removed;
    {
      ZLibraryGuard hold;
      while (!events.empty()) events.front()->TakeHandlers(this, removed);
      if (!RunsOnOtherThread(this)) return;
    }
    endedCalls.wait(seen);
  }
}

ZEventBase::ZEventBase() : state(std::make_shared<State>()) {}

ZEventBase::~ZEventBase() {
  Removed removed;
  ZLibraryGuard hold;
  CancelQueued();
  while (!state->handlers.empty()) TakeHandlers(state->handlers.front()->target, removed);
}

void ZEventBase::AddHandler(ZEventTarget* target, Invoker invoker, Filter filter) {
  ZLibraryGuard hold;
  state->handlers.push_back(std::make_shared<const State::Handler>(
      State::Handler{++state->lastNumber, target, std::move(invoker), std::move(filter)}));
  if (target && std::find(target->events.begin(), target->events.end(), this) == target->events.end())
    target->events.push_back(this);
}

void ZEventBase::RemoveTarget(ZEventTarget* target) {
  Removed removed;
  ZLibraryGuard hold;
  TakeHandlers(target, removed);
}

void ZEventBase::TakeHandlers(ZEventTarget* target, Removed& removed) {
  std::erase_if(state->handlers, [&](const auto& handler) {
    if (handler->target != target) return false;
    removed.push_back(handler);
    return true;
  });
  if (target) std::erase(target->events, this);
}

void ZEventBase::CancelQueued() {
  ZLibraryGuard hold;
  state->cancellations++;
}

bool ZEventBase::HasHandlers() const {
  ZLibraryGuard hold;
  return !state->handlers.empty();
}

bool ZEventBase::IsWanted(const ZEventParams& params) const {
  ZLibraryGuard hold;
  return std::any_of(state->handlers.begin(), state->handlers.end(),
                     [&params](const auto& handler) { return handler->Wants(params); });
}

void ZEventBase::Call(ZEventParams& params) {
  const auto held = state;
  held->Call(params, AllHandlers);
}

void ZEventBase::State::Call(ZEventParams& params, uint64_t last) {
  uint64_t done = 0;
  for (;;) {
    std::shared_ptr<const Handler> handler;
    std::optional<RunningCallGuard> running;
    {
      ZLibraryGuard hold;
      auto next = std::upper_bound(handlers.begin(), handlers.end(), done,
                                   [](uint64_t number, const auto& handler) { return number < handler->number; });
      while (next != handlers.end() && !(*next)->Wants(params)) ++next;
      if (next == handlers.end() || (*next)->number > last) return;
      handler = *next;
      running.emplace(handler->target);
    }
    done = handler->number;
    handler->invoke(params);
  }
}

bool ZEventBase::Enqueue(ZEventProcessor& processor, std::shared_ptr<ZEventParams> params) {
  {
    ZLibraryGuard hold;
    params->processor = &processor;
    if (!IsWanted(*params)) return false;
    if (!processor.queue) processor.queue = new ZEventProcessor::Queue;
    processor.queue->entries.push_back({state, std::move(params), state->cancellations});
  }
  if (auto* wakeUp = processor.wakeUp.load()) wakeUp();
  return true;
}

ZEventProcessor::~ZEventProcessor() {
  Queue* left;
  {
    ZLibraryGuard hold;
    left = std::exchange(queue, nullptr);
  }
  delete left;
}

void ZEventProcessor::ProcessEvents() {
  for (;;) {
    Queue::Entry entry;
    uint64_t last;
    {
      ZLibraryGuard hold;
      if (!queue || queue->entries.empty()) return;
      entry = std::move(queue->entries.front());
      queue->entries.pop_front();
      if (entry.cancellations != entry.event->cancellations) continue;
      last = entry.event->lastNumber;  // handlers that join from now on get later records only
    }
    entry.event->Call(*entry.params, last);
  }
}

void ZEventProcessor::Post(ZEventTarget& owner, std::function<void()> job) {
  PostJob(&owner, std::move(job));
}

void ZEventProcessor::Post(std::function<void()> job) {
  PostJob(nullptr, std::move(job));
}

void ZEventProcessor::PostJob(ZEventTarget* owner, std::function<void()> job) {
  // An event of its own, which lives as long as its one record.
  struct Job : ZOnNotifyParams {
    ZEvent<ZOnNotifyParams> event;
  };
  auto record = std::make_shared<Job>();
  ZEventBase& event = record->event;
  event.AddHandler(owner, [job = std::move(job)](ZEventParams&) { job(); });
  event.Enqueue(*this, record);
}
