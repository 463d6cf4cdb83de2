#include "plugin/base/output_seam.h"

#include <algorithm>

void ZOutputSeam::Process(float* const* outputs, int channels, int frames, int fadeFrames) {
  if (frames <= 0) return;
  const Start start = next.exchange(Start::GoesOn, std::memory_order_relaxed);
  if (start == Start::Steps) left = length = std::max(fadeFrames, 1);
  if (start == Start::IsNew) left = 0;

  const int fading = std::min(left, frames);
  for (int c = 0; c < channels; c++) {
    float* const samples = outputs[c];
    if (!samples) continue;
    auto& [last, step] = states[c];
    if (start == Start::Steps) step = last - samples[0];
    for (int i = 0; i < fading; i++) {
      const float x = static_cast<float>(left - i) / static_cast<float>(length);
      samples[i] += step * x * x * (3 - 2 * x);
    }
    last = samples[frames - 1];
  }
  left -= fading;
}
