#pragma once

#include <gtest/gtest.h>

#include "audio/audio_data.h"
#include "core/exception.h"
#include "core/memory_stream.h"

/// The bytes of a file, built piece by piece.
struct FileBytes {
  std::string bytes;

  FileBytes& Text(std::string_view text) { return bytes += text, *this; }
  FileBytes& Zeros(size_t count) { return bytes.append(count, '\0'), *this; }
  FileBytes& Little(int64_t number, int count) {
    for (int i = 0; i < count; i++) bytes += static_cast<char>(number >> 8 * i);
    return *this;
  }
  FileBytes& Big(int64_t number, int count) {
    while (count-- > 0) bytes += static_cast<char>(number >> 8 * count);
    return *this;
  }
};

inline std::unique_ptr<ZStream> AsStream(std::string_view bytes) {
  return std::make_unique<ZMemoryStream>(ZByteBuffer(std::vector<uint8_t>(bytes.begin(), bytes.end())));
}

template <class Action>
std::string MessageOf(Action action) {
  try {
    action();
  } catch (const ZException& e) {
    return e.message.ToUTF8();
  }
  return "no exception";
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
