#include "product/band_glide.h"

#include <cmath>
#include <limits>

namespace {

struct Number {
  double& (*in)(BandSettings&);
  BandChange reach;
};

constexpr Number numbers[] = {
    {[](BandSettings& s) -> double& { return s.gain; }, BandChange::Strength},
    {[](BandSettings& s) -> double& { return s.depth; }, BandChange::Strength},
    {[](BandSettings& s) -> double& { return s.logFrequency; }, BandChange::Tuning},
    {[](BandSettings& s) -> double& { return s.width; }, BandChange::Tuning},
    {[](BandSettings& s) -> double& { return s.harmonics.depth; }, BandChange::Form},
    {[](BandSettings& s) -> double& { return s.harmonics.semitones; }, BandChange::Form},
    {[](BandSettings& s) -> double& { return s.threshold; }, BandChange::Strength},
    {[](BandSettings& s) -> double& { return s.levelGain; }, BandChange::Form},
    {[](BandSettings& s) -> double& { return s.curveShift; }, BandChange::Form},
    {[](BandSettings& s) -> double& { return s.curveScale; }, BandChange::Form},
};
constexpr int Gain = 0, Depth = 1, Frequency = 2, Semitones = 5, FirstOfDynamics = 6;

/// dB. A gain that only passes 0 doesn't end the band.
constexpr double NextToNothing = 1e-9;

constexpr double LowFilter = 2.4;  // log10 of Hz
constexpr double Octave = 0.30103;

/// Low slopes lift all that lies below the sound by up to 90 dB: what moves them fast becomes a bang. So at 20 Hz they
/// take their time, 45 dB a second, and at 100 Hz they move as fast as others.
double GetFarthestStep(const BandSettings& now, int number) {
  if (now.kind != FilterKind::LowSlope || number > Frequency) return std::numeric_limits<double>::infinity();
  const double octaves = (now.logFrequency - BandPoint::LowestFrequency) / Octave;
  return (number == Frequency ? 0.0003 : 0.03) * std::exp2(2 * octaves);
}

/// Such a band sounds like none when its gain and its depth are 0.
bool MovesByGain(const BandSettings& band) {
  return band.HasGain() && !band.alone && !band.monitored;
}

}  // namespace

void BandGlide::Jump(const BandSettings& wanted, BandSettings& now) {
  static_assert(std::size(numbers) == Count);
  now = aim = wanted;
  for (int i = 0; i < Count; i++) glides[i].Jump(numbers[i].in(now));
  news = BandChange::None;
  isResting = true;
}

/// Decides how the band gets to what is wanted. False: there is nothing left to glide.
bool BandGlide::Accept(const BandSettings& wanted, bool mayFade, BandSettings& now, Step& step) {
  const bool isHeard = now.IsAudible(), willBeHeard = wanted.IsAudible();
  const auto jump = [&](bool jumps) {
    Jump(wanted, now);
    step = {BandChange::Form, jumps};
  };
  if (!isHeard && !willBeHeard) {
    jump(false);
    return false;
  }
  if (!isHeard && MovesByGain(wanted)) {
    jump(false);
    for (int i : {Gain, Depth}) {
      numbers[i].in(now) = 0;
      glides[i].Jump(0);
    }
    return true;
  }
  if (isHeard && !willBeHeard && MovesByGain(now)) {
    aim = now;
    aim.gain = aim.depth = 0;
    news = BandChange::None;
    return true;
  }
  if (isHeard && willBeHeard && now.CanGlideTo(wanted)) {
    step.change = news == BandChange::Form ? news : BandChange::Timing;
    aim = wanted;
    news = BandChange::None;
    // What had no effect yet begins where it is wanted.
    if (now.harmonics.depth == 0) glides[Semitones].Jump(aim.harmonics.semitones);
    if (now.depth == 0)
      for (int i = FirstOfDynamics; i < Count; i++) glides[i].Jump(numbers[i].in(aim));
    return true;
  }
  if (!mayFade) return true;
  jump(true);
  // A low filter would remember for long what it has not heard. At 0 dB it has nothing to remember.
  if (!willBeHeard || !MovesByGain(wanted) || wanted.logFrequency > LowFilter) return false;
  now.gain = NextToNothing;
  now.depth = 0;
  glides[Gain].Jump(now.gain);
  glides[Depth].Jump(0);
  isResting = false;
  return false;
}

BandGlide::Step BandGlide::Advance(const BandSettings& wanted, bool mayFade, const GlideTicks& ticks,
                                   BandSettings& now) {
  Step step;
  if (IsResting()) return step;
  if (news != BandChange::None && !Accept(wanted, mayFade, now, step)) return step;
  BandSettings next = aim;
  isResting = true;
  for (int i = 0; i < Count; i++) {
    double& value = numbers[i].in(next);
    const double last = numbers[i].in(now), target = glides[i].Advance(value, ticks);
    if (const double farthest = GetFarthestStep(now, i); std::abs(target - last) <= farthest)
      value = target;
    else
      value = last + std::copysign(farthest, target - last);
    if (value != last) step.change = std::max(step.change, numbers[i].reach);
    isResting &= glides[i].IsResting() && value == target;
  }
  now = next;
  if (!isResting && now.gain == 0 && now.depth == 0) now.gain = NextToNothing;
  return step;
}
