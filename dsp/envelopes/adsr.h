#pragma once

#include "core/threads/lock.h"
#include "core/xml/xml_item.h"
#include "dsp/envelopes/envelope.h"
#include "dsp/envelopes/envelope_computer.h"

/// The stages of a ZADSR. Times in seconds, 0 to 10; levels 0 to 1; shapes are curvatures, -1 to 1.
struct ZADSRSettings {
  double Delay = 0;
  double Attack = 0.01;  // also the length of a drawn attack
  double Hold = 0;
  double Decay = 0.01;
  double Release = 0.05;
  double Sustain = 0.5;
  double Smoothing = 0;  // of the corners between the stages
  double AttackShape = 0;
  double DecayShape = 0;
  double ReleaseShape = 0;

  bool operator==(const ZADSRSettings&) const = default;
};

/// The envelope of a note: delay, attack, hold, decay, sustain and release, or two drawn shapes.
///
///     adsr.Attack = 0.2;
///     adsr.UpdateEnvelope();                          // after each change
///     adsr.Retrigger(player, 0);                      // note on
///     double level = adsr.Advance(player, frames);    // once a block
///     adsr.NoteOff(player, 0);                        // note off
///
/// Players belong to their owner; several may share one ZADSR, on one thread at a time.
class ZADSR : public ZADSRSettings {
 public:
  ZADSR();

  double SampleRate = 44100;
  bool CustomShape = false;  // the drawn shapes take the place of the stages
  ZEnvelope EnvelopeAttack;  // both over 0 to 1
  ZEnvelope EnvelopeRelease;
  ZSynchronizer* Lock = nullptr;  // the owner's, held while the envelope is built; null for none

  /// The ends of the stages in samples. The sustain lasts 50 ms on the time axis and is left when the note ends.
  struct StageEnds {
    double Delay, Attack, Hold, Decay, Sustain, Release;
  };
  const StageEnds& GetEnds() const { return ends; }
  /// The whole envelope, x in samples.
  const ZEnvelope& GetEnvelope() const { return envelope; }

  /// A playback position in the envelope. A new player is idle.
  struct Player {
    double Position = 1e50;  // samples
    double Hold = 1e50;      // samples that the sustain goes on; 1e50 until the note ends
  };

  void UpdateEnvelope();

  // For editors. These take the lock, and the setters rebuild the envelope.

  struct Snapshot {
    ZADSRSettings settings;
    bool customShape = false;
    ZEnvelope envelope;

    bool operator==(const Snapshot&) const = default;
  };
  /// Reuses the memory of `copy`.
  void CopyTo(Snapshot& copy) const;
  void Set(double ZADSRSettings::*setting, double value);
  void SetCustomShape(bool on);

  // Playing.

  /// Returns the level at the player's position, then advances the player by `frames`.
  double Advance(Player& player, double frames);
  /// Note on. A finished envelope restarts at `position`; a falling one resumes its attack from its current level, so
  /// that it does not click.
  void Retrigger(Player& player, double position);
  /// `frames` from now the sustain ends.
  void NoteOff(Player& player, double frames) const;

  /// Saves the stages and the drawn shapes into the item or loads them. What the item lacks keeps its value, but a
  /// missing CustomShape is off.
  void Serialize(const ZStoreRecord& store);

 private:
  void BuildStages(const ZADSRSettings& settings);
  void BuildDrawnShapes(const ZADSRSettings& settings);

  StageEnds ends{};
  ZEnvelope envelope;
  ZEnvelope releasePart;  // kept, so that building again allocates nothing
  ZEnvelopeComputer computer;
};
