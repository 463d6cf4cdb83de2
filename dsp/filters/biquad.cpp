#include "dsp/filters/biquad.h"

#include <algorithm>
#include <cmath>

#include "dsp/filters/to_sample.h"
#include "dsp/math/clones.h"
#include "dsp/math/lanes.h"
#include "dsp/math/vector_ops.h"

// A section waits for its own last result, so one section alone leaves the processor idle most of the time. Chains
// therefore run side by side: section k works on sample t - k while the first one takes sample t. Four sections fill a
// vector, and several vectors take hardly longer than one: those of up to 12 sections, and of two channels. While the
// chain fills at the start of a block and empties at its end, only the vectors that have work run. These loops are not
// unrolled: what a short block runs nearly fills the instruction cache, so that longer code takes more time.

namespace ZAudioFilters {

namespace {

constexpr size_t MostAtOnce = 12;  // sections

/// Transposed direct form II, in another order: what comes from the input is summed up apart, and the feedback is taken
/// off at the last moment. So a sample waits for a single operation on the one before. A value holds one channel or
/// two.
template <class Value>
class Section {
 public:
  Section(const Value& z1, const Value& z2) : next(z1), afterNext(z2) {}

  [[gnu::always_inline]] Value Step(const Taps& taps, const Value& x) {
    const Value y = taps.b0 * x + next - older.a2 * older.y - last.a1 * last.y;
    next = taps.b1 * x + afterNext;
    afterNext = taps.b2 * x;
    older = last;
    last = {y, taps.a1, taps.a2};
    return y;
  }
  [[gnu::always_inline]] Value Z1() const { return next - last.a1 * last.y - older.a2 * older.y; }
  [[gnu::always_inline]] Value Z2() const { return afterNext - last.a2 * last.y; }
  [[gnu::always_inline]] Value Y() const { return last.y; }

