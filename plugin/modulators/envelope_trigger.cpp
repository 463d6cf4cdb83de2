/*
 * Opens and closes an envelope's gate, either by counting the channels that hold notes or by
 * comparing a running mean of the input's power with two thresholds. Both ways share the gate and
 * the player, and the envelope hears only of changes between closed and open.
 */
#include "plugin/modulators/envelope_trigger.h"

void ZEnvelopeTrigger::ProcessNote(ZADSR& envelope, const ZNoteRecord& note) {
  if (note.on && note.channelCount <= 1) {
    // Notes on a second channel raise the gate to 2 without a restart; the envelope ends when both
    // channels are silent.
    if (gate++ == 0) envelope.Retrigger(player, -note.frame);
  } else if (!note.on && note.channelCount <= 0 && gate > 0) {
    if (--gate == 0) envelope.NoteOff(player, note.frame);
  }
}

double ZEnvelopeTrigger::GetKept(double window) {
  // A window of 100 samples keeps about 0.99 of the mean for each new sample; one of 0 keeps
  // nothing.
  return window > 1e-50 ? std::exp(-1 / window) : 0;
}

void ZEnvelopeTrigger::Listen(ZADSR& envelope, const Settings& settings, double sampleRate,
                              const float* const* channels, int channelCount, int frames) {
  const double kept = keptOfMean(settings.RMSLength.Current() * sampleRate);
  const double on = settings.ThresholdOn.Current(), off = settings.ThresholdOff.Current();
  bool isOpen = gate > 0;
  int changed = 0;
  double mean = meanSquare;
  for (int i = 0; i < frames; i++) {
    double square = 0;
    for (int channel = 0; channel < channelCount; channel++) {
      const double sample = channels[channel][i];
      square += sample * sample;
    }
    mean = kept * mean + (1 - kept) * square;
    if (isOpen ? mean < off : mean > on) {
      isOpen = !isOpen;
      changed = i;
    }
  }
  // Stored before the early return, so that the mean runs on across blocks in which the gate
  // doesn't change.
  meanSquare = mean;
  if (isOpen == (gate > 0)) return;
  gate = isOpen;
  // It starts at that frame: the block's first one lies before its beginning.
  if (isOpen)
    envelope.Retrigger(player, -changed);
  else
    envelope.NoteOff(player, changed);
}
