// Joins the ends of two sounds: after a bypass, a preset or a block that had to stay silent, the output would step,
// which is heard as a click. Instead it goes on from its last sample, and the difference fades away.
//
//     seam.Hide();                                   // any thread: the next block may step
//     seam.Process(outputs, channels, frames, 240);  // audio thread, each block
#pragma once

#include <array>
#include <atomic>

class ZOutputSeam {
 public:
  static constexpr int MaximumChannels = 8;

  void Hide() {
    Start expected = Start::GoesOn;
    next.compare_exchange_strong(expected, Start::Steps, std::memory_order_relaxed);
  }
  /// The next block begins a new sound, which stays as it is: nothing has been heard before.
  void BeginSound() { next.store(Start::IsNew, std::memory_order_relaxed); }
  bool IsNewSound() const { return next.load(std::memory_order_relaxed) == Start::IsNew; }
  /// Null outputs are left out.
  void Process(float* const* outputs, int channels, int frames, int fadeFrames);

 private:
  enum class Start { GoesOn, Steps, IsNew };
  struct Channel {
    float last = 0, step = 0;
  };

  std::atomic<Start> next{Start::IsNew};
  std::array<Channel, MaximumChannels> states;
  int length = 1, left = 0;  // of the fade
};
