#include "dsp/levels/stretch_follower.h"

#include <algorithm>

#include "dsp/math/lanes.h"
#include "dsp/math/vector_math.h"

// Each sample's step depends on the level that the one before has left, but only a little. So all steps are computed
// side by side from a guess of the levels, at first that they stay where they are. Added up, the steps give a far
// better guess, and after a few rounds nothing changes any more.
//
// Levels and inputs are counted from the level at the start: 0.01 is 1 % above it. With the level e, the input x and
// the parts a and r that attack and release take, a step is
//
//     attack     a (x - e)
//     release    (1 + x)^r (1 + e)^(1 - r) - (1 + e)
//
// The first power is the same in all rounds, and for a small e the second is a short polynomial.

using namespace lanes;

namespace {

constexpr float Farthest = 0.06f;   // that the level may go in a stretch, for all this to hold
constexpr double Tolerance = 2e-5;  // of the way that it goes
constexpr int MostRounds = 7;       // enough for 1 ms at 44.1 kHz

/// Each lane joined with all before it. Joining 0 changes nothing.
template <int Distance = 1, class V, class Join>
[[gnu::always_inline]] inline V Accumulate(const V& v, const Join& join) {
  if constexpr (Distance == widthOf<V>)
    return v;
  else
    return Accumulate<2 * Distance>(join(v, shuffle<[](int i) { return widthOf<V> + i - Distance; }>(V{}, v)), join);
}

template <class V>
[[gnu::always_inline]] inline V SpreadLast(const V& v) {
  return shuffle<[](int) { return widthOf<V> - 1; }>(v, v);
}

}  // namespace

ZStretchFollower::ZStretchFollower(double attack, double release, int widest)
    : attack(static_cast<float>(attack)),
      release(static_cast<float>(release)),
      width(std::min(widest, lanes::widest())) {
  // What is missing after n rounds is the next term of an exponential series. A far input makes the steps of a release
  // depend more on the level, by as much as they move it: so the release counts double, and never less than the
  // farthest way.
  const double dependence = std::max({Length * attack, 2 * Length * release, double{Farthest}});
  double missing = 1;
  for (int n = 1; n <= MostRounds && rounds == 0; n++) {
    missing *= dependence / (n + 1);
    if (missing < Tolerance) rounds = n;
  }
}

template <int length, class V>
[[gnu::always_inline]] inline bool ZStretchFollower::FollowIn(float* amplitudes, double& level) const {
  constexpr int W = widthOf<V>, Count = length / W;
  const auto add = [](const V& a, const V& b) BRENVIK_INLINED { return a + b; };
  const auto larger = [](const V& a, const V& b) BRENVIK_INLINED { return a > b ? a : b; };
  const float start = static_cast<float>(level), inverse = static_cast<float>(1 / level);

  alignas(V) float logarithms[length];
  for (int k = 0; k < Count; k++) store(logarithms + k * W, load<V>(amplitudes + k * W) * inverse);
  vec::log(logarithms, length);

  const float a = attack, r = release, square = -r * (1 - r) / 2, cube = -square * (1 + r) / 3;
  V inputs[Count], pulls[Count];  // x and (1 + x)^r - 1
  for (int k = 0; k < Count; k++) {
    inputs[k] = load<V>(amplitudes + k * W) * inverse - 1;
    const V t = r * load<V>(logarithms + k * W);
    pulls[k] = t + t * t * (1.f / 2 + t * (1.f / 6 + t * (1.f / 24)));
  }

  V before[Count] = {}, after[Count] = {};  // the levels around each step
  for (int round = 0; round < rounds; round++) {
    V reached = {};
    for (int k = 0; k < Count; k++) {
      const V e = before[k], x = inputs[k], pull = pulls[k];
      const V falling = pull + e * (pull * (1 - r) - r) + e * e * (square + e * cube);
      const V steps = x > e ? a * (x - e) : falling, sums = Accumulate(steps, add);
      after[k] = reached + sums;
      before[k] = after[k] - steps;
      reached += SpreadLast(sums);
    }
  }

  V squares = {};
  for (const V& e : after) squares = larger(squares, e * e);
  if (!(Accumulate(squares, larger)[W - 1] < Farthest * Farthest)) return false;
  for (int k = 0; k < Count; k++) store(amplitudes + k * W, start + start * after[k]);
  level += level * after[Count - 1][W - 1];
  return true;
}

template <int length>
bool ZStretchFollower::Follow(float* amplitudes, double& level) const {
  return IsUsable() &&
         runInWidth(width, [&]<class V>() BRENVIK_INLINED { return FollowIn<length, V>(amplitudes, level); });
}
template bool ZStretchFollower::Follow<ZStretchFollower::Length>(float*, double&) const;
template bool ZStretchFollower::Follow<ZStretchFollower::ShortLength>(float*, double&) const;
