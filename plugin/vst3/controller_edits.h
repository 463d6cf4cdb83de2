#pragma once

#include <atomic>
#include <optional>
#include <vector>

#include "plugin/host/edit_echoes.h"

namespace vst3 {

/// Settings that the host has changed in the controller and that no block has brought yet: a save in between must hold
/// them. Hosts also tell the controller, late, what they had from their song or from the plug-in itself. Such an echo
/// is known by its value, and changes nothing.
///
/// Any thread; nothing waits, and nothing but the constructor allocates.
class ZControllerEdits {
 public:
  explicit ZControllerEdits(int count) : edits(count), echoes(count) {}

  /// The host gives a value to the controller. Others than 0..1 are refused.
  bool Set(int parameter, double value);
  /// The value that the host set since the last block, if any, unless the plug-in has taken it already.
  std::optional<double> Find(int parameter) const;
  /// The plug-in has taken this value from here, because no block has brought it. A newer one stays.
  void MarkTaken(int parameter, double value);

  /// The plug-in has this value now, from a block or by itself. An echo may follow.
  void Override(int parameter, double value);
  /// A block or a state has come: all older edits are in it, or past.
  void OverrideAll() { time++; }

 private:
  struct Edit {
    uint32_t time = 0;  // 0: none; 1: taken by the plug-in
    float value = 0;
  };
  bool TakeEcho(int parameter, float value);

  std::vector<std::atomic<Edit>> edits;
  std::atomic<uint32_t> time{2};
  ZSentValues echoes;  // the newest values that may come back
};

}  // namespace vst3
