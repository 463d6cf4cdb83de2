#pragma once

#include <array>
#include <atomic>
#include <optional>
#include <vector>

namespace vst3 {

/// Settings that the host has changed in the controller and that no block has brought yet: a save in between must hold
/// them. Hosts also tell the controller, late, what they had from their song or from the plug-in itself. Such an echo
/// is known by its value, and changes nothing.
///
/// Any thread; nothing waits, and nothing but the constructor allocates.
class ZControllerEdits {
 public:
  explicit ZControllerEdits(int count) : edits(count) {}

  /// The host gives a value to the controller. Others than 0..1 are refused.
  bool Set(int parameter, double value);
  /// The value that the host set since the last block, if any.
  std::optional<double> Find(int parameter) const;

  /// The plug-in has this value now, from a block or by itself. An echo may follow.
  void Override(int parameter, double value);
  /// A block or a state has come: all older edits are in it, or past.
  void OverrideAll() { time++; }

 private:
  struct Edit {
    uint32_t time = 0;  // 0: none
    float value = 0;
  };
  struct Echo {
    int parameter = -1;
    float value = 0;
  };
  bool TakeEcho(int parameter, float value);

  std::vector<std::atomic<Edit>> edits;
  std::atomic<uint32_t> time{1};
  // The newest values that may come back: those of some tenths of a second, however fast the host automates.
  std::array<std::atomic<Echo>, 1024> echoes;
  std::atomic<uint32_t> nextEcho{0};
};

}  // namespace vst3
