#pragma once

#include <string>
#include <vector>

/// Some seconds of sound; all channels are equally long.
struct ZSound {
  double sampleRate = 48000;
  std::vector<std::vector<float>> channels;

  int Frames() const { return channels.empty() ? 0 : static_cast<int>(channels[0].size()); }
};

/// Two equal channels of "noise", "sweep", "impulse" or "sine:1000" (hertz), at -18 dB. Noise is the same every time.
/// False for other names.
bool MakeSound(const std::string& name, double seconds, ZSound& sound);

/// Any WAV without compression. Throws for anything else.
ZSound ReadWav(const std::string& path);
/// 24 bits. Throws when the file can't be written.
void WriteWav(const std::string& path, const ZSound& sound);

/// The mean level of one octave over all channels, in dB.
struct ZOctaveLevel {
  double centre;  // Hz
  double level;
};
std::vector<ZOctaveLevel> MeasureOctaves(const ZSound& sound);
/// The highest sample, in dB.
double MeasurePeak(const ZSound& sound);
