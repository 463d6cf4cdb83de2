#include "dsp/levels/level_follower.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "dsp/envelopes/envelope_computer.h"
#include "dsp/math/clones.h"
#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"

// A level moves towards the input by a law of its mode. Most laws keep a fixed part of the distance, but measure it in
// another domain: the level's logarithm, root or square. So a run of samples that all rise (or all fall) is followed in
// that domain, where a step is one multiplication, and brought back afterwards:
//
//     input    .9 .8 .2 .1 .1 .3 .9        level .7, logarithmic release, linear attack
//              attack| release      |attack
//
// Logarithms and their way back are computed for a whole block at once. Where it can, ZStretchFollower does the work:
// short runs, as noise has them, are slow.
//
// A tone whose zero crossings fall exactly on samples needs care: a logarithmic release would take each of these
// samples for silence, and read a sine at a quarter of the sample rate 11 dB too low. See CrossingDepth.

namespace {

constexpr int BlockSize = 256;
constexpr float NearlyZero = 1e-15f;  // keeps logarithms finite and denormal numbers away
constexpr double ShortestReleaseTime = 0.0001;
constexpr double HighestThreshold = 0.99;  // adaptive releases need some way from there to full level

/// The part of a distance that is left after one sample, for a time constant in samples. 0 moves at once.
double GetCoefficient(double samples) {
  return samples > 1e-50 ? std::exp(-1 / samples) : 0;
}

[[gnu::always_inline]] inline float ToPower(float sample) {
  return sample >= 0 && sample <= std::numeric_limits<float>::max() ? sample : 0;
}

[[gnu::always_inline]] inline float ToAmplitude(float power) {
  return std::sqrt(ToPower(power)) + NearlyZero;
}

BRENVIK_CLONES void ToAmplitudes(float* powers, int count) {
  for (int i = 0; i < count; i++) powers[i] = ToAmplitude(powers[i]);
}

/// The same with zero crossings bridged. `before` is the power of the sample before the first.
BRENVIK_CLONES void ToBridgedAmplitudes(float* powers, int count, float before) {
  constexpr float depth = ZDynamicsProcessorFollower::CrossingDepth, level = ZDynamicsProcessorFollower::CrossingLevel;
  const auto bridged = [](float power, float last) { return power < last * depth ? last * level : power; };
  // Backwards, so that each sample still finds the one before it as it was.
  for (int i = count - 1; i > 0; i--) powers[i] = ToAmplitude(bridged(powers[i], powers[i - 1]));
  powers[0] = ToAmplitude(bridged(powers[0], before));
}

}  // namespace

struct ZDynamicsProcessorFollower::Run {
  float* levels;  // the input, replaced by the level; -1 marks one that stands in `logarithms`
  float* logarithms;
  int end;
  double level;
  double coefficient;
  ZEnvelopeComputer* shape;
  // The last level that left the logarithmic domain, so that it goes back there for nothing.
  double knownLevel = 0, knownLogarithm = 0;
};

struct ZDynamicsProcessorFollower::ShapeComputers {
  ZEnvelopeComputer attack, release;
};

namespace {

struct Linear {
  static double To(double level) { return level; }
  static double From(double value) { return value; }
};
struct Root {
  static double To(double level) { return std::sqrt(level); }
  static double From(double value) { return value * value; }
};
struct Power {
  static double To(double level) { return level * level; }
  static double From(double value) { return std::sqrt(value); }
};
struct Logarithm {
  static double To(double level) { return std::log(level); }
  static double From(double value) { return std::exp(value); }
};

// How fast a blending law moves, from the distance between level and input.
struct Even {
  static double Get(ZEnvelopeComputer*, double distance) { return distance + 0.9; }
};
struct Steep {
  static double Get(ZEnvelopeComputer*, double distance) { return distance * 4 + 0.9; }
};
struct Squared {
  static double Get(ZEnvelopeComputer*, double distance) {
    double speed = std::max(0.9, distance * 2.1 + 0.7);
    return speed * speed;
  }
};
struct Drawn {
  static double Get(ZEnvelopeComputer* shape, double distance) {
    double speed = shape->GetValueAt(distance);
    return speed * speed + 1e-10;
  }
};

}  // namespace

