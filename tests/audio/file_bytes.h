/*
 * Appends text, zeros and integers of either byte order to a string; each call returns the object,
 * so that a header reads as one chain.
 */
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

/// The bytes of a file, built piece by piece.
struct FileBytes {
  std::string bytes;

  FileBytes& Text(std::string_view text) { return bytes += text, *this; }
  FileBytes& Zeros(size_t count) { return bytes.append(count, '\0'), *this; }
  // Low byte first; negative numbers keep their sign bits, so Little(-2, 2) gives FE FF.
  FileBytes& Little(int64_t number, int count) {
    for (int i = 0; i < count; i++) bytes += static_cast<char>(number >> 8 * i);
    return *this;
  }
  FileBytes& Big(int64_t number, int count) {
    while (count-- > 0) bytes += static_cast<char>(number >> 8 * count);
    return *this;
  }
};

/// A WAV file of one channel.
inline std::string FloatWav(int32_t rate, const std::vector<float>& samples) {
  const auto size = static_cast<int64_t>(samples.size() * sizeof(float));
  FileBytes file;
  // Format 3 is float. The RIFF size, byte rate and block size stay 0.
  file.Text("RIFF").Zeros(4).Text("WAVEfmt ").Little(16, 4).Little(3, 2).Little(1, 2).Little(rate, 4).Zeros(6);
  file.Little(32, 2).Text("data").Little(size, 4);
  return file.Text({reinterpret_cast<const char*>(samples.data()), static_cast<size_t>(size)}).bytes;
}
