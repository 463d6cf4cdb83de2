// Band 2 needs the sound that band 1 has left, but not at once: while band 1 works on a sample, band 2 can work on an
// earlier one. So each step of the loop below takes all bands one sample further, each in a lane of its own. A band's
// work is cut in the same way, into stages that each take over what the one before them has left a step ago:
//
//     step            0  1  2  3  4  5  6  7  8       the numbers are samples
//     band 1  detect  0  1  2  3  4  5  6  7  8
//             follow     0  1  2  3  4  5  6  7
//             design        0  1  2  3  4  5  6
//             filter           0  1  2  3  4  5
//     band 2  detect              0  1  2  3  4
//
// Nothing in a step waits for anything else in it, and the processor is never idle. Nothing is delayed either: a
// block's last sample has left the last band before the call returns.

#include "product/band_lanes.h"

#include <algorithm>
#include <cmath>

#include "product/wide.h"

namespace {

using Lane = BandLanes::Lane;

constexpr int Width = BandLanes::Width;
constexpr int Stages = 4;
constexpr int AdaptationInterval = 16;  // of the followers' release, in samples
constexpr double NearlyZero = 1e-15;

bool IsAdaptive(const BandRecord& record) {
  return record.dynamics.followerSettings.ReleaseTimeMode != ZReleaseTimeMode::Manual;
}

/// What the bands obey.
struct Settings {
  Column b0, b1, b2, a1, a2;        // the detectors' taps
  Column attack;                    // the part of a distance that is left after a sample
  Column slowRelease, releaseStep;  // samples: adapted releases, for silence and what full level adds
  Column levelGain, threshold, depth, lowest, highest, gain;
  Column squared;   // 1 or 0
  Column exponent;  // turns the gain into the logarithm of the root of its amplitude
  Column p1, p2, q1, q2, s0, s1;

  void Set(int lane, const BandRecord& record) {
    const BandDynamics& d = record.dynamics;
    const ZAudioFilters::Taps taps = d.filter.Count() > 0 ? d.filter.Sections()[0].taps : ZAudioFilters::Taps();
    b0[lane] = taps.b0, b1[lane] = taps.b1, b2[lane] = taps.b2, a1[lane] = taps.a1, a2[lane] = taps.a2;

    const ZDynamicsProcessorFollower::Settings& f = d.followerSettings;
    const double attackSamples = f.Attack * f.SampleRate;
    attack[lane] = attackSamples > 1e-50 ? std::exp(-1 / attackSamples) : 0;
    slowRelease[lane] = f.Release * f.SampleRate;
    releaseStep[lane] = (std::max(f.Attack, 0.001) - f.Release) * f.SampleRate;

    levelGain[lane] = d.levelGain;
    threshold[lane] = d.threshold > 1e-5f ? d.threshold : 0;
    squared[lane] = d.shape == ZDynamicBandEqShape::Squared;
    depth[lane] = d.depth, lowest[lane] = d.lowest, highest[lane] = d.highest;
    gain[lane] = record.gain;
    exponent[lane] = record.filter.Shares()[0] * std::numbers::ln10 / 80;

    // One formula for all types. With the amplitude A and its root R:
    //     b0, b2 = A (p2 A + p1) +- A (s0 A + s1 R)      b1 = A (q2 A + q1)
    //     a0, a2 = (p1 A + p2) +- (s0 + s1 R)            a1 = q1 A + q2
    const ZAudioFilters::Filter& section = record.filter.Sections()[0];
    const double c = section.cosine;
    if (section.type == ZAudioFilters::FilterType::Peak) {
      p1[lane] = 1, q1[lane] = -2 * c, s0[lane] = section.alpha;
    } else {
      // A high shelf is a low shelf mirrored at a quarter of the sample rate.
      const double sign = section.type == ZAudioFilters::FilterType::HighShelf ? -1 : 1, m = sign * c;
      p1[lane] = 1 + m, p2[lane] = 1 - m;
      q1[lane] = -2 * sign * (1 + m), q2[lane] = 2 * sign * (1 - m);
      s1[lane] = 2 * section.alpha;
    }
  }
};

/// What the bands remember from block to block.
struct Memory {
  struct Sections {
    Column z1, z2;
  };
  Sections detector[2], filter[2];
  Column level, logarithm;  // of the level
  Column release;
  Column gain;  // dB

