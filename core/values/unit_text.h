#pragma once

#include <optional>

#include "core/base/string.h"

// Numbers with a unit, as users see and type them: by values, by the plug-in's parameters and in texts of the editor.
//
// Each Read function parses every text of the Format function beside it, and the ways in which people type the same:
// "12.5 kHz", "12.5k", "12,5 khz". Units, signs and directions are optional. A text without a number reads as 0; the
// result is nullopt when the text cannot be a value of the unit. The caller clamps.

/// The number that a text begins with. Nothing without one; a decimal comma counts as a point.
std::optional<double> ReadNumber(const ZString& text);

/// A fraction: 0.5 is "50.0%".
ZString FormatPercents(double fraction);
std::optional<double> ReadPercents(const ZString& text);

/// A gain factor in decibels: 0.5 is "-6.02 dB", 0 is "silence".
ZString FormatVolume(double factor);
/// The same without the unit.
ZString FormatDecibels(double factor);
std::optional<double> ReadVolume(const ZString& text);

/// The square root of a gain factor, in decibels of the factor.
ZString FormatVolumeSqr(double root);
std::optional<double> ReadVolumeSqr(const ZString& text);

/// Hertz: 440 is "440 Hz", 12500 is "12.5 kHz". Reads the notes of FormatNoteName too.
ZString FormatFrequency(double hertz);
/// `separator` stands between the number and the unit.
ZString FormatFrequencyWithSeparator(double hertz, const ZString& separator);
std::optional<double> ReadFrequency(const ZString& text);

/// The decimal logarithm of a frequency in hertz. Frequencies of 0 and below have none.
ZString FormatLogFrequency(double logarithm);
ZString FormatLogFrequencyWithSeparator(double logarithm, const ZString& separator);
std::optional<double> ReadLogFrequency(const ZString& text);

/// Seconds, shown in milliseconds: 0.5 is "500 ms". "1.5 s" reads as well.
ZString FormatTimeMS(double seconds);
std::optional<double> ReadTimeMS(const ZString& text);

/// -1 is "100% left", 0 "center", 1 "100% right".
ZString FormatPan(double position);
std::optional<double> ReadPan(const ZString& text);

/// A fraction of a turn: 0.25 is "90° (25.0%)". A lone "25%" reads as well.
ZString FormatDegrees(double turn);
std::optional<double> ReadDegrees(const ZString& text);

/// A MIDI note: 60 is "C5". Reads flats and plain numbers too.
ZString FormatNote(double note);
std::optional<double> ReadNote(const ZString& text);

/// A unit as values and parameters hold it.
struct ZUnit {
  ZString (*format)(double value);
  std::optional<double> (*read)(const ZString& text);
};
inline constexpr ZUnit PercentsUnit{FormatPercents, ReadPercents};
inline constexpr ZUnit VolumeUnit{FormatVolume, ReadVolume};
inline constexpr ZUnit VolumeSqrUnit{FormatVolumeSqr, ReadVolumeSqr};
inline constexpr ZUnit FrequencyUnit{FormatFrequency, ReadFrequency};
inline constexpr ZUnit LogFrequencyUnit{FormatLogFrequency, ReadLogFrequency};
inline constexpr ZUnit TimeMSUnit{FormatTimeMS, ReadTimeMS};
inline constexpr ZUnit PanUnit{FormatPan, ReadPan};
inline constexpr ZUnit DegreesUnit{FormatDegrees, ReadDegrees};
inline constexpr ZUnit NoteUnit{FormatNote, ReadNote};

// Texts that are only shown.

/// Note, octave and distance of a frequency: 1000 is "B5 (+21 cents)". Empty for frequencies that have no note.
ZString FormatPitch(double hertz);
/// 440 is "A4".
ZString FormatNoteName(double hertz);
