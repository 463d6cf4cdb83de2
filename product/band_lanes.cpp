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
// there. From then on gain and tuning glide, a step with each sample.
//
// Filters run in the moving form of dsp/filters/moving_gain.h. They remember e = y - x, which is simple for peaks: so
// there is a version for peaks alone, and one with shelves.

#include "product/band_lanes.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "dsp/filters/moving_gain.h"
#include "product/wide.h"

namespace {

using Lane = BandLanes::Lane;

constexpr int Width = BandLanes::Width, Stages = BandLanes::Stages;
constexpr int AdaptationInterval = 16;  // of the followers' release, in samples
constexpr double NearlyZero = 1e-15;
// From the lowest bit: detect, follow, design, filter.
constexpr unsigned AllStages = 0b1111, GlidingStages = 0b1100;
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
    Column cosine, sine, alpha, lift;  // of ZAudioFilters::Tuning
  } filter;
  struct Shape {
    Column isPeak, isShelf, isLow;  // 1 or 0
    Column side;                    // 1 for a low shelf, -1 for a high one, 0 for a peak
  } shape;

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
    // The level of digital silence sets the speed of the logarithmic release. It is the follower's own guard.
    detector.silentPower[lane] = NearlyZero * NearlyZero;

    const ZDynamicsProcessorFollower::Settings& f = d.followerSettings;
    follower.attack[lane] = d.follower.GetAttackCoefficient();
    follower.manualRelease[lane] = d.follower.GetReleaseCoefficient();
    follower.slowRelease[lane] = f.Release * f.SampleRate;
    follower.releaseStep[lane] = (std::max(f.Attack, 0.001) - f.Release) * f.SampleRate;

    const ZAudioFilters::Filter& section = record.filter.Sections()[0];
    const bool isPeak = section.type == ZAudioFilters::FilterType::Peak,
               isLow = section.type == ZAudioFilters::FilterType::LowShelf;
    shape.isPeak[lane] = isPeak;
    shape.isShelf[lane] = !isPeak;
    shape.isLow[lane] = isLow;
    shape.side[lane] = isPeak ? 0 : isLow ? 1 : -1;
  }

  void SetPlace(int lane, const ZAudioFilters::Tuning& tuning) {
    filter.cosine[lane] = tuning.cosine;
    filter.sine[lane] = tuning.sine;
    filter.alpha[lane] = tuning.alpha;
    filter.lift[lane] = tuning.lift;
  }
};

/// Replaces the values of one lane. Products with 0 and 1, since the compiler scalarizes masks here.
template <class W>
struct LaneChange {
  [[gnu::always_inline]] explicit LaneChange(int lane) : isIt(Units[lane]), isOther(1 - isIt) {}

  [[gnu::always_inline]] W operator()(const W& now, const W& next) const { return isOther * now + isIt * next; }
  [[gnu::always_inline]] void operator()(Column& now, const W& next) const { (*this)(W(now), next).Store(now); }
  /// All columns of what one stage needs.
  template <class Part>
  [[gnu::always_inline]] void TakeOver(Part& now, const Part& next) const {
    static_assert(sizeof(Part) % sizeof(Column) == 0);
    Column* const to = reinterpret_cast<Column*>(&now);
    const Column* const from = reinterpret_cast<const Column*>(&next);
    for (size_t i = 0; i < sizeof(Part) / sizeof(Column); i++) (*this)(to[i], W(from[i]));
  }

  W isIt, isOther;

 private:
  static constexpr auto Units = [] {
    std::array<Column, Width> units{};
    for (int lane = 0; lane < Width; lane++) units[lane].values[lane] = 1;
    return units;
  }();
};

/// What a filter remembers; the detectors' direct form needs x and y only when its coefficients change.
struct DetectorMemory {
  Column z1, z2, x, y;
};
struct FilterMemory {
  Column excess, slope, x;  // y - x, the slope of y, the last input
};

template <class W>
struct Detector {
  W z1, z2, x, y;