// Follows from `index` on for as long as the input stays above the level (attack) or not above it (release). Takes at
// least one sample and returns the next index.
template <class Domain, bool attack>
int ZDynamicsProcessorFollower::FollowIn(Run& run, int index) {
  constexpr bool logarithmic = std::is_same_v<Domain, Logarithm>;
  auto getTarget = [&](int i) -> double { return logarithmic ? run.logarithms[i] : Domain::To(run.levels[i]); };
  auto put = [&](int i, double value) {
    if constexpr (logarithmic) {
      run.levels[i] = -1;
      run.logarithms[i] = static_cast<float>(value);
    } else {
      run.levels[i] = static_cast<float>(Domain::From(value));
    }
  };
  const double kept = run.coefficient, taken = 1 - kept;
  const double kept2 = kept * kept, kept3 = kept2 * kept, kept4 = kept2 * kept2;
  double value = logarithmic && run.level == run.knownLevel ? run.knownLogarithm : Domain::To(run.level);
  double target = getTarget(index);
  do {
    // Four samples cost the chain of values one step. They count if the run goes on for as long.
    if (run.end - index >= 4) {
      const double t1 = getTarget(index + 1), t2 = getTarget(index + 2), t3 = getTarget(index + 3);
      const double s0 = target * taken, s1 = s0 * kept + t1 * taken, s2 = s1 * kept + t2 * taken,
                   s3 = s2 * kept + t3 * taken;
      const double v0 = value * kept + s0, v1 = value * kept2 + s1, v2 = value * kept3 + s2, v3 = value * kept4 + s3;
      if ((attack == (t1 > v0)) & (attack == (t2 > v1)) & (attack == (t3 > v2))) {
        put(index, v0);
        put(index + 1, v1);
        put(index + 2, v2);
        put(index + 3, v3);
        value = v3;
        index += 4;
        if (index == run.end) break;
        target = getTarget(index);
        continue;
      }
    }
    value = value * kept + target * taken;
    put(index, value);
    if (++index == run.end) break;
    target = getTarget(index);
  } while (attack == (target > value));
  run.level = Domain::From(value);
  if constexpr (logarithmic) {
    run.knownLevel = run.level;
    run.knownLogarithm = value;
  }
  return index;
}

template <class Weight, bool logarithmic, bool attack>
int ZDynamicsProcessorFollower::FollowBlend(Run& run, int index) {
  const double speed = 1 - run.coefficient;
  double level = run.level;
  double logarithm = logarithmic ? std::log(level) : 0;
  do {
    double input = run.levels[index];
    double distance = attack ? input - level : level - input;
    double weight = std::min(Weight::Get(run.shape, distance) * speed, 1.0);
    if constexpr (logarithmic) {
      logarithm += (run.logarithms[index] - logarithm) * weight;
      level = std::exp(logarithm);
    } else {
      level += (input - level) * weight;
    }
    run.levels[index] = static_cast<float>(level);
    index++;
  } while (index < run.end && attack == (run.levels[index] > level));
  run.level = level;
  return index;
}

template <bool attack>
ZDynamicsProcessorFollower::Law ZDynamicsProcessorFollower::GetLaw(ZAttackReleaseMode mode) {
  constexpr Law linear{FollowIn<Linear, attack>, false}, root{FollowIn<Root, attack>, false},
      power{FollowIn<Power, attack>, false}, logarithmic{FollowIn<Logarithm, attack>, true},
      even{FollowBlend<Even, true, attack>, true};
  switch (mode) {
    case ZAttackReleaseMode::Slowest:
      return attack ? logarithmic : power;
    case ZAttackReleaseMode::Slow:
      return attack ? root : linear;
    case ZAttackReleaseMode::Medium:
      return attack ? even : root;
    case ZAttackReleaseMode::Fast:
      break;
    case ZAttackReleaseMode::Fastest:
      return attack ? power : even;
    case ZAttackReleaseMode::Extreme:
      return {attack ? FollowBlend<Steep, true, attack> : FollowBlend<Squared, true, attack>, true};
    case ZAttackReleaseMode::Custom:
      return {FollowBlend<Drawn, false, attack>, false};
    case ZAttackReleaseMode::CustomLogarithmic:
      return {FollowBlend<Drawn, true, attack>, true};
  }
  return attack ? linear : logarithmic;
}

void ZDynamicsProcessorFollower::CustomShapes::ResetCustomShapes() {
  ResetCurveToDefault(Attack);
  ResetCurveToDefault(Release);
}

ZDynamicsProcessorFollower::ZDynamicsProcessorFollower() {
  Setup(Settings());
}
ZDynamicsProcessorFollower::ZDynamicsProcessorFollower(ZDynamicsProcessorFollower&&) noexcept = default;
ZDynamicsProcessorFollower& ZDynamicsProcessorFollower::operator=(ZDynamicsProcessorFollower&&) noexcept = default;
ZDynamicsProcessorFollower::~ZDynamicsProcessorFollower() = default;

