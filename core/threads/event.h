#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <vector>

#include "core/threads/lock.h"

class ZEventBase;
class ZEventProcessor;

/// Base class of every object that receives events. No event, fired or queued, ever reaches a destroyed object.
///
/// When the handlers may run on another thread than the one that destroys the object (posted events of objects that
/// live without a window), the destructor of the subclass calls DetachEvents first: once it returns, no handler runs.
class ZEventTarget {
 public:
  ZEventTarget() = default;
  /// Handlers belong to one object: a copy starts without.
  ZEventTarget(const ZEventTarget&) : ZEventTarget() {}
  ZEventTarget& operator=(const ZEventTarget&) { return *this; }
  virtual ~ZEventTarget();

  /// Unsubscribes this object from all events and waits for its handlers that are running on other threads.
  /// The caller holds no lock that such a handler may wait for.
  void DetachEvents();

 private:
  friend class ZEventBase;
  std::vector<ZEventBase*> events;  // those that name this object; under LibraryLock
};

/// What every event carries. Records of events add their fields.
struct ZEventParams {
  ZEventProcessor* processor = nullptr;  // who delivers a posted event, null when it is fired at once
  void* sender = nullptr;
};
struct ZOnNotifyParams : ZEventParams {};
template <class T>
struct ZOnItemParams : ZEventParams {
  T item{};
};

/// The untyped base of all events. Use ZEvent.
class ZEventBase {
 public:
  virtual ~ZEventBase();
  ZEventBase(const ZEventBase&) = delete;
  ZEventBase& operator=(const ZEventBase&) = delete;

  /// Removes all handlers of `target`. Any thread.
  void RemoveTarget(ZEventTarget* target);
  /// Discards the posted records that have not been delivered yet. Any thread.
  void CancelQueued();
  bool HasHandlers() const;

 protected:
  using Invoker = std::function<void(ZEventParams&)>;
  using Filter = std::function<bool(const ZEventParams&)>;

  ZEventBase();
  /// With a filter the handler gets only the records that the filter takes.
  void AddHandler(ZEventTarget* target, Invoker invoker, Filter filter = {});
  /// Calls the handlers in the order in which they were added. Each that was there at the start, and still is when its
  /// turn comes, is called once; a handler may remove others, add some, or destroy this event.
  /// Handlers added meanwhile are called too.
  void Call(ZEventParams& params);
  /// Whether a handler would get this record.
  bool IsWanted(const ZEventParams& params) const;
  /// False, and nothing queued, when no handler wants the record.
  bool Enqueue(ZEventProcessor& processor, std::shared_ptr<ZEventParams> params);

 private:
  friend class ZEventProcessor;
  friend class ZEventTarget;
  struct State;  // outlives the event while a firing runs
  /// Handlers to destroy after the lock is released: destructors of their captures may wait for another thread.
  using Removed = std::vector<std::shared_ptr<const void>>;

  void TakeHandlers(ZEventTarget* target, Removed& removed);

  std::shared_ptr<State> state;  // its fields: under LibraryLock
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
    ZEventBase::AddHandler(target,
                           [handler = std::move(handler)](ZEventParams& p) { handler(static_cast<Params&>(p)); });
  }

  void Fire(Params params) { Call(params); }
  void Fire(void* sender) {
    Params params{};
    params.sender = sender;
    Call(params);
  }
  /// False when nobody listens. Any thread but the audio thread.
  bool Post(ZEventProcessor& processor, Params params) {
    return Enqueue(processor, std::make_shared<Params>(std::move(params)));
  }
  /// Posts a record that names a processor, fires any other: handlers hand events on with it.
  void Raise(Params params) {
    if (params.processor)
      Post(*params.processor, std::move(params));
    else
      Fire(std::move(params));
  }
};

/// A synchronous event: one that is fired but never posted.
template <class Params>
using ZCallback = ZEvent<Params>;

/// The queue of posted events. One order for all events; handlers run without any lock.
class ZEventProcessor {
 public:
  constexpr ZEventProcessor() = default;
  ~ZEventProcessor();
  ZEventProcessor(const ZEventProcessor&) = delete;
  ZEventProcessor& operator=(const ZEventProcessor&) = delete;

  /// Delivers until the queue is empty, including events that handlers post meanwhile. Re-entrant.
  /// A handler's exception propagates to the caller; the next call continues after that event.
  /// Only the thread that owns the events calls it.
  void ProcessEvents();

  /// Runs `job` in its turn among the events, unless `owner` is gone by then. Any thread but the audio thread.
  void Post(ZEventTarget& owner, std::function<void()> job);
  /// The same for a job that needs no object.
  void Post(std::function<void()> job);

  /// Sets the callback that wakes the processor's thread when something is posted.
  /// It is called without a lock, on the posting thread. Null for none.
  void SetWakeUp(void (*function)()) { wakeUp = function; }

 private:
  friend class ZEventBase;
  struct Queue;

  void PostJob(ZEventTarget* owner, std::function<void()> job);

  Queue* queue = nullptr;  // made by the first post; under LibraryLock
  std::atomic<void (*)()> wakeUp{nullptr};
};

extern ZEventProcessor GlobalEventProcessor;