  [[gnu::always_inline]] explicit Detector(const DetectorMemory& memory)
      : z1(memory.z1), z2(memory.z2), x(memory.x), y(memory.y) {}
  [[gnu::always_inline]] void Store(DetectorMemory& memory) const {
    z1.Store(memory.z1);
    z2.Store(memory.z2);
    x.Store(memory.x);
    y.Store(memory.y);
  }
  [[gnu::always_inline]] void Step(const W& next, const Settings::Detector& s) {
    x = next;
    y = W(s.b0) * x + z1;
    z1 = W(s.b1) * x + z2 - W(s.a1) * y;
    z2 = W(s.b2) * x - W(s.a2) * y;
  }
  /// The same output and slope with other coefficients: see ZAudioFilters::MovingSection.
  [[gnu::always_inline]] void Retune(const Settings::Detector& from, const Settings::Detector& to,
                                     const LaneChange<W>& change) {
    const auto withoutSlope = [&](const Settings::Detector& s) __attribute__((always_inline)) {
      return 0.5 * ((1 - W(s.a1) - W(s.a2)) * y + (W(s.b1) + W(s.b2) - W(s.b0)) * x);
    };
    const auto getTurn = [](const Settings::Detector& s) __attribute__((always_inline)) {
      const W sum = 1 + W(s.a2), square = (sum + W(s.a1)) * (sum - W(s.a1)), root = SquareRoot(square);
      return 0.25 * (root + square / root);  // that root alone has only the precision of a float
    };
    const W slope = (withoutSlope(from) - z1) / getTurn(from);
    z1 = change(z1, withoutSlope(to) - getTurn(to) * slope);
    z2 = change(z2, W(to.b2) * x - W(to.a2) * y);
  }
};

/// In dB, for levels that the follower gives.
template <class W>
[[gnu::always_inline]] inline W GetWantedGain(const Settings::Gain& s, const W& level) {
  W x = level * W(s.levelGain);
  x = Select(W(0) < W(s.squared), SquareRoot(x), x) - W(s.threshold);
  x = Maximum(x, 0) * W(s.depth);
  return Minimum(Maximum(x, W(s.lowest)), W(s.highest)) + W(s.gain);
}

template <class W>
struct Filter {
  W excess, slope, x;

  [[gnu::always_inline]] explicit Filter(const FilterMemory& memory)
      : excess(memory.excess), slope(memory.slope), x(memory.x) {}
  [[gnu::always_inline]] void Store(FilterMemory& memory) const {
    excess.Store(memory.excess);
    slope.Store(memory.slope);
    x.Store(memory.x);
  }
};

}  // namespace

struct BandLanes::Pipeline {
  /// Takes `frames` new samples and then `rest` steps without any. The pointers are those of the first new sample.
  template <class Vectors, bool withShelves, bool glides>
  void Run(float* left, float* right, int frames, int rest);
  void Run(float* left, float* right, int frames, int rest) {
    (*version)[2 * hasShelves + isGliding](*this, left, right, frames, rest);
  }
  template <bool withShelves, bool glides>
  static void RunInEights(Pipeline& p, float* left, float* right, int frames, int rest);
  template <bool withShelves, bool glides>
  static void RunInFours(Pipeline& p, float* left, float* right, int frames, int rest);
  /// For peaks at rest, gliding peaks, shelves at rest, gliding shelves.
  using Version = std::array<void (*)(Pipeline& p, float* left, float* right, int frames, int rest), 4>;
  /// What this processor can run, the fastest first.
  static std::span<const Version> GetVersions();

  void LoadState(int lane, const Lane& band);
  void SaveState(int lane, const Lane& band) const;
  /// Takes over changes of the records since the last call, before as many samples are run.
  void FollowRecords(int frames);
  /// The stages will take over the band's settings with the next sample.
  void Change(int band, unsigned stages);

