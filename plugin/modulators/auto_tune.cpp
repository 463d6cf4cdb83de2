/*
 * Finds the allowed semitone nearest to a detected pitch, then subtracts a growing share of the
 * smoothed distance between the two, starting over whenever that semitone changes.
 */
#include "plugin/modulators/auto_tune.h"

#include <algorithm>
#include <cmath>

int ZAutoTune::FindAllowedNote(double note) const {
  int candidate = static_cast<int>(std::floor(note + 0.5));
  if (candidate < 0) return -1;
  // Outwards to both sides by turns, first to the side on which the pitch lies.
  int direction = note > candidate ? 1 : -1;
  // From 60.3 it tries 60, 61, 59, 62 and so on; twelve steps meet each pitch class once.
  for (int step = 1; step <= 12; step++, direction = -direction) {
    if (allowedPitchClasses[(candidate + 12) % 12]) return candidate;
    candidate += step * direction;
  }
  return -1;
}

double ZAutoTune::Process(double note, int frames) {
  if (frames <= 0) return note;
  const int nearest = FindAllowedNote(note);
  if (nearest < 0) {
    lastNote = -1;
    return note;
  }
  if (nearest != lastNote) glide = deviation = 0;
  lastNote = nearest;

  // Counted in blocks. At depth 1 it is 0: the deviation follows at once, and a finished glide
  // lands on the semitone.
  const double deviationTime = std::pow(1 - depth, 4) * sampleRate / frames;
  const double kept = deviationTime > 1e-50 ? std::exp(-1 / deviationTime) : 0;
  deviation = (1 - kept) * (note - nearest) + kept * deviation;
  const double result = note - deviation * glide;
  glide = std::min(glide + frames / (std::pow(1 - speed, 4) * sampleRate + 1), 1.0);
  return result;
}
