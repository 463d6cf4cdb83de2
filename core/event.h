#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <vector>

#include "core/lock.h"

class ZEventBase;
class ZEventProcessor;

/// Base of every object that receives events. Its destructor takes its handlers out of all events, so that no event,
/// fired or still waiting, ever reaches a dead object.
class ZEventTarget {
 public:
  ZEventTarget() = default;
  ZEventTarget(const ZEventTarget&) : ZEventTarget() {}
  ZEventTarget& operator=(const ZEventTarget&) { return *this; }
  virtual ~ZEventTarget();

 private:
  friend class ZEventBase;
  std::vector<ZEventBase*> events;    // those that name this object; under LibraryLock
};

/// What every event carries. Records of events add their fields.
struct ZEventParams {
  ZEventProcessor* processor = nullptr;    // who delivers a posted event, null when it is fired at once
  void* sender = nullptr;
};
struct ZOnNotifyParams : ZEventParams {};
template <class T>
struct ZOnItemParams : ZEventParams {
  T item{};
};

/// The common half of all events. Use ZEvent.
class ZEventBase {
 public:
  virtual ~ZEventBase();
  ZEventBase(const ZEventBase&) = delete;
  ZEventBase& operator=(const ZEventBase&) = delete;

  /// Takes out all handlers of `target`. Any thread.
  void RemoveTarget(ZEventTarget* target);
  /// Forgets the records that were posted and not delivered yet. Any thread.
  void CancelQueued();
  bool HasHandlers() const;

 protected:
  using Invoker = std::function<void(ZEventParams&)>;

  ZEventBase();
  void AddHandler(ZEventTarget* target, Invoker invoker);
  /// Calls the handlers in the order in which they were added. Each that was there at the start, and still is when its
  /// turn comes, is called once; a handler may remove others, add some, or destroy this event.
  /// Handlers added meanwhile are called too when `withAdded` is set.
  void Call(ZEventParams& params, bool withAdded);
  /// False, and nothing queued, when there are no handlers.
  bool Enqueue(ZEventProcessor& processor, std::shared_ptr<ZEventParams> params);

 private:
  friend class ZEventProcessor;
  struct State;                    // outlives the event while a firing runs
  std::shared_ptr<State> state;    // its fields: under LibraryLock
};

/// A member of its sender, to which others attach handlers.
///
///     button.onClick.AddHandler(this, &Panel::OnClick);    // void OnClick(ZOnClickParams& params)
///     onClick.Fire({{nullptr, this}});                     // now, on this thread
///     onClick.Post(GlobalEventProcessor, {{nullptr, this}});    // later, on the thread that runs the processor
template <class Params>
class ZEvent : public ZEventBase {
 public:
  ZEvent() = default;

  template <class T, class Base>
  void AddHandler(T* target, void (Base::*handler)(Params&)) {
    ZEventBase::AddHandler(target, [target, handler](ZEventParams& p) { (target->*handler)(static_cast<Params&>(p)); });
  }
  void AddHandler(ZEventTarget* target, std::function<void(Params&)> handler) {
    ZEventBase::AddHandler(target, [handler = std::move(handler)](ZEventParams& p) { handler(static_cast<Params&>(p)); });
  }

  void Fire(Params params) { Call(params, true); }
  void Fire(void* sender) {
    Params params{};
    params.sender = sender;
    Call(params, true);
  }
  /// False when nobody listens. Any thread but the audio thread.
  bool Post(ZEventProcessor& processor, Params params) {
    return Enqueue(processor, std::make_shared<Params>(std::move(params)));
  }
};

/// The queue of posted events. One order for all events; handlers run without any lock.
class ZEventProcessor {
 public:
  constexpr ZEventProcessor() = default;
  ZEventProcessor(const ZEventProcessor&) = delete;
  ZEventProcessor& operator=(const ZEventProcessor&) = delete;

  /// Delivers what was posted before the call. Re-entrant. Only the thread that owns events calls it.
  void ProcessEvents();

  /// Who is told that something was posted: the thread that runs the processor sleeps until then.
  /// Called without a lock, on the posting thread. Set before any event is posted.
  void SetWakeUp(void (*function)()) { wakeUp = function; }

 private:
  friend class ZEventBase;
  struct Queue;
  Queue* queue = nullptr;    // made by the first post; under LibraryLock
  std::atomic<void (*)()> wakeUp{nullptr};
};

extern ZEventProcessor GlobalEventProcessor;