  void Load(int lane, const Lane& band) {
    const BandState* const states[] = {band.left, band.right};
    for (int c = 0; c < 2; c++) {
      detector[c].z1[lane] = states[c]->detector[0].z1, detector[c].z2[lane] = states[c]->detector[0].z2;
      filter[c].z1[lane] = states[c]->filter[0].z1, filter[c].z2[lane] = states[c]->filter[0].z2;
    }
    level[lane] = band.left->follower.Level + NearlyZero;
    logarithm[lane] = std::log(level[lane]);
    release[lane] = band.left->follower.ReleaseCoefficient;
  }
  void Save(int lane, const Lane& band, int frames) const {
    BandState* const states[] = {band.left, band.right};
    for (int c = 0; c < 2; c++) {
      states[c]->detector[0] = {detector[c].z1[lane], detector[c].z2[lane]};
      states[c]->filter[0] = {filter[c].z1[lane], filter[c].z2[lane]};
      states[c]->gain = static_cast<float>(gain[lane]);
    }
    ZDynamicsProcessorFollower::State& follower = band.left->follower;
    follower.Level = level[lane];
    follower.ReleaseCoefficient = release[lane];
    if (IsAdaptive(*band.record)) follower.Counter = (follower.Counter + frames) % AdaptationInterval;
  }
};

/// When releases are adapted. The interval is a round of steps; each lane has its place in it.
struct Adaptation {
  Column place;         // -1 without one
  unsigned places = 0;  // a bit for each that a lane has

  void Set(int lane, int delay, const Lane& band) {
    const int next = (AdaptationInterval - 1 - band.left->follower.Counter + delay) % AdaptationInterval;
    place[lane] = IsAdaptive(*band.record) ? next : -1;
    if (IsAdaptive(*band.record)) places |= 1u << next;
  }
};

template <class W>
struct Section {
  W z1, z2;