void ZDynamicsProcessorFollower::Setup(const Settings& settings, const CustomShapes* customShapes) {
  sampleRate = settings.SampleRate;
  attackCoefficient = GetCoefficient(settings.Attack * sampleRate);
  releaseCoefficient = GetCoefficient(settings.Release * sampleRate);
  holdCoefficient = GetCoefficient(settings.PeakHold * sampleRate);

  double window = settings.RMSLength * sampleRate;
  meanCoefficient = GetCoefficient(window);
  windowLength = std::min(window, 1e7);
  detectorMode = !(window > 1e-50)  ? DetectorMode::Peak
                 : settings.TrueRMS ? DetectorMode::TrueRMS
                                    : DetectorMode::SmoothRMS;

  attackLaw = GetLaw<true>(settings.AttackMode);
  releaseLaw = GetLaw<false>(settings.ReleaseMode);
  bridgesCrossings = releaseLaw.usesLogarithms && releaseCoefficient > 0;  // at once: the level is each sample's own
  if (std::max(settings.AttackMode, settings.ReleaseMode) >= ZAttackReleaseMode::Custom) {
    static const CustomShapes neutral;
    const CustomShapes& drawn = customShapes ? *customShapes : neutral;
    if (!shapes) shapes = std::make_unique<ShapeComputers>();
    shapes->attack.Build(drawn.Attack);
    shapes->release.Build(drawn.Release);
  }

  releaseTimeMode = settings.ReleaseTimeMode;
  const bool isUsual = settings.AttackMode == ZAttackReleaseMode::Fast &&
                       settings.ReleaseMode == ZAttackReleaseMode::Fast && releaseTimeMode == ZReleaseTimeMode::Manual;
  stretches = isUsual ? ZStretchFollower(1 - attackCoefficient, 1 - releaseCoefficient) : ZStretchFollower();
  threshold = std::min(settings.Threshold, HighestThreshold);
  shortestTime = std::max(settings.Attack, 0.001);
  longestTime = settings.Release;
  switch (releaseTimeMode) {
    case ZReleaseTimeMode::Manual:
      break;
    case ZReleaseTimeMode::Automatic:
    case ZReleaseTimeMode::AutomaticFast:
      shortestTime *= sampleRate;
      longestTime *= sampleRate;
      timeStep = AdaptationInterval * settings.AutoReleaseSpeed;
      break;
    case ZReleaseTimeMode::Linear1:
    case ZReleaseTimeMode::Linear2:
      timeStep = (longestTime - shortestTime) / (1 - threshold);
      break;
    case ZReleaseTimeMode::Opto:
      std::swap(shortestTime, longestTime);
      timeStep = (longestTime - shortestTime) / (1 - threshold);
      break;
  }
}

void ZDynamicsProcessorFollower::AttachStateToSettings(State& state) const {
  state.Counter = 0;
  // A window that fits goes on: changes of the other settings leave no hole in the mean.
  const int window = std::max(static_cast<int>(windowLength), 1);
  if (detectorMode == DetectorMode::TrueRMS && state.Mean.GetLength() != window) state.Mean.SetLength(window);
  if (releaseTimeMode == ZReleaseTimeMode::Manual) state.ReleaseCoefficient = releaseCoefficient;
}

void ZDynamicsProcessorFollower::ResetState(State& state) {
  state.Detector = state.Level = state.BlockMaximum = 0;
  state.ReleaseCoefficient = state.AdaptiveTime = 0;
  state.Counter = 0;
  state.Mean.Clear();
}

void ZDynamicsProcessorFollower::Process(State& state, float* samples, int count) {
  state.Level += NearlyZero;
  for (int done = 0; done < count; done += BlockSize) {
    int length = std::min(count - done, BlockSize);
    Detect(state, samples + done, length);
    Follow(state, samples + done, length);
  }
}

void ZDynamicsProcessorFollower::ProcessWithMaximum(State& state, float* samples, int count) {
  Process(state, samples, count);
  state.BlockMaximum = vec::maxAbs(samples, count);
}

