#pragma once

#include <gtest/gtest.h>

#include "audio/audio_data.h"
#include "core/io/memory_stream.h"
#include "tests/audio/file_bytes.h"
#include "tests/support/failure_message.h"

inline std::unique_ptr<ZStream> AsStream(std::string_view bytes) {
  return std::make_unique<ZMemoryStream>(ZByteBuffer(std::vector<uint8_t>(bytes.begin(), bytes.end())));
}

/// The message when the file cannot be read to its end.
template <class Opener>
std::string ReadError(Opener open, std::string_view bytes) {
  return MessageOf([&] { ReadWhole(*open(AsStream(bytes))); });
}

template <class Opener>
ZAudioData ReadBytes(Opener open, std::string_view bytes) {
  return ReadWhole(*open(AsStream(bytes)));
}

inline std::vector<float> Samples(const ZAudioData& data, int channel) {
  return {data.GetChannel(channel), data.GetChannel(channel) + data.GetLength()};
}

/// Half of full scale; each channel has a frequency of its own.
inline double ToneAt(int channel, int position, double rate) {
  return 0.5 * std::sin(2 * 3.14159265358979 * (400 + 100 * channel) * position / rate);
}
