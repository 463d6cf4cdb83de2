#pragma once

#include <array>
#include <vector>

#include "audio/audio_reader.h"

/// Audio held in memory: up to 8 channels of equal length. To stream a file block by block, use a ZAudioReader instead.
class ZAudioData {
 public:
  static constexpr int MaxChannels = ZAudioFormat::MaxChannels;

  double sampleRate = 44100;  // Hz
  int bitsPerSample = 16;     // of the file it came from
  bool wasFloat = true;       // likewise
  float peakScale = 0;        // likewise: full scale of our own ZAF format, else 0

  int GetChannelCount() const { return channelCount; }
  /// Samples of each channel.
  int GetLength() const { return length; }
  /// Each channel has one guard sample of 0 before its first and after its last sample.
  float* GetChannel(int channel) { return buffers[channel].data() + 1; }
  const float* GetChannel(int channel) const { return buffers[channel].data() + 1; }

  /// Frees the samples.
  void Clear();
  /// All samples are 0 afterwards. Throws for more channels than there can be, and "Out of memory.", after which it is
  /// empty.
  void SetFormat(int channels, int length);
  /// Truncates or zero-pads the channels. Fails like SetFormat.
  void SetLength(int length);
  /// Reserves memory for channels of that length. Fails like SetFormat.
  void Reserve(int length);

  /// Sample-rate conversion to `rate` in Hz; does nothing at that rate already. High quality takes much longer.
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

/// Reads all remaining audio of `reader` into memory. Throws the reader's errors.
ZAudioData ReadWhole(ZAudioReader& reader);
