/*
 * While the sound goes on, Process merely keeps the newest samples of each channel in a ring. Once
 * a step is announced, it teaches the prediction from that ring and blends the foretold sound into
 * the new one, over as many pieces as the fade needs. Other threads touch nothing but `next`.
 */
#include "plugin/base/output_seam.h"

#include <algorithm>

namespace {

/// What the old sound is foretold from.
int HeardFrames(double rate) {
  constexpr double Seconds = 0.02;
  return std::clamp(static_cast<int>(rate * Seconds), 1, ZLinearPrediction::MaximumSamples);
}

}  // namespace

void ZOutputSeam::Process(float* const* outputs, int offset, int frames, double rate) {
  if (frames <= 0) return;
  // Taken and reset in one go: a Hide that comes later counts for the next piece.
  const Start start = next.exchange(Start::GoesOn, std::memory_order_relaxed);
  if (start == Start::Steps) left = length = std::max(static_cast<int>(FadeSeconds * rate), 1);
  if (start == Start::IsNew) left = 0;

  const int fading = std::min(left, frames);
  for (size_t c = 0; c < channels.size(); c++) {
    if (!outputs[c]) continue;
    Channel& channel = channels[c];
    float* const samples = outputs[c] + offset;
    if (start == Start::IsNew) channel.Forget();
    // A change within a fade goes on from what is heard of it.
    if (start == Start::Steps) channel.Foretell(HeardFrames(rate));
    for (int i = 0; i < fading; i++) {
      // At 48000 Hz the fade has 240 frames: the first is wholly the old sound, the one with 120
      // left is half of each.
      const float share = ShareOf(static_cast<float>(left - i) / static_cast<float>(length));
      samples[i] += (channel.old.Next() - samples[i]) * share;
    }
    channel.Remember(samples, frames);
  }
  left -= fading;
}

void ZOutputSeam::Channel::Forget() {
  std::ranges::fill(heard, 0.f);
}

void ZOutputSeam::Channel::Foretell(int count) {
  // Puts the oldest sample first, so that the newest `count` lie in one run at the end.
  std::ranges::rotate(heard, heard.begin() + position);
  position = 0;
  old.Learn(heard.data() + heard.size() - count, count);
}

void ZOutputSeam::Channel::Remember(const float* samples, int count) {
  const int size = static_cast<int>(heard.size());
  if (count > size) samples += count - size;
  count = std::min(count, size);
  const int first = std::min(count, size - position);
  std::copy_n(samples, first, heard.begin() + position);
  std::copy_n(samples + first, count - first, heard.begin());
  position = (position + count) % size;
}
