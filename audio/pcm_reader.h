#pragma once

#include <memory>

#include "audio/audio_reader.h"
#include "core/io/stream.h"

/// How a file stores its samples.
enum class ZSampleCoding {
  Wav,       // little-endian; 8 bits are unsigned, with 127 in the middle
  WavFloat,  // the same, but 32 bits are a floating-point number
  Aiff,      // big-endian, always signed
};

/// Throws "Invalid file contents. " and what is wrong.
[[noreturn]] void ThrowInvalidFile(const char* reason);

/// Throws "Invalid source bitrate." for bit depths other than 8, 16, 24 and 32.
void CheckSampleWidth(int bitsPerSample);

/// Deinterleaves PCM samples into float channels; full scale becomes 1. The bit depth must have been checked.
void ConvertSamples(float* const* channels, const uint8_t* source, int count, int channelCount, int bitsPerSample,
                    ZSampleCoding coding);

/// Reads interleaved samples, which begin at the stream's position and take up `size` bytes. Throws `shortMessage`, at
/// once, when the stream has fewer. `format` lacks only its length.
std::unique_ptr<ZAudioReader> MakePCMReader(std::unique_ptr<ZStream> stream, ZAudioFormat format, ZSampleCoding coding,
                                            int64_t size, const char* shortMessage);
