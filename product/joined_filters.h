#pragma once

#include <array>

#include "dsp/filters/biquad.h"

/// Collects the static biquads of one channel, to run them as one cascade.
class JoinedFilters {
 public:
  void Begin(float* nextSamples, int nextCount) {
    samples = nextSamples;
    count = nextCount;
  }

  void Add(std::span<const ZAudioFilters::Filter> more, ZAudioFilters::FilterState* states) {
    for (const ZAudioFilters::Filter& section : more) {
      if (used == Size) Run();
      sections[used] = section;
      owners[used++] = states++;
    }
  }

  void Run() {
    std::array<ZAudioFilters::FilterState, Size> states;
    for (int i = 0; i < used; i++) states[i] = *owners[i];
    RunBiquadCascade({sections.data(), size_t(used)}, states, samples, samples, count);
    for (int i = 0; i < used; i++) *owners[i] = states[i];
    used = 0;
  }

 private:
  static constexpr int Size = 12;

  float* samples = nullptr;
  int count = 0;
  int used = 0;
  std::array<ZAudioFilters::Filter, Size> sections;
  std::array<ZAudioFilters::FilterState*, Size> owners;
};
