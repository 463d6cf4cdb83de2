#include "dsp/biquad.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "dsp/biquad_taps.h"
#include "dsp/clones.h"
#include "dsp/vector_math.h"
#include "dsp/vector_ops.h"

// A section waits for its own last result, so one section alone leaves the processor half idle. Up to four run in one
// loop, and so do the channels of a moving section.

namespace ZAudioFilters {

namespace {

/// Transposed direct form II.
[[gnu::always_inline]] inline double Step(const Taps& taps, FilterState& state, double x) {
  const double y = taps.b0 * x + state.z1;
  state.z1 = taps.b1 * x + state.z2 - taps.a1 * y;
  state.z2 = taps.b2 * x - taps.a2 * y;
  return y;
}

/// Undefined stays undefined, so that owners notice.
[[gnu::always_inline]] inline float Finite(double x) {
  constexpr double most = std::numeric_limits<float>::max();
  x = most < x ? most : x;
  return float(x < -most ? -most : x);
}

template <int Sections>
[[gnu::always_inline]] inline void Run(const Filter* sections, FilterState* states, const float* source,
                                       float* destination, int count) {
  Taps taps[Sections];
  FilterState state[Sections];
  for (int k = 0; k < Sections; ++k) taps[k] = sections[k].taps, state[k] = states[k];
  for (int i = 0; i < count; ++i) {
    double x = source[i];
    for (int k = 0; k < Sections; ++k) x = Step(taps[k], state[k], x) + NearlyZero;
    destination[i] = Finite(x);
  }
  for (int k = 0; k < Sections; ++k) states[k] = state[k];
}

}  // namespace

BRENVIK_CLONES void RunBiquadCascade(std::span<const Filter> sections, std::span<FilterState> states,
                                     const float* source, float* destination, int count) {
  if (count <= 0) return;
  if (sections.empty() && source != destination) std::copy_n(source, count, destination);
  const Filter* section = sections.data();
  FilterState* state = states.data();
  for (size_t left = sections.size(); left > 0; source = destination) {
    const size_t now = std::min<size_t>(left, 4);
    switch (now) {
      case 1: Run<1>(section, state, source, destination, count); break;
      case 2: Run<2>(section, state, source, destination, count); break;
      case 3: Run<3>(section, state, source, destination, count); break;
      default: Run<4>(section, state, source, destination, count); break;
    }
    section += now, state += now, left -= now;
  }
}

namespace {

constexpr int BlockSize = 64;

/// The taps of every sample of a block.
struct MovingTaps {
  double b0[BlockSize], b1[BlockSize], b2[BlockSize], a1[BlockSize], a2[BlockSize];

  [[gnu::always_inline]] void Set(int i, const Taps& taps) {
    b0[i] = taps.b0, b1[i] = taps.b1, b2[i] = taps.b2, a1[i] = taps.a1, a2[i] = taps.a2;
  }
  [[gnu::always_inline]] Taps Get(int i) const { return {b0[i], b1[i], b2[i], a1[i], a2[i]}; }
};

/// `amplitudes` holds 10^(dB / 40) of each sample.
BRENVIK_CLONES void DesignMoving(const Filter& section, const float* amplitudes, MovingTaps& taps) {
  const double c = section.cosine, alpha = section.alpha;
  switch (section.type) {
    case FilterType::Peak:
      for (int i = 0; i < BlockSize; ++i) taps.Set(i, PeakTaps(c, alpha, amplitudes[i]));
      break;
    case FilterType::LowShelf:
      for (int i = 0; i < BlockSize; ++i)
        taps.Set(i, ShelfTaps<false>(c, alpha, amplitudes[i], std::sqrt(double(amplitudes[i]))));
      break;
    default:
      for (int i = 0; i < BlockSize; ++i)
        taps.Set(i, ShelfTaps<true>(c, alpha, amplitudes[i], std::sqrt(double(amplitudes[i]))));
  }
}

template <int Channels>
[[gnu::always_inline]] inline void RunMoving(const MovingTaps& taps, FilterState* const* states, size_t section,
                                             float* const* channels, int start, int count) {
  FilterState state[Channels];
  float* samples[Channels];
  for (int k = 0; k < Channels; ++k) state[k] = states[k][section], samples[k] = channels[k] + start;
  for (int i = 0; i < count; ++i)
    for (int k = 0; k < Channels; ++k) samples[k][i] = Finite(Step(taps.Get(i), state[k], samples[k][i]));
  for (int k = 0; k < Channels; ++k) states[k][section] = state[k];
}

}  // namespace

BRENVIK_CLONES void ProcessChainSections(std::span<const Filter> sections, std::span<const double> shares,
                                         std::span<FilterState* const> states, float* const* channels,
                                         const float* gain, int count) {
  constexpr float ToAmplitude = std::numbers::ln10_v<float> / 40;
  const int channelCount = int(states.size());
  for (int start = 0; start < count; start += BlockSize) {
    const int now = std::min(BlockSize, count - start);
    float amplitudes[BlockSize];
    std::fill_n(amplitudes, BlockSize, 1.0f);
    MovingTaps taps;
    for (size_t s = 0; s < sections.size(); ++s) {
      if (!HasGain(sections[s].type)) {
        for (int c = 0; c < channelCount; ++c) {
          float* samples = channels[c] + start;
          RunBiquadCascade(sections.subspan(s, 1), {states[c] + s, 1}, samples, samples, now);
        }
        continue;
      }
      if (shares[s] != 0) {
        vec::scaleCopy(amplitudes, gain + start, float(shares[s]) * ToAmplitude, now);
        vec::exp(amplitudes, now);
      }
      DesignMoving(sections[s], amplitudes, taps);
      int c = 0;
      for (; c + 2 <= channelCount; c += 2) RunMoving<2>(taps, states.data() + c, s, channels + c, start, now);
      if (c < channelCount) RunMoving<1>(taps, states.data() + c, s, channels + c, start, now);
    }
  }
}

}  // namespace ZAudioFilters