  [[gnu::always_inline]] explicit Section(const Memory::Sections& memory) : z1(memory.z1), z2(memory.z2) {}
  [[gnu::always_inline]] void Store(Memory::Sections& memory) const {
    z1.Store(memory.z1);
    z2.Store(memory.z2);
  }
  [[gnu::always_inline]] W Step(const W& x, const W& b0, const W& b1, const W& b2, const W& a1, const W& a2) {
    const W y = b0 * x + z1;
    z1 = b1 * x + z2 - a1 * y;
    z2 = b2 * x + NearlyZero - a2 * y;
    return y;
  }
};

template <class Vectors>
[[gnu::always_inline]] inline void Run(std::span<const Lane> bands, float* left, float* right, int frames) {
  using W = Wide<Vectors>;
  using Mask = typename W::Mask;

  // The bands take the last lanes, so that the result always leaves the last one.
  const int first = Width - static_cast<int>(bands.size());
  Settings s;
  Memory memory;
  Adaptation adaptation;
  Column delays, firsts;
  firsts[first] = 1;
  for (int lane = first; lane < Width; lane++) {
    const Lane& band = bands[lane - first];
    delays[lane] = (lane - first) * Stages;
    s.Set(lane, *band.record);
    memory.Load(lane, band);
    adaptation.Set(lane, (lane - first) * Stages + 1, band);
  }
  const W delay(delays);
  const Mask isFirst = W(0) < W(firsts), isSquared = W(0) < W(s.squared);
  Section<W> detectors[] = {Section<W>(memory.detector[0]), Section<W>(memory.detector[1])};
  Section<W> filters[] = {Section<W>(memory.filter[0]), Section<W>(memory.filter[1])};
  W followedLevel(memory.level), followedLogarithm(memory.logarithm), release(memory.release), gain(memory.gain);

  // What the stages hand on.
  W waiting[Stages - 1][2];  // the signal, until its filter is designed
  W result[2];
  W level, logarithm;  // that the detector hears
  W followed;
  W root(1);  // of the amplitude

  const auto step = [&](int t, float inLeft, float inRight, bool edge) __attribute__((always_inline)) {
    // At the edges some lanes have no sample yet, or no more: what they remember stays.
    const auto keep = [&](int stage, W& now, const W& old) __attribute__((always_inline)) {
      if (!edge) return;
      const W sample = W(t - stage) - delay;
      now = Select((W(-1) < sample) & (sample < W(frames)), now, old);
    };
    const auto run = [&](int stage, Section<W>& section, const W& x, const W& b0, const W& b1, const W& b2, const W& a1,
                         const W& a2) __attribute__((always_inline)) {
      const Section<W> old = section;
      const W y = section.Step(x, b0, b1, b2, a1, a2);
      keep(stage, section.z1, old.z1);
      keep(stage, section.z2, old.z2);
      return y;
    };

    // Filter
    W next[2];
    {
      const W A = root * root, p1(s.p1), p2(s.p2), q1(s.q1), q2(s.q2), s0(s.s0), s1(s.s1);
      const W below = p1 * A + p2, belowSlope = s0 + s1 * root, scale = 1 / (below + belowSlope);
      const W above = p2 * A + p1, aboveSlope = s0 * A + s1 * root, aboveScale = A * scale;
      const W b0 = (above + aboveSlope) * aboveScale, b1 = (q2 * A + q1) * aboveScale;
      const W b2 = (above - aboveSlope) * aboveScale;
      const W a1 = (q1 * A + q2) * scale, a2 = (below - belowSlope) * scale;
      for (int c = 0; c < 2; c++) next[c] = run(3, filters[c], waiting[Stages - 2][c], b0, b1, b2, a1, a2);
    }

    // Design
    {
      W x = followed * W(s.levelGain);
      x = Select(isSquared, SquareRoot(x), x) - W(s.threshold);
      x = Maximum(x, 0) * W(s.depth);
      x = Minimum(Maximum(x, W(s.lowest)), W(s.highest)) + W(s.gain);
      const W old = gain;
      gain = x;
      keep(2, gain, old);
      root = Exp(x * W(s.exponent));
    }

    // Follow: levels rise in a straight way and fall by their logarithm.
    {
      const W oldLevel = followedLevel, oldLogarithm = followedLogarithm, oldRelease = release;
      const W risen = level + (followedLevel - level) * W(s.attack);
      const W fallen = logarithm + (followedLogarithm - logarithm) * release;
      const Mask rises = followedLevel < level;
      followed = Select(rises, risen, Exp(fallen));
      followedLevel = followed;
      followedLogarithm = Select(rises, Log(risen), fallen);
      if (const int place = t % AdaptationInterval; adaptation.places >> place & 1) {
        const W distance = W(adaptation.place) - W(place);
        const W adapted = Exp(-1 / (W(s.slowRelease) + W(s.releaseStep) * Minimum(followed, 1)));
        release = Select((distance < W(0.5)) & (W(-0.5) < distance), adapted, release);
      }
      keep(1, followedLevel, oldLevel);
      keep(1, followedLogarithm, oldLogarithm);
      keep(1, release, oldRelease);
    }

    // Detect
    W power(1e-30);
    const float in[] = {inLeft, inRight};
    for (int c = 0; c < 2; c++) {
      for (int i = Stages - 2; i > 0; i--) waiting[i][c] = waiting[i - 1][c];
      waiting[0][c] = Select(isFirst, W(in[c]), HandOn(result[c]));
      result[c] = next[c];
      const W heard = run(0, detectors[c], waiting[0][c], W(s.b0), W(s.b1), W(s.b2), W(s.a1), W(s.a2));
      power = power + heard * heard;
    }
    level = SquareRoot(power);
    logarithm = 0.5 * Log(power);
  };

  const int lag = Stages * static_cast<int>(bands.size()) - 1;
  const auto write = [&](int t) __attribute__((always_inline)) {
    if (t < lag) return;
    left[t - lag] = static_cast<float>(result[0].Last());
    right[t - lag] = static_cast<float>(result[1].Last());
  };
  int t = 0;
  for (; t < lag; t++) step(t, t < frames ? left[t] : 0, t < frames ? right[t] : 0, true);
  for (; t < frames; t++) {
    step(t, left[t], right[t], false);
    write(t);
  }
  for (; t < frames + lag; t++) {
    step(t, 0, 0, true);
    write(t);
  }

  for (int c = 0; c < 2; c++) {
    detectors[c].Store(memory.detector[c]);
    filters[c].Store(memory.filter[c]);
  }
  followedLevel.Store(memory.level);
  release.Store(memory.release);
  gain.Store(memory.gain);
  for (int lane = first; lane < Width; lane++) memory.Save(lane, bands[lane - first], frames);
}

[[gnu::target("arch=x86-64-v4")]] void RunInEights(std::span<const Lane> bands, float* left, float* right, int frames) {
  Run<InEights>(bands, left, right, frames);
}
[[gnu::target("arch=x86-64-v3")]] void RunInFours(std::span<const Lane> bands, float* left, float* right, int frames) {
  Run<InFours>(bands, left, right, frames);
}

constexpr BandLanes::Version versions[] = {RunInEights, RunInFours};

}  // namespace

bool BandLanes::Fits(const BandRecord& record) {
  const BandDynamics& d = record.dynamics;
  return record.isDynamic && record.left && record.right && record.filter.Count() == 1 && d.link == 1 &&
         d.filter.Count() <= 1 && !d.highPass && !d.lowPass && !d.gainCurve &&
         d.shape != ZDynamicBandEqShape::Logarithmic;
}

bool BandLanes::IsWorthwhile(int bands, int frames) {
  // A step takes as long as this many bands take for one frame, one after the other.
  const size_t versionCount = GetVersions().size();
  const int cost = versionCount > 1 ? 3 : 5;
  return versionCount > 0 && bands * frames > cost * (frames + Stages * bands);
}

std::span<const BandLanes::Version> BandLanes::GetVersions() {
  static const int unusable = __builtin_cpu_supports("x86-64-v4") ? 0 : __builtin_cpu_supports("x86-64-v3") ? 1 : 2;
  return std::span(versions).subspan(unusable);
}
