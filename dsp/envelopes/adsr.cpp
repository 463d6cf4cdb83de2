/*
 * Builds an envelope curve from stage times or from two drawn shapes, and moves players along it.
 * Both builders lay the stages out in frames and record where each one ends; the players'
 * positions are measured against these ends. The sustain is a short stretch of the curve on which
 * a player stands still while its Hold counts down. Since a rebuild moves the ends under running
 * players, Advance and NoteOff first put a held player back in place.
 */
#include "dsp/envelopes/adsr.h"

#include <algorithm>
#include <cmath>

#include "dsp/envelopes/envelope_xml.h"

namespace {

// The Hold of a note without a known end. Subtracting frames from so large a double doesn't change
// it, so it can be tested with ==.
constexpr double Held = 1e50;
constexpr double SustainSeconds = 0.05;

// A setting as InRange and Serialize both need it; the key is its attribute name in stored items.
struct Field {
  const char* key;
  double ZADSRSettings::*value;
  double minimum, maximum;
};
constexpr Field Fields[] = {
    {"Attack", &ZADSRSettings::Attack, 0, 10},         {"Release", &ZADSRSettings::Release, 0, 10},
    {"Delay", &ZADSRSettings::Delay, 0, 10},           {"Hold", &ZADSRSettings::Hold, 0, 10},
    {"Decay", &ZADSRSettings::Decay, 0, 10},           {"AttackShape", &ZADSRSettings::AttackShape, -1, 1},
    {"DecayShape", &ZADSRSettings::DecayShape, -1, 1}, {"ReleaseShape", &ZADSRSettings::ReleaseShape, -1, 1},
    {"Sustain", &ZADSRSettings::Sustain, 0, 1},        {"Smoothing", &ZADSRSettings::Smoothing, 0, 1},
};

// What the envelope is built from: settings from outside keep what they hold, but don't put the stages out of order.
ZADSRSettings InRange(const ZADSRSettings& settings) {
  // A setting that is infinite or NaN keeps the default from here.
  ZADSRSettings result;
  for (const Field& field : Fields)
    if (const double value = settings.*field.value; std::isfinite(value))
      result.*field.value = std::clamp(value, field.minimum, field.maximum);
  return result;
}

// Stages may be shortened while a note is held. Its player then stands behind the sustain, and belongs back in it.
void KeepInSustain(ZADSR::Player& player, const ZADSR::StageEnds& ends) {
  const bool isHeld = player.Hold == Held && player.Position != ZADSR::Player().Position;
  if (isHeld && player.Position >= ends.Sustain) player.Position = ends.Decay;
}

}  // namespace

ZADSR::ZADSR() {
  EnvelopeAttack.AddEndPoints(0, 0.5);
  ZEnvelope::ControlPoint top;
  top.X = 0.5;
  top.Y = 1;
  EnvelopeAttack.Points.insert(EnvelopeAttack.Points.begin() + 1, top);
  EnvelopeRelease.AddEndPoints(1, 0);
  UpdateEnvelope();
}

// Set and Serialize call this with the lock already held, so it must be re-entrant.
void ZADSR::UpdateEnvelope() {
  ZSynchronizerGuard guard(Lock);
  const ZADSRSettings settings = InRange(*this);
  if (CustomShape)
    BuildDrawnShapes(settings);
  else
    BuildStages(settings);
  // Levels are read from the computer, not from the points, so it is built last.
  computer.Build(envelope);
}

void ZADSR::CopyTo(Snapshot& copy) const {
  ZSynchronizerGuard guard(Lock);
  copy.settings = *this;
  copy.customShape = CustomShape;
  copy.envelope = envelope;
}

void ZADSR::Set(double ZADSRSettings::*setting, double value) {
  ZSynchronizerGuard guard(Lock);
  this->*setting = value;
  UpdateEnvelope();
}

void ZADSR::SetCustomShape(bool on) {
  ZSynchronizerGuard guard(Lock);
  CustomShape = on;
  UpdateEnvelope();
}

void ZADSR::BuildStages(const ZADSRSettings& settings) {
  ends.Delay = SampleRate * settings.Delay;
  ends.Attack = ends.Delay + SampleRate * settings.Attack;
  ends.Hold = ends.Attack + SampleRate * settings.Hold;
  ends.Decay = ends.Hold + SampleRate * settings.Decay;
  // At 44100 Hz the sustain takes 2205 frames of the curve, however long the note lasts.
  ends.Sustain = ends.Decay + SampleRate * SustainSeconds;
  ends.Release = ends.Sustain + SampleRate * settings.Release;

  envelope.Points.clear();
  envelope.MinX = envelope.MinY = 0;
  envelope.MaxX = ends.Release;
  envelope.MaxY = 1;
  auto add = [&](double x, double y, double curvature, double smoothLeft, double smoothRight) {
    ZEnvelope::ControlPoint& point = envelope.Points.emplace_back();
    point.X = x;
    point.Y = y;
    point.Curvature = curvature;
    point.SmoothX1 = smoothLeft;
    point.SmoothX2 = smoothRight;
    point.Flags = 0;
  };
  const double smoothing = settings.Smoothing;
  // A point's curvature bends the stretch after it, so each shape sits on the point where its
  // stage begins. Without a delay, this point begins the attack.
  add(0, 0, -settings.AttackShape, 0, 0);
  if (ends.Delay > 0) add(ends.Delay, 0, -settings.AttackShape, smoothing, smoothing);
  add(ends.Attack, 1, settings.DecayShape, smoothing, smoothing);
  if (ends.Attack < ends.Hold) add(ends.Hold, 1, settings.DecayShape, smoothing, smoothing);
  if (settings.Sustain < 1) add(ends.Decay, settings.Sustain, 0, smoothing, 0);
  add(ends.Sustain, settings.Sustain, settings.ReleaseShape, 0, 0);
  add(ends.Release, 0, 0, 0, 0);
}

