/*
 * Brings calls to the host in order, from a queue that one lock guards. Send, SendBareEdit and
 * SetDragging build the calls, and Queue leaves them to Flush, wakes the courier in Run, or
 * delivers on the caller's own thread. Each way ends in DeliverAll, where the `delivering` flag
 * lets one thread at a time empty the queue. The lock is given up during each call to the host, so
 * the members must be consistent before Queue or DeliverAll is entered.
 */
#include "plugin/host/host_calls.h"

#include "core/threads/event_thread.h"
#include "platform/clock.h"
#include "platform/ready_signal.h"
#include "plugin/base/guarded.h"

using Kind = ZHostCall::Kind;

void ZHostCalls::Send(const ZHostCall& call) {
  std::unique_lock hold(lock);
  if (waiting.empty()) waitingSince = GetMilliseconds();
  // Such a call removes a waiting one of its kind and identifier and goes to the end of the queue,
  // not to the old place. With `spacing`, the values 0.2 and 0.7 for one parameter leave only 0.7.
  if (call.kind != Kind::Edit || spacing) {
    std::erase_if(waiting, [&](const ZHostCall& older) {
      return older.kind == call.kind && older.identifier == call.identifier;
    });
    if (call.kind == Kind::Edit && dragging) echoes.BeginDrag(call.identifier);
    return Queue(hold, {call});
  }
  if (delivery == Delivery::FlushOnly && ReplaceWaiting(call)) return;
  if (IsHeld(call.identifier)) return Queue(hold, {call});
  const ZHostCall begin{Kind::BeginEdit, call.identifier}, end{Kind::EndEdit, call.identifier};
  if (!dragging) return Queue(hold, {begin, call, end});
  BeginDrag(call.identifier);
  Queue(hold, {begin, call});
}

void ZHostCalls::SendBareEdit(int identifier, double value) {
  if (spacing) return Send({Kind::Edit, identifier, value});
  std::unique_lock hold(lock);
  Queue(hold, {{Kind::Edit, identifier, value}});
}

void ZHostCalls::BeginDrag(int identifier) {
  begun.push_back(identifier);
  echoes.BeginDrag(identifier);
}

bool ZHostCalls::ReplaceWaiting(const ZHostCall& edit) {
  const auto isOfParameter = [&](const ZHostCall& call, Kind kind) {
    return call.kind == kind && call.identifier == edit.identifier;
  };
  auto place = waiting.end();
  while (place != waiting.begin() && !isOfParameter(*std::prev(place), Kind::Edit)) --place;
  if (place == waiting.begin()) return false;
  std::prev(place)->value = edit.value;
  if (dragging && !IsHeld(edit.identifier)) {
    // The waiting gesture goes on until the drag ends.
    waiting.erase(
        std::find_if(place, waiting.end(), [&](const auto& call) { return isOfParameter(call, Kind::EndEdit); }));
    BeginDrag(edit.identifier);
  }
  return true;
}

void ZHostCalls::SetDragging(bool next) {
  std::unique_lock hold(lock);
  dragging = next;
  if (next || begun.empty()) return;
  std::vector<ZHostCall> ends;
  // `begun` is emptied before Queue can give up the lock, so an edit sent meanwhile gets a gesture
  // of its own.
  for (const int identifier : std::exchange(begun, {})) ends.push_back({Kind::EndEdit, identifier});
  Queue(hold, ends);
}

void ZHostCalls::Queue(std::unique_lock<std::mutex>& hold, const std::vector<ZHostCall>& calls) {
  if (finished) return;
  waiting.insert(waiting.end(), calls.begin(), calls.end());
  if (runLoopSignal) runLoopSignal->Set();
  if (!HasCourier()) return;
  if (queueing || spacing || IsEventThread()) {
    Resume();
    WakeUp();
  } else {
    DeliverAll(hold, false);
  }
}

void ZHostCalls::Flush() {
  std::unique_lock hold(lock);
  const auto isEdit = [](const ZHostCall& call) { return call.kind == Kind::Edit; };
  // Returning here leaves the signal set and the resize postponed. With a spacing of 125 and the
  // last flush at 1000, edits alone still wait at 1100, while a latency change among them lets all
  // go at once.
  if (GetMilliseconds() - lastFlush < spacing && std::ranges::all_of(waiting, isEdit)) return;
  lastFlush = GetMilliseconds();
  hostIsAway = false;
  if (runLoopSignal) runLoopSignal->Clear();
  // In front, so that a resize sent later has the last word.
  if (const auto resize = std::exchange(postponedResize, std::nullopt)) waiting.push_front(*resize);
  DeliverAll(hold, true);
}

void ZHostCalls::StartQueueing(ReadySignal* signal) {
  std::unique_lock hold(lock);
  queueing = true;
  runLoopSignal = signal;
  lastFlush = waitingSince = GetMilliseconds();
  hostIsAway = false;
  if (!waiting.empty()) Queue(hold, {});
}

void ZHostCalls::StopQueueing() {
  std::unique_lock hold(lock);
  // Cleared before DeliverAll, which would otherwise put a waiting resize aside for Flush instead
  // of dropping it.
  queueing = false;
  postponedResize.reset();
  runLoopSignal = nullptr;
  DeliverAll(hold, false);
}

void ZHostCalls::Finish() {
  {
    const std::lock_guard hold(lock);
    finished = true;
    waiting.clear();
  }
  // Outside the lock, because Run takes it and could not end while this thread held it.
  Join();
}

int ZHostCalls::Run() {
  while (!IsStopRequested()) {
    uint32_t pause = NoTimeout;
    if (std::unique_lock hold(lock); !waiting.empty() && HasCourier()) {
      const uint32_t patience = std::max(spacing, queueing && !hostIsAway ? HostPatienceMilliseconds : 0);
      // With a spacing of 125 and no editor, a delivery 40 ms ago gives a pause of 85 ms.
      const uint32_t waited = GetMilliseconds() - (runLoopSignal ? waitingSince : lastFlush);
      if (waited < patience) {
        pause = patience - waited;
      } else {
        if (!queueing) lastFlush = GetMilliseconds();
        hostIsAway = true;
        DeliverAll(hold, false);
      }
    }
    Wait(pause);
  }
  return 0;
}

void ZHostCalls::DeliverAll(std::unique_lock<std::mutex>& hold, bool mayResize) {
  // The thread under way looks at `waiting` once more under the lock before it clears the flag, so
  // it finds what was queued here.
  if (std::exchange(delivering, true)) return;
  while (!waiting.empty()) {
    const ZHostCall call = waiting.front();
    waiting.pop_front();
    if (call.kind == Kind::ResizeEditor) {
      // A host that was merely busy would otherwise leave the editor cut off.
      postponedResize = !mayResize && queueing ? std::optional(call) : std::nullopt;
      if (!mayResize) continue;
    }
    // Comes before the call, since the host may send the value back while the call is still
    // running.
    if (call.kind == Kind::Edit) echoes.Expect(call.identifier, call.value);
    hold.unlock();
    Guarded([&] { deliver(call); });
    hold.lock();
  }
  delivering = false;
}
