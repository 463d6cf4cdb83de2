#pragma once

#include <array>
#include <vector>

#include "audio/audio_reader.h"

/// A sound held in memory: up to 8 equally long channels. Whoever only passes through a sound reads it block by block
/// instead, with a ZAudioReader.
class ZAudioData {
 public:
  static constexpr int MaxChannels = ZAudioFormat::MaxChannels;

  double sampleRate = 44100;  // Hz
  int bitsPerSample = 16;     // of the file it came from
  bool wasFloat = true;       // likewise
  float peakScale = 0;        // likewise: full scale of the house's own format, else 0

  int GetChannelCount() const { return channelCount; }
  /// Samples of each channel.
  int GetLength() const { return length; }
  /// Around the samples stand two more, before the first and after the last, which are 0.
  float* GetChannel(int channel) { return buffers[channel].data() + 1; }
  const float* GetChannel(int channel) const { return buffers[channel].data() + 1; }

  /// Frees the samples.
  void Clear();
  /// All samples are 0 afterwards. Throws for more channels than there can be, and "Out of memory.", after which it is
  /// empty.
  void SetFormat(int channels, int length);
  /// Cuts the channels, or makes them longer with samples of 0. Fails like SetFormat.
  void SetLength(int length);
  /// Takes memory for channels that are going to be as long as that. Fails like SetFormat.
  void Reserve(int length);

  /// Converts the sound to another rate in Hz; nothing happens when it has that rate. High quality takes much longer.
  /// Throws when the result would be too long; the sound is unchanged then.
  void Resample(double rate, bool highQuality = false);

 private:
  template <class Change>
  void ChangeBuffers(Change change);

  std::array<std::vector<float>, MaxChannels> buffers = MakeBuffers(1);
  int channelCount = 1;
  int length = 0;

  static std::array<std::vector<float>, MaxChannels> MakeBuffers(int channels);
};

/// The rest of what `reader` has. Throws its errors.
ZAudioData ReadWhole(ZAudioReader& reader);
