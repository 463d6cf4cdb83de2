#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "dsp/filters/moving_section.h"

/// Collects static biquads, to run them as one cascade over one channel or two.
class JoinedFilters {
 public:
  /// With a `movement`, all of them run in the form that may move.
  void Begin(float* const* nextChannels, int nextChannelCount, int nextCount,
             const ZAudioFilters::Movement* nextMovement = nullptr) {
    std::copy_n(nextChannels, nextChannelCount, channels.begin());
    channelCount = nextChannelCount;
    count = nextCount;
    movement = nextMovement;
  }

  /// `states`: those of each channel. `origin`: the taps that each section comes from, or null when it rests.
  void Add(std::span<const ZAudioFilters::Filter> more, std::array<ZAudioFilters::FilterState*, 2> states,
           const ZAudioFilters::Taps* origin = nullptr) {
    for (const ZAudioFilters::Filter& section : more) {
      if (used == Size) Run();
      origins[used] = origin ? origin++ : &section.taps;
      sections[used++] = {&section.taps, states};
      for (int c = 0; c < channelCount; c++) states[c]++;
    }
  }

  void Run() {
    if (!movement)
      ZAudioFilters::RunBiquadCascade({sections.data(), size_t(used)}, channels.data(), channels.data(), channelCount,
                                      count);
    else
      for (int c = 0; c < channelCount; c++) Move(c);
    used = 0;
  }

 private:
  static constexpr int Size = 12;

  void Move(int c) {
    std::array<ZAudioFilters::Taps, Size> from, to;
    std::array<ZAudioFilters::FilterState, Size> states;
    for (int i = 0; i < used; i++) {
      from[i] = *origins[i];
      to[i] = *sections[i].taps;
      states[i] = *sections[i].states[c];
    }
    const size_t length = used;
    RunMovingCascade({from.data(), length}, {to.data(), length}, *movement, states, channels[c], channels[c], count);
    for (int i = 0; i < used; i++) *sections[i].states[c] = states[i];
  }

  std::array<float*, 2> channels{};
  int channelCount = 0, count = 0;
  const ZAudioFilters::Movement* movement = nullptr;
  int used = 0;
  std::array<ZAudioFilters::CascadeSection, Size> sections;
  std::array<const ZAudioFilters::Taps*, Size> origins;
};
