#pragma once

#include "dsp/envelopes/adsr.h"
#include "plugin/modulators/cached_function.h"
#include "plugin/modulators/modulator.h"

/// The gate of a modulator's ADSR envelope, driven by MIDI notes or by the input level. Under the plug-in's
/// channelCountLock.
class ZEnvelopeTrigger {
 public:
  using Settings = ZLFO::EnvelopeSettings;

  /// Silence, and an envelope that has ended.
  void Reset() { *this = ZEnvelopeTrigger(); }
  /// The modulator has not run for a while: what it heard before has ended, but for notes that are held.
  void BeginSound() {
    if (source == ZLFOEnvelopeMode::Audio) gate = 0;
    meanSquare = 0;
    if (gate == 0) player = ZADSR::Player();
  }
  /// What starts the envelope now; nothing in other modes. A source that is left ends what it has started.
  void SetSource(const ZADSR& envelope, std::optional<ZLFOEnvelopeMode> next) {
    if (next == source) return;
    source = next;
    if (gate > 0) envelope.NoteOff(player, 0);
    gate = 0;
  }

  /// Counts channels with held notes: the first starts the envelope, the last one to fall silent ends it. The note's
  /// frame lies in the next piece that Advance plays.
  void ProcessNote(ZADSR& envelope, const ZNoteRecord& note);
  /// A gate with hysteresis: opens above one threshold and closes below the other. A gate that opens and closes within
  /// one block is missed.
  void Listen(ZADSR& envelope, const Settings& settings, double sampleRate, const float* const* channels,
              int channelCount, int frames);

  /// The envelope's level, 0 to 1, at the block's start.
  double Advance(ZADSR& envelope, int frames) { return std::clamp(envelope.Advance(player, frames), 0.0, 1.0); }

 private:
  /// The one-pole coefficient of a mean over `window` samples.
  static double GetKept(double window);

  ZCachedFunction<GetKept> keptOfMean;
  std::optional<ZLFOEnvelopeMode> source;
  ZADSR::Player player;
  int gate = 0;           // held channels, or 1 while the sound is loud enough
  double meanSquare = 0;  // smoothed
};
