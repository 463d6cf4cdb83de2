// A software pipeline in SIMD lanes. Band 2 needs the output of band 1, but not at once: while band 1 works on a
// sample, band 2 can work on an earlier one. So each step of the loop below advances all bands by one sample, each in
// its own lane. A band's work is split into stages in the same way; each stage takes the result that the stage before
// it produced a step ago:
//
//     step            0  1  2  3  4  5  6  7  8       the numbers are samples
//     band 1  detect  0  1  2  3  4  5  6  7  8
//             follow     0  1  2  3  4  5  6  7
//             design        0  1  2  3  4  5  6
//             filter           0  1  2  3  4  5
//     band 2  detect              0  1  2  3  4
//
// The operations of a step don't depend on each other, so the CPU never stalls. No latency is added either: Finish runs
// the steps that drain the pipeline.
//
// Settings that change with a sample travel with it: each stage of each band takes them over when the sample gets
// there.

#include "product/band_lanes.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "product/wide.h"

namespace {

using Lane = BandLanes::Lane;

constexpr int Width = BandLanes::Width, Stages = BandLanes::Stages;
constexpr int AdaptationInterval = 16;  // of the followers' release, in samples
constexpr double NearlyZero = 1e-15;
constexpr unsigned AllStages = 0b1111, GainStage = 0b0100;  // from the lowest bit: detect, follow, design, filter
static_assert(Width * Stages <= std::numeric_limits<unsigned>::digits);

bool IsAdaptive(const BandRecord& record) {
  return record.dynamics.followerSettings.ReleaseTimeMode != ZReleaseTimeMode::Manual;
}

/// The bands' coefficients, grouped by the stage that uses them.
struct Settings {
  struct Detector {
    Column b0, b1, b2, a1, a2;
    Column silentPower;
  } detector;
  struct Follower {
    Column attack;                    // the part of a distance that is left after a sample
    Column manualRelease;             // the same of a release that doesn't adapt
    Column slowRelease, releaseStep;  // samples: adapted releases, for silence and what full level adds
  } follower;
  struct Gain {
    Column levelGain, threshold, depth, lowest, highest, gain;
    Column squared;   // 1 or 0
    Column exponent;  // turns the gain into the logarithm of the root of its amplitude
  } gain;
  struct Filter {
    Column p1, p2, q1, q2, s0, s1;
  } filter;

  void SetGain(int lane, const BandRecord& record) {
    const BandDynamics& d = record.dynamics;
    gain.levelGain[lane] = d.levelGain;
    gain.threshold[lane] = d.threshold > 1e-5f ? d.threshold : 0;
    gain.squared[lane] = d.shape == ZDynamicBandEqShape::Squared;
    gain.depth[lane] = d.depth, gain.lowest[lane] = d.lowest, gain.highest[lane] = d.highest;
    gain.gain[lane] = record.gain;
    gain.exponent[lane] = record.filter.Shares()[0] * (std::numbers::ln10 / 80);
  }

