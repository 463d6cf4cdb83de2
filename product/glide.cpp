#include "product/glide.h"

#include <algorithm>
#include <cmath>
#include <numeric>

GlideTicks::GlideTicks(double sampleRate) {
  // Whole multiples of the modulators' steps.
  frames = 32 * std::clamp(static_cast<int>(std::lround(sampleRate / 48000)), 1, 1024);
  average = std::clamp(static_cast<int>(std::lround(0.005 * sampleRate / frames)), 1, Glide::Longest);
}

void Glide::Jump(double next) {
  value = next;
  isResting = true;
}

double Glide::Move(double target, int length) {
  if (isResting) {
    targets.fill(value);
    means.fill(value);
    isResting = false;
    place = quietTicks = 0;
  }
  const int last = (place + length - 1) % length;
  quietTicks = target == targets[last] ? quietTicks + 1 : 0;
  const auto mean = [length](const auto& values) {
    return std::accumulate(values.begin(), values.begin() + length, 0.0) / length;
  };
  targets[place] = target;
  means[place] = mean(targets);
  place = (place + 1) % length;
  if (quietTicks >= 2 * length - 2) {
    Jump(target);  // exactly
  } else {
    value = mean(means);
  }
  return value;
}