void ZADSR::BuildDrawnShapes(const ZADSRSettings& settings) {
  const double attack = SampleRate * settings.Attack, release = SampleRate * settings.Release;
  ends.Delay = 0;
  // Delay, Hold, Decay and Sustain don't count here: the drawn attack leads straight into the
  // sustain, at the level of its last point.
  ends.Attack = ends.Hold = ends.Decay = attack;
  ends.Sustain = attack + SampleRate * SustainSeconds;
  ends.Release = ends.Sustain + release;

  envelope = EnvelopeAttack;
  ScaleCurveX(envelope, attack);
  envelope.MinX = 0;
  envelope.MaxX = ends.Release;

  releasePart = EnvelopeRelease;
  ScaleCurveX(releasePart, release);
  OffsetCurve(releasePart, ends.Sustain, 0, false);
  // The release has to start at the level where the attack ends: from 1 down to 0.5 it is scaled
  // by 0.5. A start at 0 can't be scaled.
  if (!envelope.Points.empty() && !releasePart.Points.empty() && std::abs(releasePart.Points[0].Y) >= 1e-50)
    ScaleCurveY(releasePart, envelope.Points.back().Y / releasePart.Points[0].Y, true);
  releasePart.NormalizeValues();
  envelope.Points.insert(envelope.Points.end(), releasePart.Points.begin(), releasePart.Points.end());
  envelope.ClampPoints();
}

// The same as one step for each frame: up to the sustain, through what is left of the hold, and on.
double ZADSR::Advance(Player& player, double frames) {
  KeepInSustain(player, ends);
  double& x = player.Position;
  const double value = computer.GetValueAt(x);
  if (x < ends.Decay) {
    // Whole steps, as single frames would take them: from 8 to an end at 10.5 it takes 3 and lands
    // on 11.
    double steps = std::min(frames, std::ceil(ends.Decay - x));
    x += steps;
    frames -= steps;
  }
  if (frames > 0 && x >= ends.Decay && x < ends.Sustain) {
    // The position stays while Hold runs down. With 3 left, 10 frames spend 3 here, 1 on the jump
    // to the release and 6 in it.
    double held = std::min(frames, std::floor(std::max(player.Hold, 0.0)));
    player.Hold -= held;
    frames -= held;
    if (frames > 0) {
      x = ends.Sustain;
      frames -= 1;
    }
  }
  // A fraction of a frame may have gone below 0 in the jump.
  x += std::max(frames, 0.0);
  return value;
}

void ZADSR::Retrigger(Player& player, double position) {
  double& x = player.Position;
  player.Hold = Held;
  // Before the end of the hold a player just goes on. After the release it starts afresh at
  // `position`; in between it moves to where the attack has the current level, so that the sound
  // doesn't jump.
  if (x < ends.Hold) return;
  if (x >= ends.Release) {
    x = position;
    return;
  }
  const double level = computer.GetValueAt(x);
  double low = ends.Delay, high = ends.Attack;
  if (!CustomShape && std::abs(AttackShape) < 1e-50) {
    x = low + (high - low) * level;
    return;
  }
  // After 20 halvings even an attack of 10 s at 44100 Hz, 441000 frames, is narrowed to less than
  // half a frame.
  for (int round = 0; round < 20; round++) {
    double middle = (low + high) / 2;
    (computer.GetValueAt(middle) < level ? low : high) = middle;
  }
  x = (low + high) / 2;
}

void ZADSR::NoteOff(Player& player, double frames) const {
  KeepInSustain(player, ends);
  // What remains of `frames` once the decay is over: with 4751 frames to go, 5000 leave a Hold of
  // 249. A negative Hold means no sustain, but attack and decay are still played to their end.
  if (player.Position < ends.Release) player.Hold = frames - std::max(ends.Decay - player.Position, 0.0);
}

void ZADSR::Serialize(const ZStoreRecord& store) {
  ZSynchronizerGuard guard(Lock);
  ZXMLItem& item = store.item;
  for (const Field& field : Fields) {
    double& value = this->*field.value;
    if (store.saving)
      item.SetAttribute(field.key, value);
    else if (item.HasAttribute(field.key))
      value = item.GetDouble(field.key, ZADSRSettings().*field.value, -1e6, 1e6);
  }
  // Unlike the numbers above, which keep their value when the attribute is absent, this falls back
  // to off. That is why saving removes the attribute when it is off. Only the low byte counts: 256
  // reads as off.
  if (!store.saving)
    CustomShape = (item.GetInteger("CustomShape", 0, INT32_MIN, INT32_MAX) & 0xFF) != 0;
  else if (CustomShape)
    item.SetAttribute("CustomShape", true);
  else
    item.RemoveAttribute("CustomShape");
  StoreKept(store, "EnvelopeAttack", EnvelopeAttack);
  StoreKept(store, "EnvelopeRelease", EnvelopeRelease);
  if (!store.saving) UpdateEnvelope();
}