 private:
  struct Output {
    Value y = {};
    double a1 = 0, a2 = 0;
  };
  Value next, afterNext;
  Output last, older;
};

[[gnu::always_inline]] inline void RunOne(const CascadeSection& section, const float* source, float* destination,
                                          int count) {
  const Taps taps = *section.taps;
  FilterState& state = *section.states[0];
  Section<double> running(state.z1, state.z2);
  const double lastInput = source[count - 1];
  for (int i = 0; i < count; ++i) destination[i] = ToSample(running.Step(taps, source[i]));
  state = {running.Z1(), running.Z2(), lastInput, running.Y()};
}

[[gnu::always_inline]] inline void RunPair(const CascadeSection& section, const float* const* sources,
                                           float* const* destinations, int count) {
  using lanes::Double2;
  const Taps taps = *section.taps;
  FilterState &left = *section.states[0], &right = *section.states[1];
  Section<Double2> running(Double2{left.z1, right.z1}, Double2{left.z2, right.z2});
  const double lastInputs[] = {sources[0][count - 1], sources[1][count - 1]};
  for (int i = 0; i < count; ++i)
    ToSamples(running.Step(taps, Double2{sources[0][i], sources[1][i]}), destinations[0][i], destinations[1][i]);
  const Double2 z1 = running.Z1(), z2 = running.Z2(), y = running.Y();
  left = {z1[0], z2[0], lastInputs[0], y[0]};
  right = {z1[1], z2[1], lastInputs[1], y[1]};
}

/// Up to 4 * Vectors sections.
template <int Vectors, int Channels>
[[gnu::always_inline]] inline void RunSideBySide(const CascadeSection* sections, int sectionCount,
                                                 const float* const* sources, float* const* destinations, int count) {
  using lanes::Double4;
  using Index4 = int64_t __attribute__((vector_size(32)));
  constexpr int Lanes = 4 * Vectors;
  // Lanes without a section hand on what they get.
  static constexpr Taps passThrough;
  static constexpr FilterState silent;
  const Taps* taps[Lanes];
  const FilterState* states[Channels][Lanes];
  for (int k = 0; k < Lanes; ++k) {
    taps[k] = k < sectionCount ? sections[k].taps : &passThrough;
    for (int c = 0; c < Channels; ++c) states[c][k] = k < sectionCount ? sections[k].states[c] : &silent;
  }
  const auto gather = [](const auto* const* items, double std::remove_cvref_t<decltype(**items)>::*field)
                          BRENVIK_INLINED {
                            return Double4{items[0]->*field, items[1]->*field, items[2]->*field, items[3]->*field};
                          };
  Double4 b0[Vectors], b1[Vectors], b2[Vectors], a1[Vectors], a2[Vectors];
  Double4 z1[Channels][Vectors], z2[Channels][Vectors], y[Channels][Vectors];
  double lastInputs[Channels];
#pragma GCC unroll 3
  for (int v = 0; v < Vectors; ++v) {
    const Taps* const* const four = taps + 4 * v;
    b0[v] = gather(four, &Taps::b0), b1[v] = gather(four, &Taps::b1), b2[v] = gather(four, &Taps::b2);
    a1[v] = gather(four, &Taps::a1), a2[v] = gather(four, &Taps::a2);
    for (int c = 0; c < Channels; ++c) {
      z1[c][v] = gather(states[c] + 4 * v, &FilterState::z1), z2[c][v] = gather(states[c] + 4 * v, &FilterState::z2);
      y[c][v] = Double4{};
    }
  }
  for (int c = 0; c < Channels; ++c) lastInputs[c] = sources[c][count - 1];

  // One sample for the vectors `first` to `last`. Lanes that have no sample yet, or no more, keep what they hold: those
  // of the last vector while the chain fills, of the first one while it empties, and of any in a block that is too
  // short to fill it.
  enum class Phase { Fills, Full, Empties, Short };
  const auto step = [&](Phase phase, int t, int first, int last) BRENVIK_INLINED {
    const bool hasInput = phase == Phase::Short ? t < count : phase != Phase::Empties;
    Double4 before[Channels];
    for (int c = 0; c < Channels; ++c)
      before[c] = first > 0 ? y[c][first - 1] : Double4{} + (hasInput ? double(sources[c][t]) : 0.0);
#pragma GCC unroll 3
    for (int v = first; v <= last; ++v) {
      const Index4 lane = Index4{0, 1, 2, 3} + 4 * v;
      const bool mayBeEarly = phase == Phase::Short || (phase == Phase::Fills && v == last);
      const bool mayBeDone = phase == Phase::Short || (phase == Phase::Empties && v == first);
      const auto take = [&](Double4& held, const Double4& next) BRENVIK_INLINED {
        Double4 taken = next;
        if (mayBeEarly) taken = lane > t ? held : taken;
        if (mayBeDone) taken = lane > t - count ? taken : held;
        held = taken;
      };
      for (int c = 0; c < Channels; ++c) {
        const Double4 x = __builtin_shufflevector(before[c], y[c][v], 3, 4, 5, 6);
        before[c] = y[c][v];
        const Double4 next = b0[v] * x + z1[c][v];
        const Double4 next2 = b2[v] * x - a2[v] * next, next1 = b1[v] * x + z2[c][v] - a1[v] * next;
        take(y[c][v], next);
        take(z1[c][v], next1);
        take(z2[c][v], next2);
      }
    }
  };
  const auto putOut = [&](int t) BRENVIK_INLINED {
    for (int c = 0; c < Channels; ++c) destinations[c][t - (Lanes - 1)] = ToSample(y[c][Vectors - 1][3]);
  };
  int t = 0;
  if (count < Lanes) {
    for (; t < count + Lanes - 1; ++t) {
      step(Phase::Short, t, 0, Vectors - 1);
      if (t >= Lanes - 1) putOut(t);
    }
  } else {
#pragma GCC unroll 3
    for (int v = 0; v < Vectors; ++v) {
      const int end = v + 1 < Vectors ? 4 * v + 4 : Lanes - 1;
#pragma GCC unroll 1
      for (; t < end; ++t) step(Phase::Fills, t, 0, v);
    }
    for (; t < count; ++t) {
      step(Phase::Full, t, 0, Vectors - 1);
      putOut(t);
    }
#pragma GCC unroll 3
    for (int v = 0; v < Vectors; ++v)
#pragma GCC unroll 1
      for (; t < count + 4 * v + 3; ++t) {
        step(Phase::Empties, t, v, Vectors - 1);
        putOut(t);
      }
  }
  for (int c = 0; c < Channels; ++c) {
    double input = lastInputs[c];
    for (int k = 0; k < sectionCount; ++k) {
      const double output = y[c][k / 4][k % 4];
      *sections[k].states[c] = {z1[c][k / 4][k % 4], z2[c][k / 4][k % 4], input, output};
      input = output;
    }
  }
}

/// Up to 12 sections.
template <int Channels>
[[gnu::always_inline]] inline void RunSections(std::span<const CascadeSection> sections, const float* const* sources,
                                               float* const* destinations, int count) {
  const int used = int(sections.size());
  if (used == 1 && Channels == 1)
    RunOne(sections[0], sources[0], destinations[0], count);
  else if (used == 1)
    RunPair(sections[0], sources, destinations, count);
  else if (used <= 4)
    RunSideBySide<1, Channels>(sections.data(), used, sources, destinations, count);
  else if (used <= 8)
    RunSideBySide<2, Channels>(sections.data(), used, sources, destinations, count);
  else
    RunSideBySide<3, Channels>(sections.data(), used, sources, destinations, count);
}

}  // namespace

BRENVIK_CLONES void RunBiquadCascade(std::span<const CascadeSection> sections, const float* const* sources,
                                     float* const* destinations, int channelCount, int count) {
  if (count <= 0) return;
  if (sections.empty())
    for (int c = 0; c < channelCount; ++c) vec::copy(destinations[c], sources[c], count);
  for (size_t now; !sections.empty(); sections = sections.subspan(now), sources = destinations) {
    now = std::min(sections.size(), MostAtOnce);
    if (channelCount == 2)
      RunSections<2>(sections.first(now), sources, destinations, count);
    else
      RunSections<1>(sections.first(now), sources, destinations, count);
  }
}

void RunBiquadCascade(std::span<const Filter> sections, std::array<FilterState*, 2> states, const float* const* sources,
                      float* const* destinations, int channelCount, int count) {
  CascadeSection some[MostAtOnce];
  size_t done = 0;
  do {
    const size_t now = std::min(sections.size() - done, MostAtOnce);
    for (size_t i = 0; i < now; ++i) {
      some[i].taps = &sections[done + i].taps;
      for (int c = 0; c < channelCount; ++c) some[i].states[c] = states[c] + done + i;
    }
    RunBiquadCascade({some, now}, sources, destinations, channelCount, count);
    sources = destinations;
    done += now;
  } while (done < sections.size());
}

}  // namespace ZAudioFilters
