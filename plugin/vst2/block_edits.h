#pragma once

#include <atomic>
#include <functional>
#include <vector>

#include "plugin/host/host_calls.h"

namespace vst2 {

/// The user's edits on their way to hosts that record gestures on the audio thread only: each block first sends what
/// has happened since the last one. Of several values of a parameter, only the newest is sent.
class ZBlockEdits {
 public:
  /// `send` gets edits, their begins and ends, on any thread; one at a time.
  ZBlockEdits(int parameterCount, std::function<void(const ZHostCall&)> send);

  /// A begin, an edit or an end. One thread at a time.
  void Add(const ZHostCall& call);
  /// At the start of a block. Never waits, but `send` may.
  void SendInBlock();
  /// Sends the edits, without gestures, if no blocks come: a plug-in that is switched off gets none. The end of a
  /// gesture that a block has begun stays for the next block.
  void SendWithoutBlocks();
  /// Whether the user drags a parameter and no block has told the host yet. Any thread.
  bool IsUntoldDrag(int identifier) const;

 private:
  struct Parameter {
    std::atomic<float> value{0};
    std::atomic<bool> changed{false};  // since it was last sent
    std::atomic<bool> held{false};
    std::atomic<bool> begun{false};  // for the host
  };
  void SendAll(bool withGestures);

  std::vector<Parameter> parameters;
  const std::function<void(const ZHostCall&)> send;
  std::atomic<bool> hasNews{false};
  std::atomic_flag sending;
  std::atomic<uint32_t> lastBlock{0};  // in milliseconds
};

}  // namespace vst2
