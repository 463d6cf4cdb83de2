#include "product/band_glide.h"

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
constexpr int Semitones = 5, FirstOfDynamics = 6;

/// dB. A gain that only passes 0 doesn't end the band.
constexpr double NextToNothing = 1e-9;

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
    for (int i : {0, 1}) {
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
    value = glides[i].Advance(value, ticks);
    if (value != numbers[i].in(now)) step.change = std::max(step.change, numbers[i].reach);
    isResting &= glides[i].IsResting();
  }
  now = next;
  if (!isResting && now.gain == 0 && now.depth == 0) now.gain = NextToNothing;
  return step;
}
