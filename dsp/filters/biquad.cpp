#include "dsp/filters/biquad.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "dsp/filters/biquad_taps.h"
#include "dsp/math/clones.h"
#include "dsp/math/lanes.h"

// A section waits for its own last result, so one section alone leaves the processor idle most of the time. Chains
// therefore run side by side: section k works on sample t - k while the first one takes sample t. Four sections fill a
// vector, and up to three vectors take hardly longer than one.

namespace ZAudioFilters {

namespace {

/// Transposed direct form II, in another order: what comes from the input is summed up apart, and the feedback is taken
/// off at the last moment. So a sample waits for a single operation on the one before.
class Section {
 public:
  Section() = default;
  Section(double z1, double z2) : next(z1), afterNext(z2) {}

  [[gnu::always_inline]] double Step(const Taps& taps, double x) {
    const double y = taps.b0 * x + next - older.a2 * older.y - last.a1 * last.y;
    next = taps.b1 * x + afterNext;
    afterNext = taps.b2 * x;
    older = last;
    last = {y, taps.a1, taps.a2};
    return y;
  }
  [[gnu::always_inline]] double Z1() const { return next - last.a1 * last.y - older.a2 * older.y; }
  [[gnu::always_inline]] double Z2() const { return afterNext - last.a2 * last.y; }
  [[gnu::always_inline]] double Y() const { return last.y; }

 private:
  struct Output {
    double y = {};
    double a1 = 0, a2 = 0;
  };
  double next = {}, afterNext = {};
  Output last, older;
};

/// Undefined stays undefined, so that owners notice.
[[gnu::always_inline]] inline float Finite(double x) {
  constexpr double most = std::numeric_limits<float>::max();
  x = most < x ? most : x;
  return float(x < -most ? -most : x);
}

[[gnu::always_inline]] inline void RunOne(const Taps& taps, FilterState& state, const float* source, float* destination,
                                          int count) {
  const Taps fixed = taps;
  Section running(state.z1, state.z2);
  const double lastInput = source[count - 1];
  for (int i = 0; i < count; ++i) destination[i] = Finite(running.Step(fixed, source[i]));
  state = {running.Z1(), running.Z2(), lastInput, running.Y()};
}

/// Up to 4 * Vectors sections.
template <int Vectors>
[[gnu::always_inline]] inline void RunSideBySide(const Filter* sections, int sectionCount, FilterState* states,
                                                 const float* source, float* destination, int count) {
  using lanes::Double4;
  using Index4 = int64_t __attribute__((vector_size(32)));
  constexpr int Lanes = 4 * Vectors;
  double table[7][Lanes];
  for (int k = 0; k < Lanes; ++k) {
    // Lanes without a section hand on what they get.
    const Taps taps = k < sectionCount ? sections[k].taps : Taps();
    const FilterState state = k < sectionCount ? states[k] : FilterState();
    const double column[7] = {taps.b0, taps.b1, taps.b2, taps.a1, taps.a2, state.z1, state.z2};
    for (int row = 0; row < 7; ++row) table[row][k] = column[row];
  }
  Double4 b0[Vectors], b1[Vectors], b2[Vectors], a1[Vectors], a2[Vectors], z1[Vectors], z2[Vectors], y[Vectors];
  double outputs[Lanes][Lanes];  // of the steps in which one section after the other takes the last sample
  const double lastInput = source[count - 1];
  for (int v = 0; v < Vectors; ++v) {
    const auto row = [&](int i) { return lanes::load<Double4>(table[i] + 4 * v); };
    b0[v] = row(0), b1[v] = row(1), b2[v] = row(2), a1[v] = row(3), a2[v] = row(4), z1[v] = row(5), z2[v] = row(6);
    y[v] = Double4{};
  }

  // At the edges some lanes have no sample yet, or no more: their states stay.
  const auto step = [&](int t, float in, bool edge) __attribute__((always_inline)) {
    Double4 before = Double4{} + double(in);
    for (int v = 0; v < Vectors; ++v) {
      const Double4 x = __builtin_shufflevector(before, y[v], 3, 4, 5, 6);
      before = y[v];
      y[v] = b0[v] * x + z1[v];
      const Double4 next1 = b1[v] * x + z2[v] - a1[v] * y[v], next2 = b2[v] * x - a2[v] * y[v];
      const Index4 sample = t - 4 * v - Index4{0, 1, 2, 3};
      const Index4 active = (sample >= 0) & (sample < count);
      z1[v] = edge ? (active ? next1 : z1[v]) : next1;
      z2[v] = edge ? (active ? next2 : z2[v]) : next2;
    }
  };
  const auto keepOutputs = [&](int lane) BRENVIK_INLINED {
    for (int v = 0; v < Vectors; ++v) lanes::store(outputs[lane] + 4 * v, y[v]);
  };
  int t = 0;
  for (; t < Lanes - 1; ++t) {
    step(t, t < count ? source[t] : 0, true);
    if (t >= count - 1) keepOutputs(t - (count - 1));
  }
  for (; t < count; ++t) {
    step(t, source[t], false);
    destination[t - (Lanes - 1)] = Finite(y[Vectors - 1][3]);
  }
  if (count >= Lanes) keepOutputs(0);
  for (; t < count + Lanes - 1; ++t) {
    step(t, 0, true);
    keepOutputs(t - (count - 1));
    destination[t - (Lanes - 1)] = Finite(y[Vectors - 1][3]);
  }
  for (int k = 0; k < sectionCount; ++k)
    states[k] = {z1[k / 4][k % 4], z2[k / 4][k % 4], k > 0 ? states[k - 1].y : lastInput, outputs[k][k]};
}

}  // namespace

BRENVIK_CLONES void RunBiquadCascade(std::span<const Filter> sections, std::span<FilterState> states,
                                     const float* source, float* destination, int count) {
  if (count <= 0) return;
  if (sections.empty() && source != destination) std::copy_n(source, count, destination);
  const Filter* section = sections.data();
  FilterState* state = states.data();
  for (int left = int(sections.size()); left > 0; source = destination) {
    const int now = std::min(left, 12);
    if (now == 1)
      RunOne(section->taps, *state, source, destination, count);
    else if (now <= 4)
      RunSideBySide<1>(section, now, state, source, destination, count);
    else if (now <= 8)
      RunSideBySide<2>(section, now, state, source, destination, count);
    else
      RunSideBySide<3>(section, now, state, source, destination, count);
    section += now, state += now, left -= now;
  }
}

}  // namespace ZAudioFilters
