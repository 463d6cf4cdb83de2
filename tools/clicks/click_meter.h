#pragma once

#include <array>

#include "dsp/filters/pass_filters.h"

/// Listens for clicks beside a low tone: whatever sounds above 2 kHz doesn't belong to it.
class ClickMeter {
 public:
  explicit ClickMeter(double sampleRate);

  struct Level {
    float peak = 0;    // the highest sample
    float treble = 0;  // the same of all above 2 kHz

    void Add(const Level& other);
  };
  Level Measure(const float* samples, int frames);

 private:
  ZAudioFilters::PassFilterBank filter;
  std::array<ZAudioFilters::FilterState, 10> states{};
};
