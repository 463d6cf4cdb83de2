#include "dsp/filters/moving_section.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "dsp/filters/to_sample.h"
#include "dsp/math/clones.h"
#include "dsp/math/lanes.h"

// The form is the trapezoidal rule on a state-variable filter whose damping sits on the slope:
//
//     dy/dt = -w h + high dx/dt      dh/dt = w (y - low x - k h) - m dx/dt
//
// `low` and `high` are the gains at 0 Hz and at Nyquist. All coefficients follow from the taps of any design.

namespace ZAudioFilters {

MovingSection::MovingSection(const Taps& t) {
  const double P = 1 + t.a1 + t.a2, N = 1 - t.a1 + t.a2;             // the denominator at 0 Hz and at Nyquist
  const double low = t.b0 + t.b1 + t.b2, high = t.b0 - t.b1 + t.b2;  // the numerator
  const double ratio = std::sqrt(N / P), highGain = high / N;
  yFromY = (1 - t.a1 - t.a2) / 2;
  turn = P * ratio / 2;
  hFromH = (t.a2 - t.a1 - 1) / 2;
  yFromX = t.b0;
  yFromX1 = (t.b1 + t.b2 - t.b0) / 2;
  const double m = ratio * (t.b0 - t.b2 - (1 - t.a2) * highGain) / 2;
  const double halfLow = low * ratio / 4, halfHigh = highGain * turn / 2;
  hFromX = halfHigh - halfLow - m;
  hFromX1 = m - halfHigh - halfLow;
}

MovingSection MovingSection::Mixed(const MovingSection& other, double part) const {
  MovingSection mixed = *this;
  for (const auto coefficient : All) mixed.*coefficient += (other.*coefficient - this->*coefficient) * part;
  return mixed;
}

namespace {

/// Up to 4 * Vectors sections side by side: section k works on sample t - k while the first one takes sample t.
template <int Vectors>
[[gnu::always_inline]] inline void RunSideBySide(const Taps* from, const Taps* to, int sectionCount, Movement movement,
                                                 FilterState* states, const float* source, float* destination,
                                                 int count) {
  using lanes::Double4;
  using Index4 = int64_t __attribute__((vector_size(32)));
  constexpr int Lanes = 4 * Vectors, Coefficients = 7, Slope = 14, Y = 15, X = 16;
  const double step = 1.0 / movement.length, done = movement.done, ends = done + count;
  MovingSection last[Lanes];  // as of the last sample
  double table[17][Lanes] = {};
  for (int k = 0; k < Lanes; ++k) table[3][k] = 1;  // lanes without a section hand on what they get
  for (int k = 0; k < sectionCount; ++k) {
    const MovingSection a(from[k]), b(to[k]);
    last[k] = ends >= movement.length ? b : a.Mixed(b, ends * step);
    for (int i = 0; i < Coefficients; ++i) {
      const auto coefficient = MovingSection::All[i];
      const double more = (b.*coefficient - a.*coefficient) * step;
      table[i][k] = a.*coefficient + (done - k) * more;
      table[Coefficients + i][k] = more;
    }
    table[Slope][k] = (done > 0 ? a.Mixed(b, done * step) : a).GetSlope(states[k]);
    table[Y][k] = states[k].y;
    table[X][k] = states[k].x;
  }
  Double4 c[Coefficients][Vectors], more[Coefficients][Vectors], h[Vectors], y[Vectors], x1[Vectors];
  for (int v = 0; v < Vectors; ++v) {
    const auto row = [&](int i) BRENVIK_INLINED { return lanes::load<Double4>(table[i] + 4 * v); };
    for (int i = 0; i < Coefficients; ++i) c[i][v] = row(i), more[i][v] = row(Coefficients + i);
    h[v] = row(Slope), y[v] = row(Y), x1[v] = row(X);
  }

  // At the edges some lanes have no sample yet, or no more: their states stay.
  const auto step1 = [&](int t, float in, bool edge) BRENVIK_INLINED {
    Double4 before = Double4{} + double(in);
    for (int v = 0; v < Vectors; ++v) {
      const Double4 x = __builtin_shufflevector(before, y[v], 3, 4, 5, 6);
      before = y[v];
      for (int i = 0; i < Coefficients; ++i) c[i][v] += more[i][v];
      const Double4 nextY = (c[4][v] * x1[v] + c[3][v] * x) + (c[0][v] * y[v] - c[1][v] * h[v]);
      const Double4 nextH = (c[6][v] * x1[v] + c[5][v] * x) + (c[1][v] * y[v] + c[2][v] * h[v]);
      const Index4 sample = t - 4 * v - Index4{0, 1, 2, 3};
      const Index4 active = (sample >= 0) & (sample < count);
      y[v] = edge ? (active ? nextY : y[v]) : nextY;
      h[v] = edge ? (active ? nextH : h[v]) : nextH;
      x1[v] = edge ? (active ? x : x1[v]) : x;
    }
  };
  int t = 0;
  for (; t < Lanes - 1; ++t) step1(t, t < count ? source[t] : 0, true);
  for (; t < count; ++t) {
    step1(t, source[t], false);
    destination[t - (Lanes - 1)] = ToSample(y[Vectors - 1][3]);
  }
  for (; t < count + Lanes - 1; ++t) {
    step1(t, 0, true);
    destination[t - (Lanes - 1)] = ToSample(y[Vectors - 1][3]);
  }
  for (int k = 0; k < sectionCount; ++k)
    states[k] = MovingSection::MakeState(last[k], to[k], x1[k / 4][k % 4], y[k / 4][k % 4], h[k / 4][k % 4]);
}

}  // namespace

BRENVIK_CLONES void RunMovingCascade(std::span<const Taps> from, std::span<const Taps> to, Movement movement,
                                     std::span<FilterState> states, const float* source, float* destination,
                                     int count) {
  if (count <= 0) return;
  if (from.empty() && source != destination) std::copy_n(source, count, destination);
  for (size_t done = 0; done < from.size(); source = destination) {
    const int now = int(std::min<size_t>(from.size() - done, 12));
    const auto run = [&]<int Vectors>() BRENVIK_INLINED {
      RunSideBySide<Vectors>(&from[done], &to[done], now, movement, &states[done], source, destination, count);
    };
    if (now <= 4)
      run.template operator()<1>();
    else if (now <= 8)
      run.template operator()<2>();
    else
      run.template operator()<3>();
    done += now;
  }
}

FilterState PassOn(const Taps& from, const Taps& to, const FilterState& state) {
  if (state.z1 == 0 && state.x == 0 && state.y == 0) return state;  // after silence every design fits
  return MovingSection::MakeState(MovingSection(to), to, state.x, state.y, MovingSection(from).GetSlope(state));
}

FilterState PassOn(const Taps& from, const Taps& to, Movement movement, const FilterState& state) {
  const MovingSection end(to), now = MovingSection(from).Mixed(end, double(movement.done) / movement.length);
  return MovingSection::MakeState(end, to, state.x, state.y, now.GetSlope(state));
}

double BeginSection(const Filter& section, FilterState& state, double x) {
  constexpr double SlowFilter = 250, LowestSound = 30;  // Hz; most sounds are faster than the one, all than the other
  const Taps& taps = section.taps;
  const MovingSection moving(taps);
  const double low = (taps.b0 + taps.b1 + taps.b2) / (1 + taps.a1 + taps.a2);
  const double high = (taps.b0 - taps.b1 + taps.b2) / (1 - taps.a1 + taps.a2);
  if ((section.type == FilterType::HighPass && section.frequency < LowestSound) ||
      (section.type == FilterType::BandPass && section.frequency < SlowFilter)) {
    // The rest of a sound that stood still would fade for long, and bands behind this one lift that. So `x` belongs to
    // the fastest sound, which changes its sign with each sample; -m x is the slope that this leaves.
    const double m = (moving.hFromX1 - moving.hFromX + high * moving.turn) / 2;
    state = MovingSection::MakeState(moving, taps, x, high * x, -m * x);
    return high * x;
  }
  // A low-pass begins without what it may take away. Next to half the sample rate, it would ring with that for long.
  const bool isFast =
      HasGain(section.type) ? section.frequency < SlowFilter : std::abs(high) < std::abs(low) && section.cosine > 0;
  const double y = (isFast ? high : low) * x;
  state = MovingSection::MakeState(moving, taps, x, y, 0);
  return y;
}

}  // namespace ZAudioFilters
