#pragma once

#include <cstdint>

/// The format that an audio file's header declares.
struct ZAudioFormat {
  static constexpr int MaxChannels = 8;

  double sampleRate = 44100;  // Hz; finite and above 0
  int channelCount = 1;       // 1 to MaxChannels
  int64_t length = 0;         // samples of each channel; an estimate for MPEG sound
  int bitsPerSample = 16;
  bool isFloat = false;
  float peakScale = 0;  // full scale of our own ZAF format, else 0
};

/// A streaming decoder of an audio file: it reads block by block, in constant memory. One thread at a time.
///
///     auto reader = OpenAudioFile(path);    // audio/load.h
///     while (int count = reader->Read(channels, 4096)) Analyse(channels, count);
class ZAudioReader {
 public:
  virtual ~ZAudioReader() = default;

  const ZAudioFormat& GetFormat() const { return format; }
  /// Writes the next samples to each of the format's channels and returns their number: below `count` only at the end
  /// of the audio, and 0 after it. Samples are finite; full scale is 1. Throws when the file is damaged or cannot be
  /// read; the reader is unusable afterwards.
  virtual int Read(float* const* channels, int count) = 0;

 protected:
  ZAudioFormat format;
};