void ZDynamicsProcessorFollower::Detect(State& state, float* samples, int count) const {
  const double hold = holdCoefficient;
  const auto before = static_cast<float>(state.Detector);
  double power = state.Detector;
  if (detectorMode == DetectorMode::Peak && hold == 0) {
    power = ToPower(samples[count - 1]);
  } else if (detectorMode == DetectorMode::Peak) {
    for (int i = 0; i < count; i++) {
      power = std::max<double>(ToPower(samples[i]), power * hold);
      samples[i] = static_cast<float>(power);
    }
  } else if (detectorMode == DetectorMode::SmoothRMS) {
    const double c = meanCoefficient;
    for (int i = 0; i < count; i++) {
      power = std::max(power * c + ToPower(samples[i]) * (1 - c), power * hold);
      samples[i] = static_cast<float>(power);
    }
  } else {
    ZMovingAverage mean = std::move(state.Mean);  // as a local, its sums stay in registers
    for (int i = 0; i < count; i++) {
      mean.Add(ToPower(samples[i]));
      power = std::max(mean.Mean(), power * hold);
      samples[i] = static_cast<float>(power);
    }
    state.Mean = std::move(mean);
  }
  state.Detector = power;
  bridgesCrossings ? ToBridgedAmplitudes(samples, count, before) : ToAmplitudes(samples, count);
}

void ZDynamicsProcessorFollower::Follow(State& state, float* levels, int count) {
  const auto followIn = [&]<int length>() {
    for (; count >= length; levels += length, count -= length)
      if (!stretches.Follow<length>(levels, state.Level)) FollowInRuns(state, levels, length);
  };
  if (stretches.IsUsable()) {
    followIn.operator()<ZStretchFollower::Length>();
    followIn.operator()<ZStretchFollower::ShortLength>();
  }
  if (count > 0) FollowInRuns(state, levels, count);
}

void ZDynamicsProcessorFollower::FollowInRuns(State& state, float* levels, int count) {
  const bool usesLogarithms = attackLaw.usesLogarithms || releaseLaw.usesLogarithms;
  float logarithms[BlockSize];
  if (usesLogarithms) {
    vec::copy(logarithms, levels, count);
    vec::log(logarithms, count);
  }

  Run run{levels, logarithms, 0, state.Level, 0, nullptr};
  const bool adapts = releaseTimeMode != ZReleaseTimeMode::Manual;
  for (int i = 0; i < count;) {
    run.end = adapts ? std::min(i + AdaptationInterval - state.Counter, count) : count;
    if (adapts) state.Counter += run.end - i;
    while (i < run.end) {
      bool attack = levels[i] > run.level;
      run.coefficient = attack ? attackCoefficient : state.ReleaseCoefficient;
      if (shapes) run.shape = attack ? &shapes->attack : &shapes->release;
      i = (attack ? attackLaw : releaseLaw).follow(run, i);
    }
    state.Level = run.level;
    if (adapts && state.Counter == AdaptationInterval) {
      state.Counter = 0;
      AdaptRelease(state);
    }
  }

  if (usesLogarithms) {
    vec::exp(logarithms, count);
    for (int i = 0; i < count; i++) levels[i] = levels[i] < 0 ? logarithms[i] : levels[i];
  }
}

void ZDynamicsProcessorFollower::AdaptRelease(State& state) const {
  const double above = state.Level - threshold;
  double time = 0;  // samples
  switch (releaseTimeMode) {
    case ZReleaseTimeMode::Manual:
      return;
    case ZReleaseTimeMode::Automatic:
    case ZReleaseTimeMode::AutomaticFast: {
      double step = releaseTimeMode == ZReleaseTimeMode::Automatic ? above * timeStep
                    : above > 0                                    ? timeStep
                                                                   : -timeStep;
      time = state.AdaptiveTime + step;
      time = state.AdaptiveTime = above > 0 ? std::min(time, longestTime) : std::max(time, shortestTime);
      break;
    }
    case ZReleaseTimeMode::Linear1: {
      // The square root of the way from the threshold to full level.
      double way = above > 0 ? std::sqrt(above / (1 - threshold)) : 0;
      time = std::max(shortestTime + (longestTime - shortestTime) * way, ShortestReleaseTime) * sampleRate;
      break;
    }
    case ZReleaseTimeMode::Linear2:
    case ZReleaseTimeMode::Opto:
      time = shortestTime + timeStep * std::clamp(above, 0.0, 1.0);
      // Without a threshold the release may become as short as it is set.
      if (threshold != 0) time = std::max(time, ShortestReleaseTime);
      time *= sampleRate;
      break;
  }
  state.ReleaseCoefficient = GetCoefficient(time);
}

const ZEnumNames& NamesOf(ZAttackReleaseMode) {
  static constexpr const char* names[] = {"Slowest", "Slow",    "Medium", "Fast",
                                          "Fastest", "Extreme", "Custom", "Custom (logarithmic)"};
  return EnumTable<names, ZAttackReleaseMode::Fast>;
}

const ZEnumNames& NamesOf(ZReleaseTimeMode) {
  static constexpr const char* names[] = {"Manual", "Automatic", "Automatic fast", "Linear 1", "Linear 2", "Opto"};
  return EnumTable<names>;
}
