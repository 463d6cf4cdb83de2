/*
 * Filters samples through second-order sections, either as a fixed cascade or as a chain whose
 * gains move with every sample. Both load the states into local sections, run a stretch of samples
 * and write the states back, so a signal can come in pieces. The moving chain works in blocks: for
 * one section after the other it designs the taps of each sample, then runs them over all
 * channels. Its sections without a gain go through the fixed cascade.
 */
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
// loop, and so do two channels of a moving section.

namespace ZAudioFilters {

namespace {

/// Transposed direct form II.
struct Section : FilterState {
  Section() = default;
  explicit Section(const FilterState& state) : FilterState(state) {}

  [[gnu::always_inline]] double Step(const Taps& taps, double x) {
    const double y = taps.b0 * x + z1;
    z1 = taps.b1 * x + z2 - taps.a1 * y;
    z2 = taps.b2 * x - taps.a2 * y;
    return y;
  }
  FilterState State() const { return *this; }
};

/// The same in another order, for loops with nothing else to do: what comes from the input is summed up apart, and the
/// feedback is taken off at the last moment. So a sample waits for a single operation on the one before.
class QuickSection {
 public:
  QuickSection() = default;
  explicit QuickSection(const FilterState& state) : next(state.z1), afterNext(state.z2) {}

  [[gnu::always_inline]] double Step(const Taps& taps, double x) {
    // Each output is kept with the a1 and a2 of its own step, because its feedback is taken off
    // one and two samples later, when the taps may have moved on. With the current taps the result
    // would differ from that of Section.
    const double y = taps.b0 * x + next - older.a2 * older.y - last.a1 * last.y;
    next = taps.b1 * x + afterNext;
    afterNext = taps.b2 * x;
    older = last;
    last = {y, taps.a1, taps.a2};
    return y;
  }
  // Settles the postponed feedback, which gives the z1 and z2 that Section would hold. So either
  // kind can continue from a state that the other has left.
  FilterState State() const { return {next - last.a1 * last.y - older.a2 * older.y, afterNext - last.a2 * last.y}; }

 private:
  struct Output {
    double y = 0, a1 = 0, a2 = 0;
  };
  double next = 0, afterNext = 0;
  Output last, older;
};

/// Undefined stays undefined, so that owners notice.
[[gnu::always_inline]] inline float Finite(double x) {
  constexpr double most = std::numeric_limits<float>::max();
  // Comparisons with NaN are false, so it passes both lines, while 1e39 or infinity becomes the
  // largest float.
  x = most < x ? most : x;
  return float(x < -most ? -most : x);
}

template <int Count, class Section>
[[gnu::always_inline]] inline void Run(const Filter* sections, FilterState* states, const float* source,
                                       float* destination, int count) {
  Taps taps[Count];
  Section running[Count];
  for (int k = 0; k < Count; ++k) taps[k] = sections[k].taps, running[k] = Section(states[k]);
  for (int i = 0; i < count; ++i) {
    double x = source[i];
    // Within a group the signal stays in double precision. NearlyZero goes into what is passed on,
    // not into the section's own feedback, which has already used y.
    for (int k = 0; k < Count; ++k) x = running[k].Step(taps[k], x) + NearlyZero;
    destination[i] = Finite(x);
  }
  for (int k = 0; k < Count; ++k) states[k] = running[k].State();
}

}  // namespace

// Source and destination may be the same, since each sample is read before it is written. Six
// sections run as four and then two, the second group on the output of the first, rounded to float
// in between. There must be a state for each section.
BRENVIK_CLONES void RunBiquadCascade(std::span<const Filter> sections, std::span<FilterState> states,
                                     const float* source, float* destination, int count) {
  if (count <= 0) return;
  if (sections.empty() && source != destination) std::copy_n(source, count, destination);
  const Filter* section = sections.data();
  FilterState* state = states.data();
  for (size_t left = sections.size(); left > 0; source = destination) {
    const size_t now = std::min<size_t>(left, 4);
    switch (now) {
      case 1:
        Run<1, QuickSection>(section, state, source, destination, count);
        break;
      case 2:
        Run<2, Section>(section, state, source, destination, count);
        break;
      case 3:
        Run<3, Section>(section, state, source, destination, count);
        break;
      default:
        Run<4, Section>(section, state, source, destination, count);
        break;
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
  // Only the amplitude moves within a block; the cosine and alpha stay as the section was
  // designed.
  const double c = section.cosine, alpha = section.alpha;
  switch (section.type) {
    case FilterType::Peak:
      for (int i = 0; i < BlockSize; ++i) taps.Set(i, PeakTaps(c, alpha, amplitudes[i]));
      break;
    case FilterType::LowShelf:
      for (int i = 0; i < BlockSize; ++i)
        taps.Set(i, ShelfTaps<false>(c, alpha, amplitudes[i], std::sqrt(double(amplitudes[i]))));
      break;
    // Every other type is treated as a high shelf, so callers must sort out sections without a
    // gain first.
    default:
      for (int i = 0; i < BlockSize; ++i)
        taps.Set(i, ShelfTaps<true>(c, alpha, amplitudes[i], std::sqrt(double(amplitudes[i]))));
  }
}

// Works in place on one or two channels, which share the taps but not the states: `states[k]` is
// the array of channel k, and `section` picks the entry in it.
template <int Channels>
[[gnu::always_inline]] inline void RunMoving(const MovingTaps& taps, FilterState* const* states, size_t section,
                                             float* const* channels, int start, int count) {
  QuickSection running[Channels];
  float* samples[Channels];
  for (int k = 0; k < Channels; ++k) running[k] = QuickSection(states[k][section]), samples[k] = channels[k] + start;
  for (int i = 0; i < count; ++i)
    for (int k = 0; k < Channels; ++k) samples[k][i] = Finite(running[k].Step(taps.Get(i), samples[k][i]));
  for (int k = 0; k < Channels; ++k) states[k][section] = running[k].State();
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
    // DesignMoving reads all 64 entries, however short the block. Of 100 samples the second block
    // holds 36, and its other 28 entries stay 1 instead of being undefined.
    std::fill_n(amplitudes, BlockSize, 1.0f);
    MovingTaps taps;
    for (size_t s = 0; s < sections.size(); ++s) {
      // The taps of such a section are fixed, so it runs as a cascade of one, with its own state
      // in each channel.
      if (!HasGain(sections[s].type)) {
        for (int c = 0; c < channelCount; ++c) {
          float* samples = channels[c] + start;
          RunBiquadCascade(sections.subspan(s, 1), {states[c] + s, 1}, samples, samples, now);
        }
        continue;
      }
      if (shares[s] != 0) {
        // A gain of 12 dB and a share of 0.5 make 6 dB, so the amplitude is 10^(6 / 40), about
        // 1.41.
        vec::scaleCopy(amplitudes, gain + start, float(shares[s]) * ToAmplitude, now);
        vec::exp(amplitudes, now);
      }
      DesignMoving(sections[s], amplitudes, taps);
      int c = 0;
      // Five channels run as two pairs and one alone.
      for (; c + 2 <= channelCount; c += 2) RunMoving<2>(taps, states.data() + c, s, channels + c, start, now);
      if (c < channelCount) RunMoving<1>(taps, states.data() + c, s, channels + c, start, now);
    }
  }
}

}  // namespace ZAudioFilters
