#pragma once

#include <array>
#include <atomic>
#include <cstdint>

/// Recognizes the user's own edits when the host hands them back. Hosts do that a block or more later, when a drag has
/// moved on: taking such an echo would pull the parameter back, audibly and visibly. Lock-free.
class ZEditEchoes {
 public:
  /// An edit that has not come back within this time is no longer expected.
  static constexpr uint16_t LifetimeMilliseconds = 500;

  /// The host is being told of this edit. One thread at a time.
  void Expect(int identifier, double value);
  /// Whether a value from the host is an expected echo. Any other value means that the host has taken the parameter
  /// over, and ends the wait for its echoes. Any thread, including the audio thread.
  bool Take(int identifier, double value);

 private:
  struct Echo {
    int16_t identifier = -1;
    uint16_t time = 0;  // the low bits of GetMilliseconds
    float value = 0;
  };

  std::array<std::atomic<Echo>, 256> echoes;  // a ring
  std::atomic<uint32_t> count{0};
  std::atomic<uint32_t> lastTime{0};
};