  /// All but the gain.
  void SetTuning(int lane, const BandRecord& record) {
    const BandDynamics& d = record.dynamics;
    const ZAudioFilters::Taps taps = d.filter.Count() > 0 ? d.filter.Sections()[0].taps : ZAudioFilters::Taps();
    detector.b0[lane] = taps.b0, detector.b1[lane] = taps.b1, detector.b2[lane] = taps.b2;
    detector.a1[lane] = taps.a1, detector.a2[lane] = taps.a2;
    // The level of digital silence sets the speed of the logarithmic release. A single band gets it from the offsets
    // against denormals: one in each channel's detector section, and one in the follower.
    const double silentLevel = NearlyZero * (d.filter.Count() > 0 ? 1 + std::numbers::sqrt2 : 1);
    detector.silentPower[lane] = silentLevel * silentLevel;

    const ZDynamicsProcessorFollower::Settings& f = d.followerSettings;
    follower.attack[lane] = d.follower.GetAttackCoefficient();
    follower.manualRelease[lane] = d.follower.GetReleaseCoefficient();
    follower.slowRelease[lane] = f.Release * f.SampleRate;
    follower.releaseStep[lane] = (std::max(f.Attack, 0.001) - f.Release) * f.SampleRate;

    // One formula for all types. With the amplitude A and its root R:
    //     b0, b2 = A (p2 A + p1) +- A (s0 A + s1 R)      b1 = A (q2 A + q1)
    //     a0, a2 = (p1 A + p2) +- (s0 + s1 R)            a1 = q1 A + q2
    const ZAudioFilters::Filter& section = record.filter.Sections()[0];
    const double c = section.cosine;
    if (section.type == ZAudioFilters::FilterType::Peak) {
      filter.p1[lane] = 1, filter.p2[lane] = 0;
      filter.q1[lane] = -2 * c, filter.q2[lane] = 0;
      filter.s0[lane] = section.alpha, filter.s1[lane] = 0;
    } else {
      // A high shelf is a low shelf mirrored at a quarter of the sample rate.
      const double sign = section.type == ZAudioFilters::FilterType::HighShelf ? -1 : 1, m = sign * c;
      filter.p1[lane] = 1 + m, filter.p2[lane] = 1 - m;
      filter.q1[lane] = -2 * sign * (1 + m), filter.q2[lane] = 2 * sign * (1 - m);
      filter.s0[lane] = 0, filter.s1[lane] = 2 * section.alpha;
    }
  }
};

/// One lane takes over what one stage needs.
template <class W, class Part>
[[gnu::always_inline]] inline void TakeOver(Part& now, const Part& next, const typename W::Mask& lane) {
  static_assert(sizeof(Part) % sizeof(Column) == 0);
  Column* const to = reinterpret_cast<Column*>(&now);
  const Column* const from = reinterpret_cast<const Column*>(&next);
  for (size_t i = 0; i < sizeof(Part) / sizeof(Column); i++) Select(lane, W(from[i]), W(to[i])).Store(to[i]);
}

struct SectionMemory {
  Column z1, z2;
};

template <class W>
struct Section {
  W z1, z2;

  [[gnu::always_inline]] explicit Section(const SectionMemory& memory) : z1(memory.z1), z2(memory.z2) {}
  [[gnu::always_inline]] void Store(SectionMemory& memory) const {
    z1.Store(memory.z1);
    z2.Store(memory.z2);
  }
  [[gnu::always_inline]] W Step(const W& x, const W& b0, const W& b1, const W& b2, const W& a1, const W& a2) {
    const W y = b0 * x + z1;
    z1 = b1 * x + z2 - a1 * y;
    z2 = b2 * x - a2 * y;
    return y;
  }
};

}  // namespace

struct BandLanes::Pipeline {
  using Version = void (*)(Pipeline& p, float* left, float* right, int frames, int rest);
  /// What this processor can run, the fastest first.
  static std::span<const Version> GetVersions();

  /// Takes `frames` new samples and then `rest` steps without any. The pointers are those of the first new sample.
  template <class Vectors>
  void Run(float* left, float* right, int frames, int rest);
  static void RunInEights(Pipeline& p, float* left, float* right, int frames, int rest);
  static void RunInFours(Pipeline& p, float* left, float* right, int frames, int rest);
  void LoadState(int lane, const Lane& band);
  void SaveState(int lane, const Lane& band) const;

  Version run = nullptr;
  std::array<Lane, Width> bands;
  std::array<unsigned, Width> strengthRevisions{}, tuningRevisions{};  // of the records, as the settings have them
  int bandCount = 0;
  int firstLane = 0;  // the bands take the last lanes, so that the result always leaves the last one
  float* end[2] = {};

  int time = 0;  // steps, and samples, since the start
  Settings settings;
  Settings next;             // what changes with the first sample of a call; valid only where `changes` says so
  unsigned changes = 0;      // a bit for each stage of each band, in the order in which a sample passes them
  Column firsts;             // 1 for the lane of the first band
  Column numbers;            // of the lanes
  Column delays;             // steps until a sample reaches the lane
  Column places;             // in a round of steps: where a lane's release is adapted; -1 without
  unsigned adaptations = 0;  // a bit for each place that a lane has

  // Filter and follower states.
  SectionMemory detectors[2], filters[2];
  Column detected;  // power
  Column followedLevel, followedLogarithm;
  Column release;
  Column gain;  // dB

  // Pipeline registers between the stages.
  Column waiting[Stages - 1][2];  // the signal, until its filter is designed
  Column result[2];
  Column level, logarithm;  // that the detector hears
  Column followed;
  Column root;  // of the amplitude
};

