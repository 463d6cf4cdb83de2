#include "tools/clicks/click_meter.h"

#include <algorithm>
#include <vector>

#include "dsp/math/vector_ops.h"

ClickMeter::ClickMeter(double sampleRate) {
  // What this leaves of a tone of 150 Hz is below the precision of the samples.
  constexpr double Lowest = 2000;
  ZAudioFilters::DesignHighPass(filter, Lowest, sampleRate, ZAudioFilters::HighPassType::HP48);
}

void ClickMeter::Level::Add(const Level& other) {
  peak = std::max(peak, other.peak);
  treble = std::max(treble, other.treble);
}

ClickMeter::Level ClickMeter::Measure(const float* samples, int frames) {
  std::vector<float> treble(frames);
  ZAudioFilters::RunBiquadCascade(filter.Sections(), states, samples, treble.data(), frames);
  return {vec::maxAbs(samples, frames), vec::maxAbs(treble.data(), frames)};
}
