#include "product/band_glide.h"

#include <cmath>
#include <limits>

namespace {

/// What glides, in the order of `Reaches`.
template <class Settings>
auto GetNumbers(Settings& s) {
  return std::array{
      &s.gain,      &s.depth,     &s.logFrequency, &s.width,     &s.harmonics.depth, &s.harmonics.semitones,
      &s.threshold, &s.levelGain, &s.curveShift,   &s.curveScale};
}
/// How much of a band each number changes.
constexpr BandChange Reaches[] = {BandChange::Strength, BandChange::Strength, BandChange::Tuning,   BandChange::Tuning,
                                  BandChange::Form,     BandChange::Form,     BandChange::Strength, BandChange::Form,
                                  BandChange::Form,     BandChange::Form};
constexpr int Gain = 0, Depth = 1, Frequency = 2, Semitones = 5, FirstOfDynamics = 6;

/// dB. A gain that only passes 0 doesn't end the band.
constexpr double NextToNothing = 1e-9;

constexpr double LowFilter = 2.4;  // log10 of Hz
constexpr double Octave = 0.30103;

/// Low slopes lift all that lies below the sound by up to 90 dB, so that a fast movement would overshoot far.
double GetFarthestStep(const BandSettings& now, int number) {
  if (now.kind != FilterKind::LowSlope || number > Frequency) return std::numeric_limits<double>::infinity();
  // At 20 Hz they take their time, 45 dB a second, and at 100 Hz they move as fast as others.
  const double octaves = (now.logFrequency - BandPoint::LowestFrequency) / Octave;
  return (number == Frequency ? 0.0003 : 0.03) * std::exp2(2 * octaves);
}

/// Slopes begin at 5 Hz, wherever they end.
bool IsLow(const BandSettings& band) {
  return band.logFrequency <= LowFilter || band.kind == FilterKind::LowSlope;
}

/// Such a band sounds like none when its gain and its depth are 0.
bool MovesByGain(const BandSettings& band) {
  return band.HasGain() && !band.alone && !band.monitored;
}

}  // namespace

bool BandGlide::NeedsFade(const BandSettings& from, const BandSettings& to) {
  const auto isSlow = [](const BandSettings& band) {  // see GetFarthestStep
    return band.IsAudible() && band.kind == FilterKind::LowSlope;
  };
  if (from == to) return false;
  if (isSlow(from) || isSlow(to)) return true;
  if (from.IsAudible() && to.IsAudible()) return !from.CanGlideTo(to);
  return (from.IsAudible() && !MovesByGain(from)) || (to.IsAudible() && !MovesByGain(to));
}

void BandGlide::Jump(const BandSettings& wanted, BandSettings& now) {
  static_assert(std::size(Reaches) == Count);
  now = wanted;
  const auto numbers = GetNumbers(now);
  for (int i = 0; i < Count; i++) glides[i].Jump(*numbers[i]);
  news = BandChange::None;
  hasForm = true;
  moving = 0;
}

void BandGlide::Begin(const BandSettings& wanted, BandSettings& now) {
  Jump(wanted, now);
  // A low filter would remember for long what it has not heard. At 0 dB it has nothing to remember.
  if (!wanted.IsAudible() || !MovesByGain(wanted) || !IsLow(wanted)) return;
  now.gain = NextToNothing;
  // A band that its dynamics hold down stays dynamic, however softly, and knows the level when its gain comes.
  now.depth = std::min(0.01 * wanted.depth, 0.0);
  glides[Gain].Jump(now.gain);
  glides[Depth].Jump(now.depth);
  Aim(wanted, now);
}

void BandGlide::Aim(const BandSettings& aim, const BandSettings& now) {
  const auto next = GetNumbers(aim), last = GetNumbers(now);
  for (int i = 0; i < Count; i++) {
    aims[i] = *next[i];
    if (aims[i] != *last[i]) moving |= 1u << i;
  }
  news = BandChange::None;
}

void BandGlide::TakeForm(const BandSettings& wanted, BandSettings& now) {
  BandSettings next = wanted;
  const auto from = GetNumbers(now), to = GetNumbers(next);
  for (int i = 0; i < Count; i++) *to[i] = *from[i];
  now = next;
  hasForm = true;
}

BandChange BandGlide::GlideTo(const BandSettings& wanted, BandSettings& now) {
  // What had no effect yet begins where it is wanted.
  if (now.harmonics.depth == 0) glides[Semitones].Jump(wanted.harmonics.semitones);
  if (now.depth == 0) {
    const auto next = GetNumbers(wanted);
    for (int i = FirstOfDynamics; i < Count; i++) glides[i].Jump(*next[i]);
  }
  BandChange change = BandChange::None;
  if (news == BandChange::Form || !hasForm) {
    change = BandChange::Form;
    TakeForm(wanted, now);
  } else if (now.attack != wanted.attack || now.release != wanted.release) {
    change = BandChange::Timing;
    now.attack = wanted.attack;
    now.release = wanted.release;
  }
  Aim(wanted, now);
  return change;
}

/// Decides how the band gets to what is wanted. False: there is nothing left to glide.
bool BandGlide::Accept(const BandSettings& wanted, bool mayFade, BandSettings& now, Step& step) {
  const bool isHeard = now.IsAudible(), willBeHeard = wanted.IsAudible();
  const auto jumpUnheard = [&] {
    Jump(wanted, now);
    step = {BandChange::Form, false};
  };
  if (!isHeard && !willBeHeard) {
    jumpUnheard();
    return false;
  }
  if (!isHeard && MovesByGain(wanted)) {
    jumpUnheard();
    now.gain = now.depth = 0;
    for (int i : {Gain, Depth}) glides[i].Jump(0);
    Aim(wanted, now);
    return true;
  }
  if (isHeard && !willBeHeard && MovesByGain(now)) {
    BandSettings silent = now;
    silent.gain = silent.depth = 0;
    Aim(silent, now);
    hasForm = false;
    return true;
  }
  if (isHeard && willBeHeard && now.CanGlideTo(wanted)) {
    step.change = GlideTo(wanted, now);
    return true;
  }
  if (!mayFade) return true;
  Begin(wanted, now);
  step = {BandChange::Form, true};
  return false;
}

BandGlide::Step BandGlide::Advance(const BandSettings& wanted, bool mayFade, const GlideTicks& ticks,
                                   BandSettings& now) {
  Step step;
  if (IsResting()) return step;
  if (news != BandChange::None && !Accept(wanted, mayFade, now, step)) return step;
  const auto numbers = GetNumbers(now);
  for (int i = 0; i < Count; i++) {
    if (!(moving >> i & 1)) continue;
    double& value = *numbers[i];
    const double last = value, target = glides[i].Advance(aims[i], ticks);
    if (const double farthest = GetFarthestStep(now, i); std::abs(target - last) <= farthest)
      value = target;
    else
      value = last + std::copysign(farthest, target - last);
    if (value != last) step.change = std::max(step.change, Reaches[i]);
    if (glides[i].IsResting() && value == target) moving &= ~(1u << i);
  }
  if (moving != 0 && now.gain == 0 && now.depth == 0) now.gain = NextToNothing;
  return step;
}