void BandLanes::Pipeline::LoadState(int lane, const Lane& band) {
  const BandState* const states[] = {band.left, band.right};
  const bool hasDetector = band.record->dynamics.filter.Count() > 0;  // else its state is that of an earlier one
  for (int c = 0; c < 2; c++) {
    const ZAudioFilters::FilterState detector = hasDetector ? states[c]->detector[0] : ZAudioFilters::FilterState();
    detectors[c].z1[lane] = detector.z1, detectors[c].z2[lane] = detector.z2;
    filters[c].z1[lane] = states[c]->filter[0].z1, filters[c].z2[lane] = states[c]->filter[0].z2;
  }
  const ZDynamicsProcessorFollower::State& follower = band.left->follower;
  detected[lane] = follower.Detector;
  followedLevel[lane] = follower.Level + NearlyZero;
  followedLogarithm[lane] = std::log(followedLevel[lane]);
  release[lane] = follower.ReleaseCoefficient;
  gain[lane] = 0;
  places[lane] = -1;
  if (!IsAdaptive(*band.record)) return;
  const int place = (AdaptationInterval - follower.Counter + int(delays[lane])) % AdaptationInterval;
  places[lane] = place;
  adaptations |= 1u << place;
}

void BandLanes::Pipeline::SaveState(int lane, const Lane& band) const {
  BandState* const states[] = {band.left, band.right};
  for (int c = 0; c < 2; c++) {
    states[c]->detector[0] = {detectors[c].z1[lane], detectors[c].z2[lane]};
    states[c]->filter[0] = {filters[c].z1[lane], filters[c].z2[lane]};
    states[c]->gain = static_cast<float>(gain[lane]);
  }
  ZDynamicsProcessorFollower::State& follower = band.left->follower;
  follower.Detector = detected[lane];
  follower.Level = followedLevel[lane];
  if (places[lane] < 0) return;  // the state's manual release may be newer than ours
  follower.ReleaseCoefficient = release[lane];
  follower.Counter = (follower.Counter + time) % AdaptationInterval;
}

