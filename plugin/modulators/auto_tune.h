#pragma once

#include <bitset>

/// Quantizes a pitch to the nearest allowed semitone. Pitches are fractional MIDI note numbers: 60 is a C. Audio
/// thread.
class ZAutoTune {
 public:
  /// Both 0 to 1: how fast it glides to a new note, and how much of the vibrato it takes away.
  double speed = 0.5;
  double depth = 0.5;
  double sampleRate = 44100;
  std::bitset<12> allowedPitchClasses = 0xFFF;  // bit 0 is C

  /// The corrected pitch after a block of `frames` whose detected pitch is `note`.
  double Process(double note, int frames);

 private:
  /// Below 0 without one.
  int FindAllowedNote(double note) const;

  int lastNote = -1;  // -1: none
  double glide = 0;   // 1: there
  double deviation = 0;
};
