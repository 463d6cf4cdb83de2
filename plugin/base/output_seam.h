// Joins two sounds. Where an effect begins anew or a block had to stay silent, the sound would step, which is heard as
// a click. Instead the old sound goes on for 5 ms, foretold from what was heard of it, and fades over to the new one.
//
//     seam.Hide();                                              // any thread: the next piece may step
//     seam.Process(outputs, offset, frames, 48000);             // audio thread, each piece
#pragma once

#include <atomic>
#include <vector>

#include "dsp/levels/linear_prediction.h"

class ZOutputSeam {
 public:
  static constexpr double FadeSeconds = 0.005;
  /// How much of the old sound is heard when `left` of its fade, 1 to 0, is left.
  static float ShareOf(float left) { return left * left * (3 - 2 * left); }

  /// Allocates what the channels need.
  void SetChannels(int count) { channels.resize(count); }
  void Hide() {
    Start expected = Start::GoesOn;
    next.compare_exchange_strong(expected, Start::Steps, std::memory_order_relaxed);
  }
  /// The next piece begins a new sound, which stays as it is: nothing has been heard before.
  void BeginSound() { next.store(Start::IsNew, std::memory_order_relaxed); }
  bool IsNewSound() const { return next.load(std::memory_order_relaxed) == Start::IsNew; }
  /// The samples from `offset` on; null outputs are left out.
  void Process(float* const* outputs, int offset, int frames, double rate);

 private:
  enum class Start { GoesOn, Steps, IsNew };

  struct Channel {
    std::vector<float> heard = std::vector<float>(ZLinearPrediction::MaximumSamples);  // a ring of the newest samples
    int position = 0;                                                                  // of the oldest
    ZLinearPrediction old;                                                             // goes on while it fades

    void Forget();
    void Foretell(int count);
    void Remember(const float* samples, int count);
  };

  std::atomic<Start> next{Start::IsNew};
  std::vector<Channel> channels;
  int length = 1, left = 0;  // of the fade
};