template <class Vectors>
[[gnu::always_inline]] inline void BandLanes::Pipeline::Run(float* left, float* right, int frames, int rest) {
  using W = Wide<Vectors>;
  using Mask = typename W::Mask;

  Settings& s = settings;
  const int start = time, inputEnd = time + frames, lag = GetLag(bandCount);
  const W delay(delays), lanes(numbers);
  const Mask isFirst = W(0) < W(firsts);
  Section<W> detector[] = {Section<W>(detectors[0]), Section<W>(detectors[1])};
  Section<W> filter[] = {Section<W>(filters[0]), Section<W>(filters[1])};
  W nowDetected(detected), nowLevel(followedLevel), nowLogarithm(followedLogarithm), nowRelease(release), nowGain(gain);
  W signal[Stages - 1][2], out[2];
  for (int c = 0; c < 2; c++) {
    for (int i = 0; i < Stages - 1; i++) signal[i][c] = W(waiting[i][c]);
    out[c] = W(result[c]);
  }
  W heardLevel(level), heardLogarithm(logarithm), movedLevel(followed), movedRoot(root);

  const auto step = [&](int t, float inLeft, float inRight, bool edge) __attribute__((always_inline)) {
    // At the edges some lanes have no sample yet, or no more: what they remember stays.
    const auto keep = [&](int stage, W& now, const W& old) __attribute__((always_inline)) {
      if (!edge) return;
      const W sample = W(t - stage) - delay;
      now = Select((W(-1) < sample) & (sample < W(inputEnd)), now, old);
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
    W filtered[2];
    {
      const W A = movedRoot * movedRoot, p1(s.filter.p1), p2(s.filter.p2), q1(s.filter.q1), q2(s.filter.q2),
              s0(s.filter.s0), s1(s.filter.s1);
      const W below = p1 * A + p2, belowSlope = s0 + s1 * movedRoot, scale = 1 / (below + belowSlope);
      const W above = p2 * A + p1, aboveSlope = s0 * A + s1 * movedRoot, aboveScale = A * scale;
      const W b0 = (above + aboveSlope) * aboveScale, b1 = (q2 * A + q1) * aboveScale;
      const W b2 = (above - aboveSlope) * aboveScale;
      const W a1 = (q1 * A + q2) * scale, a2 = (below - belowSlope) * scale;
      for (int c = 0; c < 2; c++) filtered[c] = run(3, filter[c], signal[Stages - 2][c], b0, b1, b2, a1, a2);
    }

    // Design
    {
      W x = movedLevel * W(s.gain.levelGain);
      x = Select(W(0) < W(s.gain.squared), SquareRoot(x), x) - W(s.gain.threshold);
      x = Maximum(x, 0) * W(s.gain.depth);
      x = Minimum(Maximum(x, W(s.gain.lowest)), W(s.gain.highest)) + W(s.gain.gain);
      const W old = nowGain;
      nowGain = x;
      keep(2, nowGain, old);
      movedRoot = QuickExp(x * W(s.gain.exponent));
    }

    // Follow: levels rise in a straight way and fall by their logarithm.
    {
      const W oldLevel = nowLevel, oldLogarithm = nowLogarithm, oldRelease = nowRelease;
      const W risen = heardLevel + (nowLevel - heardLevel) * W(s.follower.attack);
      const W fallen = heardLogarithm + (nowLogarithm - heardLogarithm) * nowRelease;
      const Mask rises = nowLevel < heardLevel;
      movedLevel = Select(rises, risen, Exp(fallen));
      nowLevel = movedLevel;
      nowLogarithm = Select(rises, Log(risen), fallen);
      if (const int place = t % AdaptationInterval; adaptations >> place & 1) {
        const W distance = W(places) - W(place);
        const W adapted = Exp(-1 / (W(s.follower.slowRelease) + W(s.follower.releaseStep) * Minimum(movedLevel, 1)));
        nowRelease = Select((distance < W(0.5)) & (W(-0.5) < distance), adapted, nowRelease);
      }
      keep(1, nowLevel, oldLevel);
      keep(1, nowLogarithm, oldLogarithm);
      keep(1, nowRelease, oldRelease);
    }

    // Detect
    W power(s.detector.silentPower);
    const float in[] = {inLeft, inRight};
    for (int c = 0; c < 2; c++) {
      for (int i = Stages - 2; i > 0; i--) signal[i][c] = signal[i - 1][c];
      signal[0][c] = Select(isFirst, W(in[c]), HandOn(out[c]));
      out[c] = filtered[c];
      const W heard = run(0, detector[c], signal[0][c], W(s.detector.b0), W(s.detector.b1), W(s.detector.b2),
                          W(s.detector.a1), W(s.detector.a2));
      power = power + heard * heard;
    }
    const W before = nowDetected;
    nowDetected = power;
    keep(0, nowDetected, before);
    power = Select(power < before * ZDynamicsProcessorFollower::CrossingDepth,
                   before * ZDynamicsProcessorFollower::CrossingLevel, power);
    heardLevel = SquareRoot(power);
    heardLogarithm = 0.5 * QuickLog(power);
  };
  // The first sample's settings reach one stage of one lane with each step.
  const auto changeSettings = [&](int steps) __attribute__((always_inline)) {
    const int changingLane = firstLane + steps / Stages;
    const W distance = lanes - W(changingLane);
    const Mask lane = (distance < W(0.5)) & (W(-0.5) < distance);
    switch (steps % Stages) {
      case 0:
        return TakeOver<W>(s.detector, next.detector, lane);
      case 1:
        nowRelease = Select(lane & (W(places) < W(-0.5)), W(next.follower.manualRelease), nowRelease);
        return TakeOver<W>(s.follower, next.follower, lane);
      case 2:
        return TakeOver<W>(s.gain, next.gain, lane);
      default:
        return TakeOver<W>(s.filter, next.filter, lane);
    }
  };
  const auto write = [&](int i) __attribute__((always_inline)) {
    if (start + i < lag) return;
    left[i - lag] = static_cast<float>(out[0].Last());
    right[i - lag] = static_cast<float>(out[1].Last());
  };

  int i = 0;
  for (const int filled = std::min(lag - start, frames); i < filled; i++) step(start + i, left[i], right[i], true);
  if (changes) {
    for (; i <= lag; i++) {
      if (changes >> i & 1) changeSettings(i);
      step(start + i, left[i], right[i], false);
      write(i);
    }
    changes = 0;
  }
  for (; i < frames; i++) {
    step(start + i, left[i], right[i], false);
    write(i);
  }
  for (; i < frames + rest; i++) {
    step(start + i, 0, 0, true);
    write(i);
  }
  time = inputEnd;

  for (int c = 0; c < 2; c++) {
    detector[c].Store(detectors[c]);
    filter[c].Store(filters[c]);
    for (int k = 0; k < Stages - 1; k++) signal[k][c].Store(waiting[k][c]);
    out[c].Store(result[c]);
  }
  nowDetected.Store(detected);
  nowLevel.Store(followedLevel);
  nowLogarithm.Store(followedLogarithm);
  nowRelease.Store(release);
  nowGain.Store(gain);
  heardLevel.Store(level);
  heardLogarithm.Store(logarithm);
  movedLevel.Store(followed);
  movedRoot.Store(root);
}

[[gnu::target("arch=x86-64-v4")]] void BandLanes::Pipeline::RunInEights(Pipeline& p, float* left, float* right,
                                                                        int frames, int rest) {
  p.Run<InEights>(left, right, frames, rest);
}
[[gnu::target("arch=x86-64-v3")]] void BandLanes::Pipeline::RunInFours(Pipeline& p, float* left, float* right,
                                                                       int frames, int rest) {
  p.Run<InFours>(left, right, frames, rest);
}

std::span<const BandLanes::Pipeline::Version> BandLanes::Pipeline::GetVersions() {
  static constexpr Version versions[] = {RunInEights, RunInFours};
  static const int unusable = __builtin_cpu_supports("x86-64-v4") ? 0 : __builtin_cpu_supports("x86-64-v3") ? 1 : 2;
  return std::span(versions).subspan(unusable);
}

BandLanes::BandLanes(int version) : pipeline(std::make_unique<Pipeline>()) {
  if (version < GetVersionCount()) pipeline->run = Pipeline::GetVersions()[version];
  for (int lane = 0; lane < Width; lane++) pipeline->numbers[lane] = lane;
}

BandLanes::~BandLanes() = default;

int BandLanes::GetVersionCount() {
  return static_cast<int>(Pipeline::GetVersions().size());
}

bool BandLanes::Fits(const BandRecord& record) {
  const BandDynamics& d = record.dynamics;
  return record.isDynamic && record.left && record.right && record.filter.Count() == 1 && d.link == 1 &&
         d.filter.Count() <= 1 && !d.highPass && !d.lowPass && !d.gainCurve &&
         d.shape != ZDynamicBandEqShape::Logarithmic;
}

bool BandLanes::IsWorthwhile(int bands, int frames) {
  // A step takes as long as this many bands take for one frame, one after the other.
  const int versionCount = GetVersionCount();
  const int cost = versionCount > 1 ? 3 : 5;
  return versionCount > 0 && bands * frames > cost * (frames + Stages * bands);
}

std::span<const Lane> BandLanes::GetBands() const {
  return {pipeline->bands.data(), size_t(pipeline->bandCount)};
}

void BandLanes::Start(std::span<const Lane> bands) {
  Pipeline& p = *pipeline;
  p.bandCount = static_cast<int>(bands.size());
  p.firstLane = Width - p.bandCount;
  std::copy(bands.begin(), bands.end(), p.bands.begin());
  p.time = 0;
  p.end[0] = p.end[1] = nullptr;
  p.adaptations = 0;
  p.changes = 0;
  p.firsts = {};
  p.firsts[p.firstLane] = 1;
  for (int i = 0; i < p.bandCount; i++) {
    const int lane = p.firstLane + i;
    p.delays[lane] = i * Stages;
    const BandRecord& record = *bands[i].record;
    p.settings.SetGain(lane, record);
    p.settings.SetTuning(lane, record);
    p.strengthRevisions[i] = record.strengthRevision;
    p.tuningRevisions[i] = record.tuningRevision;
    p.LoadState(lane, bands[i]);
  }
}

bool BandLanes::CanContinue(const float* left, const float* right, int frames) const {
  const int lag = GetLag(pipeline->bandCount);
  return left == pipeline->end[0] && right == pipeline->end[1] && pipeline->time > lag && frames > lag;
}

void BandLanes::Continue(float* left, float* right, int frames) {
  Pipeline& p = *pipeline;
  for (int i = 0; i < p.bandCount; i++) {
    const BandRecord& record = *p.bands[i].record;
    if (std::exchange(p.strengthRevisions[i], record.strengthRevision) == record.strengthRevision) continue;
    const bool isRetuned = std::exchange(p.tuningRevisions[i], record.tuningRevision) != record.tuningRevision;
    p.next.SetGain(p.firstLane + i, record);
    if (isRetuned) p.next.SetTuning(p.firstLane + i, record);
    p.changes |= (isRetuned ? AllStages : GainStage) << i * Stages;
  }
  p.run(p, left, right, frames, 0);
  p.end[0] = left + frames;
  p.end[1] = right + frames;
}

void BandLanes::Finish() {
  Pipeline& p = *pipeline;
  if (p.bandCount == 0) return;
  p.run(p, p.end[0], p.end[1], 0, GetLag(p.bandCount));
  for (int i = 0; i < p.bandCount; i++) p.SaveState(p.firstLane + i, p.bands[i]);
  p.bandCount = 0;
}
