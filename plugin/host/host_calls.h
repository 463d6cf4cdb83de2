#pragma once

#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <vector>

#include "core/base/geometry.h"
#include "core/threads/thread.h"
#include "plugin/host/edit_echoes.h"

class ReadySignal;

/// One notification to the host.
struct ZHostCall {
  enum class Kind {
    BeginEdit,
    Edit,
    EndEdit,
    StateChanged,  // something that the host has no parameter for: it has to be saved
    LatencyChanged,
    ResizeEditor
  };

  Kind kind;
  int identifier = 0;  // of an edit, its begin and end: a parameter, or ZHostInput::Bypass
  double value = 0;    // of an edit, normalized
  ZPoint size = {};    // of the editor
};

/// The queue of calls to the host, for both host formats. Calls arrive in the order in which they were sent, but for
/// edits whose place newer ones have taken.
///
/// The user's edits come as gestures: a begin, all edits of a parameter in one drag or a single other one, and an end.
/// Ardour records nothing else in touch and latch mode, and plays no automation of the parameter until the end. Other
/// hosts record edits without a begin and an end, too.
///
/// The GUI thread never calls the host: a host thread that waits for the GUI thread may hold the very lock that the
/// host's callback takes. While an editor is open, the host's own GUI thread empties the queue with Flush. Some hosts
/// come only ten times a second, and ignore edits that reach them on any other thread. When the host does not come
/// within HostPatienceMilliseconds, a courier thread delivers instead, unless the interface allows calls on the host's
/// thread only. Hosts with `spacing` take them on any thread while an editor is open.
class ZHostCalls final : private ZThread {
 public:
  enum class Delivery {
    AnyThread,
    /// All calls wait for Flush, with and without an editor; with `spacing`, only without. Since that may take hours, a
    /// newer edit takes the place of a waiting one of the same parameter.
    FlushOnly,
  };

  ZHostCalls(int parameterCount, std::function<void(const ZHostCall&)> deliver, Delivery delivery = Delivery::AnyThread)
      : deliver(std::move(deliver)), delivery(delivery), echoes(parameterCount) {}
  ~ZHostCalls() override { Finish(); }

  /// For hosts that lose edits which follow each other closely: the least time between them, in milliseconds.
  /// Such a host gets only the newest value of each parameter, and no gestures. Set before the first call.
  uint32_t spacing = 0;

  /// An edit, a new state, latency or size. Any thread but the audio thread, without a lock of the plug-in. Without an
  /// open editor, threads other than the GUI thread deliver at once if any thread may, and `spacing` is 0.
  void Send(const ZHostCall& call);
  /// An edit that nobody makes by hand, such as a modulator's: without begin and end. As Send.
  void SendBareEdit(int identifier, double value);
  /// The user has pressed a mouse button in an editor, or no longer holds one. As Send.
  void SetDragging(bool next);
  /// Delivers all that waits. On the host's GUI thread, which is the only one that may resize the editor.
  void Flush();

  /// An editor has opened. With `signal`, the host's run loop calls Flush whenever that is set, and calls wait for it.
  /// Without, the host is expected to call Flush by itself.
  void StartQueueing(ReadySignal* signal = nullptr);
  /// The editor has closed. Flushes.
  void StopQueueing();
  /// Drops what waits and ends the courier; later calls are dropped too.
  void Finish();

  /// Whether a value that the host sets is merely an edit of ours coming back, or automation from before it heard that
  /// the user drags the parameter. Also on the audio thread.
  bool IsOutdated(int identifier, double value) { return echoes.Take(identifier, value); }

 private:
  int Run() override;
  /// Whether calls may be made on another thread than the host's.
  bool HasCourier() const { return runLoopSignal ? spacing > 0 : delivery == Delivery::AnyThread; }
  bool IsHeld(int identifier) const { return std::ranges::find(begun, identifier) != begun.end(); }
  void BeginDrag(int identifier);
  /// False when no edit of the parameter waits.
  bool ReplaceWaiting(const ZHostCall& edit);
  /// Sees to the delivery as well, which may give up `hold` meanwhile.
  void Queue(std::unique_lock<std::mutex>& hold, const std::vector<ZHostCall>& calls);
  /// Gives up `hold` during each call. Returns at once if a delivery is under way, which then takes the rest along.
  void DeliverAll(std::unique_lock<std::mutex>& hold, bool mayResize);

  const std::function<void(const ZHostCall&)> deliver;
  const Delivery delivery;
  ZEditEchoes echoes;

  std::mutex lock;  // guards all below
  std::deque<ZHostCall> waiting;
  std::vector<int> begun;                    // parameters whose edit ends with the drag
  std::optional<ZHostCall> postponedResize;  // the courier has left it for the next Flush
  ReadySignal* runLoopSignal = nullptr;
  uint32_t lastFlush = 0;
  uint32_t waitingSince = 0;  // the first call
  bool hostIsAway = false;    // the courier has had to deliver, and Flush hasn't come since
  bool dragging = false;
  bool queueing = false;
  bool delivering = false;
  bool finished = false;
};
