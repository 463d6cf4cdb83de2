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
constexpr int AdaptationInterval = ZDynamicsProcessorFollower::AdaptationInterval;
constexpr double NearlyZero = 1e-15;
// A bit for each stage of a band.
constexpr unsigned DetectStage = 1, FollowStage = 2, DesignStage = 4, FilterStage = 8;
constexpr unsigned DesignOfAllBands = 0x44444444;
static_assert(Width * Stages <= std::numeric_limits<unsigned>::digits);

/// How much of the bands' settings is on its way. The less that is, the faster is the loop. Levels are watched only
/// where something may move.
enum class Motion { None, Gains, All };

bool IsAdaptive(const BandRecord& record) {
  return record.dynamics.followerSettings.ReleaseTimeMode != ZReleaseTimeMode::Manual;
}

/// The bands' coefficients, grouped by the stage that uses them.
struct Settings {
  struct Detector {
    Column b0, b1, b2, a1, a2;
  } detector;
  struct Retuning {
    Column fromZ1, fromX, fromY;  // what z1 becomes with a new detector
  } retuning;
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
    gain.threshold[lane] = d.threshold;
    gain.squared[lane] = d.shape == ZDynamicBandEqShape::Squared;
    gain.depth[lane] = d.depth, gain.lowest[lane] = d.lowest, gain.highest[lane] = d.highest;
    gain.gain[lane] = record.gain;
    gain.exponent[lane] = record.filter.Shares()[0] * (std::numbers::ln10 / 80);
  }

  void SetTimes(int lane, const BandDynamics& d) {
    const ZDynamicsProcessorFollower::Settings& f = d.followerSettings;
    follower.attack[lane] = d.follower.GetAttackCoefficient();
    follower.manualRelease[lane] = d.follower.GetReleaseCoefficient();
    follower.slowRelease[lane] = f.Release * f.SampleRate;
    follower.releaseStep[lane] = (std::max(f.Attack, 0.001) - f.Release) * f.SampleRate;
  }

  void SetDetector(int lane, const BandDynamics& d) {
    const ZAudioFilters::Taps taps = d.filter.Count() > 0 ? d.filter.Sections()[0].taps : ZAudioFilters::Taps();
    detector.b0[lane] = taps.b0, detector.b1[lane] = taps.b1, detector.b2[lane] = taps.b2;
    detector.a1[lane] = taps.a1, detector.a2[lane] = taps.a2;
  }

  /// The next detector goes on with the output and the slope of this one: see ZAudioFilters::MovingSection.
  void SetRetuning(int lane, const Detector& from) {
    struct Section {
      Section(const Detector& d, int lane)
          : turn(std::sqrt((1 + d.a2[lane]) * (1 + d.a2[lane]) - d.a1[lane] * d.a1[lane])),
            z1FromX((d.b1[lane] + d.b2[lane] - d.b0[lane]) / 2),
            z1FromY((1 - d.a1[lane] - d.a2[lane]) / 2) {}
      double turn, z1FromX, z1FromY;
    };
    const Section before(from, lane), after(detector, lane);
    const double turn = after.turn / before.turn;
    retuning.fromZ1[lane] = turn;
    retuning.fromX[lane] = after.z1FromX - turn * before.z1FromX;
    retuning.fromY[lane] = after.z1FromY - turn * before.z1FromY;
  }

  void SetShape(int lane, const ZAudioFilters::Filter& section) {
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
  /// Another detector takes over.
  [[gnu::always_inline]] void Retune(const Settings& to, const LaneChange<W>& change) {
    const Settings::Retuning& r = to.retuning;
    z1 = change(z1, W(r.fromZ1) * z1 + W(r.fromX) * x + W(r.fromY) * y);
    z2 = change(z2, W(to.detector.b2) * x - W(to.detector.a2) * y);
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
  template <class Vectors, bool withShelves, Motion moving>
  void Run(float* left, float* right, int frames, int rest);
  void Run(float* left, float* right, int frames, int rest) {
    (*version)[3 * hasShelves + static_cast<int>(motion)](*this, left, right, frames, rest);
    if (watched) TakeNoteOfLevels();
  }
  void TakeNoteOfLevels();
  template <bool withShelves, Motion moving>
  static void RunInEights(Pipeline& p, float* left, float* right, int frames, int rest);
  template <bool withShelves, Motion moving>
  static void RunInFours(Pipeline& p, float* left, float* right, int frames, int rest);
  /// For peaks alone, by Motion, then for shelves too.
  using Version = std::array<void (*)(Pipeline& p, float* left, float* right, int frames, int rest), 6>;
  /// What this processor can run, the fastest first.
  static std::span<const Version> GetVersions();

  void LoadState(int lane, const Lane& band);
  void SaveState(int lane, const Lane& band) const;
  /// The stages for which a record has other settings than its lane.
  unsigned GetNews(int band) const;
  /// True when FollowRecords would change something.
  bool HasNews(int frames) const;
  /// Takes over changes of the records since the last call, before as many samples are run.
  void FollowRecords(int frames);
  /// The stages will take over the band's settings with the next sample.
  void Change(int band, unsigned stages);
  /// True while the last changes are still on their way through the bands.
  bool IsChanging() const { return changes != 0 && time - changeTime <= GetLag(bandCount); }

  struct Revisions {
    explicit Revisions(const BandRecord& record)
        : strength(record.strengthRevision), timing(record.timingRevision), tuning(record.tuningRevision) {}
    Revisions() = default;
    unsigned strength = 0, timing = 0, tuning = 0;
  };
  const Version* version = nullptr;
  std::array<Lane, Width> bands;
  std::array<Revisions, Width> revisions;       // of the records, as the settings have them
  std::array<unsigned, Width> glidingStages{};  // that make a step with each sample
  int bandCount = 0;
  int firstLane = 0;  // the bands take the last lanes, so that the result always leaves the last one
  float* end[2] = {};

  int time = 0;  // steps, and samples, since the start
  Settings settings;
  Settings next;  // what changes with the first sample of a call; valid only where `changes` says so
  /// How the changes come: the part that each sample makes, and 1; or 0 and 0 for all at once.
  struct Way {
    void Set(int lane, int samples) {
      pace[lane] = samples > 0 ? 1.0 / samples : 0;
      isGradual[lane] = samples > 0;
    }
    Column pace, isGradual;
  } gainWay, filterWay;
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
  Motion motion = Motion::None;
  Column cosineStep, sineStep, alphaStep, liftStep;
  Column gainRest, gainStep;  // dB from the gain that is wanted to that which is heard

  // Filter and follower states.
  DetectorMemory detectors[2];
  FilterMemory filters[2];
  Column detected;  // power
  Column followedLevel, followedLogarithm;
  Column release;
  Column gain;  // dB

  const BandRecord* watched = nullptr;
  std::optional<Levels> levels;      // of that band
  Column lowestLevel, highestLevel;  // of all, in one call of Run

  // Pipeline registers between the stages.
  Column waiting[Stages - 1][2];  // the signal, until its filter is designed
  Column result[2];
  Column level, logarithm;    // that the detector hears
  Column followed, designed;  // levels: of the next sample for the design, and of the one before it
  Column wanted;              // dB: what the design made of that one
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

unsigned BandLanes::Pipeline::GetNews(int band) const {
  const BandRecord& record = *bands[band].record;
  const Revisions& known = revisions[band];
  if (known.strength == record.strengthRevision) return 0;
  return DesignStage | (known.timing != record.timingRevision ? FollowStage : 0) |
         (known.tuning != record.tuningRevision ? DetectStage | FilterStage : 0);
}

bool BandLanes::Pipeline::HasNews(int frames) const {
  for (int i = 0; i < bandCount; i++)
    if (GetNews(i) || (glidingStages[i] && bands[i].record->motion.left < frames)) return true;
  return false;
}

void BandLanes::Pipeline::Change(int band, unsigned stages) {
  const BandRecord& record = *bands[band].record;
  const ZAudioFilters::Filter& section = record.filter.Sections()[0];
  const int lane = firstLane + band;
  if (stages & DetectStage) {
    next.SetDetector(lane, record.dynamics);
    next.SetRetuning(lane, settings.detector);
  }
  if (stages & FollowStage) next.SetTimes(lane, record.dynamics);
  if (stages & DesignStage) next.SetGain(lane, record);
  if (stages & FilterStage) {
    next.SetShape(lane, section);
    next.SetPlace(lane, GetTuning(section));
  }
  const int left = record.motion.left;
  gainWay.Set(lane, left);
  filterWay.Set(lane, record.motion.isRetuning ? left : 0);
  glidingStages[band] = left == 0 ? 0 : record.motion.isRetuning ? DesignStage | FilterStage : DesignStage;
  changes |= stages << band * Stages;
  changeTime = time;
}

void BandLanes::Pipeline::TakeNoteOfLevels() {
  for (int i = 0; i < bandCount; i++) {
    if (bands[i].record != watched) continue;
    const auto low = static_cast<float>(lowestLevel[firstLane + i]),
               high = static_cast<float>(highestLevel[firstLane + i]);
    levels = levels ? Levels{std::min(levels->lowest, low), std::max(levels->highest, high)} : Levels{low, high};
  }
}

void BandLanes::Pipeline::FollowRecords(int frames) {
  if (!IsChanging()) changes = 0;
  unsigned gliding = 0;
  for (int i = 0; i < bandCount; i++) {
    BandRecord& record = *bands[i].record;
    const unsigned news = GetNews(i);
    revisions[i] = Revisions(record);
    const int before = record.motion.left;
    record.motion.Follow(record, frames);
    const int left = record.motion.left;
    if (time == 0) {
      const int lane = firstLane + i;
      settings.SetPlace(lane, record.motion.tunings[0]);
      if (left > 0) {
        gainRest[lane] = record.GetGainDistance(*bands[i].left);
        Change(i, record.motion.isRetuning ? DesignStage | FilterStage : DesignStage);
      }
    } else if (const bool hasArrived = left == 0 && glidingStages[i] != 0; news || hasArrived || left != before) {
      Change(i, news | glidingStages[i]);
    }
    gliding |= glidingStages[i] << i * Stages;
  }
  const unsigned all = changes | gliding;
  motion = all & ~DesignOfAllBands ? Motion::All : all != 0 || watched ? Motion::Gains : Motion::None;
}

template <class Vectors, bool withShelves, Motion moving>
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
  W heardLevel(level), heardLogarithm(logarithm), movedLevel(followed), lastLevel(designed), wantedGain(wanted),
      movedRoot(root);

  W lowest(nowLevel), highest(nowLevel);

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
      if constexpr (moving == Motion::All) {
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
      W x = wantedGain = GetWantedGain(s.gain, movedLevel);
      lastLevel = movedLevel;
      if constexpr (moving != Motion::None) {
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
      if constexpr (moving != Motion::None) {
        lowest = Minimum(lowest, nowLevel);
        highest = Maximum(highest, nowLevel);
      }
      keep(1, nowLogarithm, oldLogarithm);
      keep(1, nowRelease, oldRelease);
    }

    // Detect
    // The level of digital silence sets the speed of the logarithmic release. It is the follower's own guard.
    W power(NearlyZero * NearlyZero);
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
    if (moving == Motion::Gains || steps % Stages == 2) {
      const W reached = wantedGain + W(gainRest);
      change.TakeOver(s.gain, next.gain);
      const W distance = W(gainWay.isGradual) * (reached - GetWantedGain(s.gain, lastLevel));
      change(gainRest, distance);
      change(gainStep, -1 * W(gainWay.pace) * distance);
    } else if (steps % Stages == 0) {
      for (Detector<W>& each : detector) each.Retune(next, change);
      change.TakeOver(s.detector, next.detector);
    } else if (steps % Stages == 1) {
      const W isManual(releasesManually);
      nowRelease = change(nowRelease, isManual * W(next.follower.manualRelease) + (1 - isManual) * nowRelease);
      change.TakeOver(s.follower, next.follower);
    } else {
      const W speed(filterWay.pace), isGradual(filterWay.isGradual), isSudden = 1 - isGradual;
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
    if (moving != Motion::None && steps >= 0 && steps <= lag && (changes >> steps & 1)) changeSettings(steps);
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
  lowest.Store(lowestLevel);
  highest.Store(highestLevel);
  nowGain.Store(gain);
  heardLevel.Store(level);
  heardLogarithm.Store(logarithm);
  movedLevel.Store(followed);
  lastLevel.Store(designed);
  wantedGain.Store(wanted);
  movedRoot.Store(root);
}

template <bool withShelves, Motion moving>
[[gnu::target("arch=x86-64-v4")]] void BandLanes::Pipeline::RunInEights(Pipeline& p, float* left, float* right,
                                                                        int frames, int rest) {
  p.Run<InEights, withShelves, moving>(left, right, frames, rest);
}
template <bool withShelves, Motion moving>
[[gnu::target("arch=x86-64-v3")]] void BandLanes::Pipeline::RunInFours(Pipeline& p, float* left, float* right,
                                                                       int frames, int rest) {
  p.Run<InFours, withShelves, moving>(left, right, frames, rest);
}

std::span<const BandLanes::Pipeline::Version> BandLanes::Pipeline::GetVersions() {
  using enum Motion;
  static constexpr Version versions[] = {{RunInEights<false, None>, RunInEights<false, Gains>, RunInEights<false, All>,
                                          RunInEights<true, None>, RunInEights<true, Gains>, RunInEights<true, All>},
                                         {RunInFours<false, None>, RunInFours<false, Gains>, RunInFours<false, All>,
                                          RunInFours<true, None>, RunInFours<true, Gains>, RunInFours<true, All>}};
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
  const bool hasAVX512 = GetVersionCount() > 1;
  if (hasAVX512 && bands >= 4) return true;
  // A step takes as long as this many bands take for one frame, one after the other.
  const int cost = hasAVX512 ? 3 : 5;
  return GetVersionCount() > 0 && bands * frames > cost * (frames + Stages * bands);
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
    p.settings.SetDetector(lane, record.dynamics);
    p.settings.SetTimes(lane, record.dynamics);
    p.settings.SetGain(lane, record);
    p.settings.SetShape(lane, record.filter.Sections()[0]);
    p.revisions[i] = Pipeline::Revisions(record);
    p.glidingStages[i] = 0;
    p.hasShelves |= record.filter.Sections()[0].type != ZAudioFilters::FilterType::Peak;
    p.LoadState(lane, bands[i]);
  }
  p.motion = Motion::None;
}

bool BandLanes::CanContinue(const float* left, const float* right, int frames) const {
  const Pipeline& p = *pipeline;
  if (left != p.end[0] || right != p.end[1]) return false;
  // Changes that are still on their way leave no room for others.
  return !p.IsChanging() || !p.HasNews(frames);
}

void BandLanes::Continue(float* left, float* right, int frames) {
  Pipeline& p = *pipeline;
  p.FollowRecords(frames);
  p.Run(left, right, frames, 0);
  for (const Lane& band : GetBands()) band.record->motion.Advance(*band.record, frames);
  p.end[0] = left + frames;
  p.end[1] = right + frames;
}

void BandLanes::Watch(const BandRecord* record) {
  pipeline->watched = record;
  pipeline->levels.reset();
}

std::optional<BandLanes::Levels> BandLanes::TakeLevels() {
  return std::exchange(pipeline->levels, std::nullopt);
}

void BandLanes::Finish() {
  Pipeline& p = *pipeline;
  if (p.bandCount == 0) return;
  p.Run(p.end[0], p.end[1], 0, GetLag(p.bandCount));
  for (int i = 0; i < p.bandCount; i++) p.SaveState(p.firstLane + i, p.bands[i]);
  p.bandCount = 0;
}
