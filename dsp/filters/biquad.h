#pragma once

#include <array>
#include <span>

#include "dsp/filters/filter_types.h"

/// Biquads (second-order IIR sections) and the loops that run them. Their design is in dsp/filters/biquad_design.h.
namespace ZAudioFilters {

/// True for the types whose gain changes the filter.
constexpr bool HasGain(FilterType type) {
  return type <= FilterType::HighShelf;
}

/// y[n] = b0 x[n] + b1 x[n-1] + b2 x[n-2] - a1 y[n-1] - a2 y[n-2]
struct Taps {
  double b0 = 1, b1 = 0, b2 = 0, a1 = 0, a2 = 0;
};

/// One biquad: its coefficients (taps) and the parameters they were designed from. The default is a pass-through.
struct Filter {
  Taps taps;
  FilterType type = FilterType::Peak;
  double gain = 0;       // dB
  double frequency = 0;  // Hz, as requested; the design clamps it below Nyquist
  double sampleRate = 0;
  double Q = 0;
  double cosine = 1;  // of the angular frequency
  double alpha = 0;   // sine / (2 Q)
};

/// The filter state of one biquad for one channel; assign {} to clear it. The loops here need z1 and z2. Last input and
/// output tell a section that begins to move (dsp/filters/moving_section.h) what it has heard.
struct FilterState {
  double z1 = 0, z2 = 0;
  double x = 0, y = 0;
};

/// A biquad of a cascade for one or two channels, wherever its taps and states are.
struct CascadeSection {
  const Taps* taps;
  std::array<FilterState*, 2> states;
};

/// Runs one or two channels through the same cascade of biquads. Two take hardly longer than one. A destination may be
/// the source. Without sections the samples are copied. Finite input never gives infinite output.
void RunBiquadCascade(std::span<const CascadeSection> sections, const float* const* sources, float* const* destinations,
                      int channelCount, int count);
/// The same for states that stand together: each channel has at least one entry per section.
void RunBiquadCascade(std::span<const Filter> sections, std::array<FilterState*, 2> states, const float* const* sources,
                      float* const* destinations, int channelCount, int count);
/// And for one channel.
inline void RunBiquadCascade(std::span<const Filter> sections, std::span<FilterState> states, const float* source,
                             float* destination, int count) {
  RunBiquadCascade(sections, {states.data()}, &source, &destination, 1, count);
}

}  // namespace ZAudioFilters