  const Version* version = nullptr;
  std::array<Lane, Width> bands;
  std::array<unsigned, Width> strengthRevisions{}, tuningRevisions{};  // of the records, as the settings have them
  int bandCount = 0;
  int firstLane = 0;  // the bands take the last lanes, so that the result always leaves the last one
  float* end[2] = {};

  int time = 0;  // steps, and samples, since the start
  Settings settings;
  Settings next;             // what changes with the first sample of a call; valid only where `changes` says so
  Column pace, glidesThere;  // of these changes: the part that each sample makes; 0 and 0: all at once, else 1
  unsigned changes = 0;      // a bit for each stage of each band, in the order in which a sample passes them
  int changeTime = 0;        // of that sample
  Column firsts;             // 1 for the lane of the first band
  Column numbers;            // of the lanes
  Column delays;             // steps until a sample reaches the lane
  Column releasesManually;   // 1 or 0
  Column places;             // in a round of steps: where a lane's release is adapted; -1 without
  unsigned adaptations = 0;  // a bit for each place that a lane has
  bool hasShelves = false;

  // What glides, and the step that each sample makes.
  bool isGliding = false;
  Column cosineStep, sineStep, alphaStep, liftStep;
  Column gainRest, gainStep;  // dB from the gain that is wanted to that which is heard

  // Filter and follower states.
  DetectorMemory detectors[2];
  FilterMemory filters[2];
  Column detected;  // power
  Column followedLevel, followedLogarithm;
  Column release;
  Column gain;  // dB

  // Pipeline registers between the stages.
  Column waiting[Stages - 1][2];  // the signal, until its filter is designed
  Column result[2];
  Column level, logarithm;    // that the detector hears
  Column followed, designed;  // levels: of the next sample for the design, and of the one before it
  Column root;                // of the amplitude
};

void BandLanes::Pipeline::LoadState(int lane, const Lane& band) {
  const BandState* const states[] = {band.left, band.right};
  const bool hasDetector = band.record->dynamics.filter.Count() > 0;  // else its state is that of an earlier one
  for (int c = 0; c < 2; c++) {
    const ZAudioFilters::FilterState detector = hasDetector ? states[c]->detector[0] : ZAudioFilters::FilterState();
    detectors[c].z1[lane] = detector.z1, detectors[c].z2[lane] = detector.z2;
    detectors[c].x[lane] = detector.x, detectors[c].y[lane] = detector.y;
    const ZAudioFilters::FilterState& filter = states[c]->filter[0];
    filters[c].excess[lane] = filter.y - filter.x;
    filters[c].slope[lane] = filter.z1;
    filters[c].x[lane] = filter.x;
  }
  const ZDynamicsProcessorFollower::State& follower = band.left->follower;
  detected[lane] = follower.Detector;
  followedLevel[lane] = follower.Level + NearlyZero;
  followedLogarithm[lane] = std::log(followedLevel[lane]);
  release[lane] = follower.ReleaseCoefficient;
  gain[lane] = 0;
  places[lane] = -1;
  releasesManually[lane] = !IsAdaptive(*band.record);
  if (!IsAdaptive(*band.record)) return;
  const int place = (AdaptationInterval - follower.Counter + int(delays[lane])) % AdaptationInterval;
  places[lane] = place;
  adaptations |= 1u << place;
}

void BandLanes::Pipeline::SaveState(int lane, const Lane& band) const {
  BandState* const states[] = {band.left, band.right};
  for (int c = 0; c < 2; c++) {
    const DetectorMemory& detector = detectors[c];
    states[c]->detector[0] = {detector.z1[lane], detector.z2[lane], detector.x[lane], detector.y[lane]};
    const FilterMemory& filter = filters[c];
    states[c]->filter[0] = {filter.slope[lane], 0, filter.x[lane], filter.x[lane] + filter.excess[lane]};
    states[c]->gain = static_cast<float>(gain[lane]);
  }
  ZDynamicsProcessorFollower::State& follower = band.left->follower;
  follower.Detector = detected[lane];
  follower.Level = followedLevel[lane];
  if (places[lane] < 0) return;  // the state's manual release may be newer than ours
  follower.ReleaseCoefficient = release[lane];
  follower.Counter = (follower.Counter + time) % AdaptationInterval;
}

