#pragma once

#include <cstdint>

/// What a sound file says of itself.
struct ZAudioFormat {
  static constexpr int MaxChannels = 8;

  double sampleRate = 44100;  // Hz; finite and above 0
  int channelCount = 1;       // 1 to MaxChannels
  int64_t length = 0;         // samples of each channel; an estimate for MPEG sound
  int bitsPerSample = 16;
  bool isFloat = false;
  float peakScale = 0;  // full scale of the house's own format, else 0
};

/// A sound file read from its beginning to its end, block by block: a file of an hour needs no more memory than one of
/// a second. One thread at a time.
///
///     auto reader = OpenAudioFile(path);
///     while (int count = reader->Read(channels, 4096)) Analyse(channels, count);
class ZAudioReader {
 public:
  virtual ~ZAudioReader() = default;

  const ZAudioFormat& GetFormat() const { return format; }
  /// Writes the next samples to each of the format's channels. Their number: below `count` only at the end of the
  /// sound, 0 behind it. Samples are finite; full scale is 1. Throws when the file is damaged or cannot be read; the
  /// reader is of no further use then.
  virtual int Read(float* const* channels, int count) = 0;

 protected:
  ZAudioFormat format;
};
