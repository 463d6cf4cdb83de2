#pragma once

#include <array>

#include "dsp/filters/moving_section.h"

/// Collects the static biquads of one channel, to run them as one cascade.
class JoinedFilters {
 public:
  /// With a `movement`, all of them run in the form that may move.
  void Begin(float* nextSamples, int nextCount, const ZAudioFilters::Movement* nextMovement = nullptr) {
    samples = nextSamples;
    count = nextCount;
    movement = nextMovement;
  }

  /// `origin`: the taps that each section comes from, or null when it rests.
  void Add(std::span<const ZAudioFilters::Filter> more, ZAudioFilters::FilterState* states,
           const ZAudioFilters::Taps* origin = nullptr) {
    for (const ZAudioFilters::Filter& section : more) {
      if (used == Size) Run();
      if (movement) {
        from[used] = origin ? *origin++ : section.taps;
        to[used] = section.taps;
      } else {
        sections[used] = section;
      }
      owners[used++] = states++;
    }
  }

  void Run() {
    for (int i = 0; i < used; i++) states[i] = *owners[i];
    if (movement)
      RunMovingCascade({from.data(), size_t(used)}, {to.data(), size_t(used)}, *movement, states, samples, samples,
                       count);
    else
      RunBiquadCascade({sections.data(), size_t(used)}, states, samples, samples, count);
    for (int i = 0; i < used; i++) *owners[i] = states[i];
    used = 0;
  }

 private:
  static constexpr int Size = 12;

  float* samples = nullptr;
  int count = 0;
  const ZAudioFilters::Movement* movement = nullptr;
  int used = 0;
  std::array<ZAudioFilters::Filter, Size> sections;
  std::array<ZAudioFilters::Taps, Size> from, to;
  std::array<ZAudioFilters::FilterState*, Size> owners;
  std::array<ZAudioFilters::FilterState, Size> states;
};