void BandLanes::Pipeline::Change(int band, unsigned stages) {
  const BandRecord& record = *bands[band].record;
  const int lane = firstLane + band;
  next.SetGain(lane, record);
  next.SetTuning(lane, record);
  next.SetPlace(lane, GetTuning(record.filter.Sections()[0]));
  glidesThere[lane] = record.motion.left > 0;
  pace[lane] = record.motion.left > 0 ? 1.0 / record.motion.left : 0;
  changes |= stages << band * Stages;
  changeTime = time;
}

void BandLanes::Pipeline::FollowRecords(int frames) {
  changes = 0;
  bool glides = false;
  for (int i = 0; i < bandCount; i++) {
    BandRecord& record = *bands[i].record;
    const bool isRetuned = std::exchange(tuningRevisions[i], record.tuningRevision) != record.tuningRevision;
    const bool isNew = std::exchange(strengthRevisions[i], record.strengthRevision) != record.strengthRevision;
    const int before = record.motion.left;
    record.motion.Follow(record, frames);
    if (time == 0) {
      settings.SetPlace(firstLane + i, record.motion.tunings[0]);
      if (record.motion.left > 0) {
        gainRest[firstLane + i] = record.GetGainDistance(*bands[i].left);
        Change(i, GlidingStages);
      }
    } else if (const bool hasArrived = isGliding && before == 0; isNew || hasArrived || record.motion.left != before) {
      Change(i, isRetuned ? AllStages : GlidingStages);
    }
    glides |= record.motion.left > 0;
  }
  isGliding = glides || changes;
}

