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
  enum class Kind { BeginEdit, Edit, EndEdit, LatencyChanged, ResizeEditor };

  Kind kind;
  int identifier = 0;  // of an edit, its begin and end: a parameter, or ZHostInput::Bypass
  double value = 0;    // of an edit, normalized
  ZPoint size = {};    // of the editor
};

/// The queue of calls to the host, for both host formats. Calls arrive in the order in which they were sent.
///
/// Hosts record an edit only between its begin and its end, and meanwhile play no automation of that parameter. The
/// queue adds both: around all edits of a parameter in one drag, and around each edit that is made otherwise.
///
/// The GUI thread never calls the host: a host thread that waits for the GUI thread may hold the very lock that the
/// host's callback takes. While an editor is open, the host's own GUI thread empties the queue with Flush. When the
/// host does not come, a courier thread delivers instead.
class ZHostCalls final : private ZThread {
 public:
  /// How long calls wait for an idle call before the courier takes them.
  static constexpr uint32_t PatienceMilliseconds = 100;

  explicit ZHostCalls(std::function<void(const ZHostCall&)> deliver) : deliver(std::move(deliver)) {}
  ~ZHostCalls() override { Finish(); }

  /// An edit, a new latency or a new size. Any thread but the audio thread, without a lock of the plug-in. Without an
  /// open editor, threads other than the GUI thread deliver at once.
  void Send(const ZHostCall& call);
  /// The user has pressed a mouse button in an editor, or no longer holds one. As Send.
  void SetDragging(bool next);
  /// Delivers all that waits. On the host's GUI thread, which is the only one that may resize the editor.
  void Flush();

  /// An editor has opened. With `signal`, the host's run loop calls Flush whenever that is set, and calls wait for it.
  /// Without, the host is expected to call Flush by itself, many times a second.
  void StartQueueing(ReadySignal* signal = nullptr);
  /// The editor has closed. Flushes.
  void StopQueueing();
  /// Drops what waits and ends the courier; later calls are dropped too.
  void Finish();

  /// Whether a value that the host sets is merely an edit of the open editor coming back. Also on the audio thread.
  bool IsEcho(int identifier, double value) { return echoes.Take(identifier, value); }

 private:
  int Run() override;
  /// Sees to the delivery as well, which may give up `hold` meanwhile.
  void Queue(std::unique_lock<std::mutex>& hold, const std::vector<ZHostCall>& calls);
  /// Gives up `hold` during each call. Returns at once if a delivery is under way, which then takes the rest along.
  void DeliverAll(std::unique_lock<std::mutex>& hold, bool mayResize);

  const std::function<void(const ZHostCall&)> deliver;
  ZEditEchoes echoes;

  std::mutex lock;  // guards all below
  std::deque<ZHostCall> waiting;
  std::vector<int> begun;                    // parameters whose edit ends with the drag
  std::optional<ZHostCall> postponedResize;  // the courier has left it for the next Flush
  ReadySignal* runLoopSignal = nullptr;
  uint32_t lastFlush = 0;
  bool dragging = false;
  bool queueing = false;
  bool delivering = false;
  bool finished = false;
};
