#pragma once

#include <bitset>

/// Draws a pitch to the nearest allowed semitone. Pitches are notes: 60 is a C, with fractions between them.
/// Audio thread.
class ZAutoTune {
 public:
  /// Both 0 to 1: how fast it glides to a new note, and how much of the vibrato it takes away.
  double speed = 0.5;
  double depth = 0.5;
  double sampleRate = 44100;
  std::bitset<12> allowedPitchClasses = 0xFFF;  // bit 0 is C

  /// The pitch after a block of `frames` that was sung at the given one.
  double Process(double note, int frames);

 private:
  /// Below 0 without one.
  int FindAllowedNote(double note) const;

  int lastNote = -1;  // -1: none
  double glide = 0;   // 1: there
  double deviation = 0;
};