template <class Vectors, bool withShelves, bool glides>
[[gnu::always_inline]] inline void BandLanes::Pipeline::Run(float* left, float* right, int frames, int rest) {
  using W = Wide<Vectors>;
  using Mask = typename W::Mask;

  Settings& s = settings;
  const int start = time, inputEnd = time + frames, lag = GetLag(bandCount);
  const W delay(delays), lanes(numbers);
  const Mask isFirst = W(0) < W(firsts);
  Detector<W> detector[] = {Detector<W>(detectors[0]), Detector<W>(detectors[1])};
  Filter<W> filter[] = {Filter<W>(filters[0]), Filter<W>(filters[1])};
  W nowDetected(detected), nowLevel(followedLevel), nowLogarithm(followedLogarithm), nowRelease(release), nowGain(gain);
  W signal[Stages - 1][2], out[2];
  for (int c = 0; c < 2; c++) {
    for (int i = 0; i < Stages - 1; i++) signal[i][c] = W(waiting[i][c]);
    out[c] = W(result[c]);
  }
  W heardLevel(level), heardLogarithm(logarithm), movedLevel(followed), lastLevel(designed), movedRoot(root);

  const auto glide = [](Column & value, const Column& valueStep) __attribute__((always_inline)) {
    (W(value) + W(valueStep)).Store(value);
  };
  const auto step = [&](int t, float inLeft, float inRight, bool edge) __attribute__((always_inline)) {
    // At the edges some lanes have no sample yet, or no more: what they remember stays.
    const auto keep = [&](int stage, W& now, const W& old) __attribute__((always_inline)) {
      if (!edge) return;
      const W sample = W(t - stage) - delay;
      now = Select((W(-1) < sample) & (sample < W(inputEnd)), now, old);
    };

    // Filter
    W filtered[2];
    {
      if constexpr (glides) {
        glide(s.filter.cosine, cosineStep);
        glide(s.filter.sine, sineStep);
        glide(s.filter.alpha, alphaStep);
        glide(s.filter.lift, liftStep);
      }
      const W A = movedRoot * movedRoot, more = A * A - 1;
      const W c(s.filter.cosine), n(s.filter.sine), alpha(s.filter.alpha), lift(s.filter.lift);
      W fromExcess, damping, turn, excessFromX, slopeFromX, low;
      if constexpr (withShelves) {
        const W isPeak(s.shape.isPeak), isShelf(s.shape.isShelf), side(s.shape.side), less = A - 1;
        const W twiceRoot = 2 * isShelf * movedRoot, form = isPeak * A + twiceRoot;
        const W tilt = side * c * less, damped = alpha * (isPeak + twiceRoot);
        const W scale = 1 / (A + isShelf + tilt + damped);
        fromExcess = scale * (c * (A + isShelf) + side * less);
        damping = scale * damped;
        turn = scale * n * form;
        excessFromX = scale * A * (isShelf * A + 1 - tilt + alpha * form) - 1;
        slopeFromX = scale * (more * (isPeak * lift + 0.5 * side * n * twiceRoot) + 2 * side * lift * (A * A - A));
        low = W(s.shape.isLow) * more;  // the gain at 0 Hz, less 1
      } else {
        const W scale = 1 / (A + alpha);
        fromExcess = scale * c * A;
        damping = scale * alpha;
        turn = scale * n * A;
        excessFromX = damping * more;
        slopeFromX = scale * lift * more;
      }
      const W keptExcess = fromExcess + damping, keptSlope = fromExcess - damping;
      for (int channel = 0; channel < 2; channel++) {
        Filter<W>& now = filter[channel];
        const W x = signal[Stages - 2][channel], oldX = now.x, change = x - oldX;
        const W oldExcess = now.excess, oldSlope = now.slope;
        const W steady = withShelves ? low * oldX : 0, excess = withShelves ? oldExcess - steady : oldExcess;
        now.excess = keptExcess * excess - turn * oldSlope + excessFromX * change;
        if (withShelves) now.excess = now.excess + steady;
        now.slope = turn * excess + keptSlope * oldSlope - slopeFromX * change;
        now.x = x;
        filtered[channel] = x + now.excess;
        keep(3, now.excess, oldExcess);
        keep(3, now.slope, oldSlope);
        keep(3, now.x, oldX);
      }
    }

    // Design
    {
      W x = GetWantedGain(s.gain, movedLevel);
      lastLevel = movedLevel;
      if constexpr (glides) {
        glide(gainRest, gainStep);
        x = x + W(gainRest);
      }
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
      Detector<W>& now = detector[c];
      const W oldZ1 = now.z1, oldZ2 = now.z2, oldX = now.x, oldY = now.y;
      now.Step(signal[0][c], s.detector);
      power = power + now.y * now.y;
      keep(0, now.z1, oldZ1);
      keep(0, now.z2, oldZ2);
      keep(0, now.x, oldX);
      keep(0, now.y, oldY);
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
    const LaneChange<W> change(firstLane + steps / Stages);
    const W speed(pace), isGradual(glidesThere), isSudden = 1 - isGradual;
    switch (steps % Stages) {
      case 0:
        for (Detector<W>& each : detector) each.Retune(s.detector, next.detector, change);
        return change.TakeOver(s.detector, next.detector);
      case 1: {
        const W isManual(releasesManually);
        nowRelease = change(nowRelease, isManual * W(next.follower.manualRelease) + (1 - isManual) * nowRelease);
        return change.TakeOver(s.follower, next.follower);
      }
      case 2: {
        const W reached = GetWantedGain(s.gain, lastLevel) + W(gainRest);
        change.TakeOver(s.gain, next.gain);
        const W distance = isGradual * (reached - GetWantedGain(s.gain, lastLevel));
        change(gainRest, distance);
        change(gainStep, -1 * speed * distance);
        return;
      }
      default:
        const auto go = [&](Column & now, Column & nowStep, const Column& to) __attribute__((always_inline)) {
          const W value(now), target(to);
          change(nowStep, speed * (target - value));
          change(now, isGradual * value + isSudden * target);
        };
        go(s.filter.cosine, cosineStep, next.filter.cosine);
        go(s.filter.sine, sineStep, next.filter.sine);
        go(s.filter.alpha, alphaStep, next.filter.alpha);
        go(s.filter.lift, liftStep, next.filter.lift);
        if (withShelves) change.TakeOver(s.shape, next.shape);
    }
  };
  const auto write = [&](int i) __attribute__((always_inline)) {
    if (start + i < lag) return;
    left[i - lag] = static_cast<float>(out[0].Last());
    right[i - lag] = static_cast<float>(out[1].Last());
  };

  int i = 0;
  const auto change = [&]() __attribute__((always_inline)) {
    const int steps = start + i - changeTime;
    if (glides && steps <= lag && (changes >> steps & 1)) changeSettings(steps);
  };
  for (const int filled = std::min(lag - start, frames); i < filled; i++) {
    change();
    step(start + i, left[i], right[i], true);
  }
  for (; i < frames; i++) {
    change();
    step(start + i, left[i], right[i], false);
    write(i);
  }
  for (; i < frames + rest; i++) {
    change();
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
  lastLevel.Store(designed);
  movedRoot.Store(root);
}

template <bool withShelves, bool glides>
[[gnu::target("arch=x86-64-v4")]] void BandLanes::Pipeline::RunInEights(Pipeline& p, float* left, float* right,
                                                                        int frames, int rest) {
  p.Run<InEights, withShelves, glides>(left, right, frames, rest);
}
template <bool withShelves, bool glides>
[[gnu::target("arch=x86-64-v3")]] void BandLanes::Pipeline::RunInFours(Pipeline& p, float* left, float* right,
                                                                       int frames, int rest) {
  p.Run<InFours, withShelves, glides>(left, right, frames, rest);
}

std::span<const BandLanes::Pipeline::Version> BandLanes::Pipeline::GetVersions() {
  static constexpr Version versions[] = {
      {RunInEights<false, false>, RunInEights<false, true>, RunInEights<true, false>, RunInEights<true, true>},
      {RunInFours<false, false>, RunInFours<false, true>, RunInFours<true, false>, RunInFours<true, true>}};
  static const int unusable = __builtin_cpu_supports("x86-64-v4") ? 0 : __builtin_cpu_supports("x86-64-v3") ? 1 : 2;
  return std::span(versions).subspan(unusable);
}

BandLanes::BandLanes(int version) : pipeline(std::make_unique<Pipeline>()) {
  if (version < GetVersionCount()) pipeline->version = &Pipeline::GetVersions()[version];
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
  p.hasShelves = false;
  p.cosineStep = p.sineStep = p.alphaStep = p.liftStep = p.gainRest = p.gainStep = {};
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
    p.hasShelves |= record.filter.Sections()[0].type != ZAudioFilters::FilterType::Peak;
    p.LoadState(lane, bands[i]);
  }
  p.isGliding = false;
}

bool BandLanes::CanContinue(const float* left, const float* right, int frames) const {
  const int lag = GetLag(pipeline->bandCount);
  return left == pipeline->end[0] && right == pipeline->end[1] && pipeline->time > lag && frames > lag;
}

void BandLanes::Continue(float* left, float* right, int frames) {
  Pipeline& p = *pipeline;
  p.FollowRecords(frames);
  p.Run(left, right, frames, 0);
  for (const Lane& band : GetBands()) band.record->motion.Advance(*band.record, frames);
  p.end[0] = left + frames;
  p.end[1] = right + frames;
}

void BandLanes::Finish() {
  Pipeline& p = *pipeline;
  if (p.bandCount == 0) return;
  p.Run(p.end[0], p.end[1], 0, GetLag(p.bandCount));
  for (int i = 0; i < p.bandCount; i++) p.SaveState(p.firstLane + i, p.bands[i]);
  p.bandCount = 0;
}
