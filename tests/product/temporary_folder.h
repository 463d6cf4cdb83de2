/*
 * Gives a test a folder of its own that lasts as long as the object, and builds the bytes of a
 * mono WAV file of 32-bit floats that Write can put there.
 */
#pragma once

#include <cstring>
#include <filesystem>
#include <fstream>
#include <random>

#include "core/string.h"

/// A folder for the files of a test.
class TemporaryFolder {
 public:
  TemporaryFolder() { std::filesystem::create_directories(folder); }
  ~TemporaryFolder() { std::filesystem::remove_all(folder); }
  TemporaryFolder(const TemporaryFolder&) = delete;

  ZString GetPath(const std::string& name) const { return ZString::FromUTF8((folder / name).string()); }
  ZString Write(const std::string& name, const std::string& bytes) const {
    std::ofstream(folder / name, std::ios::binary) << bytes;
    return GetPath(name);
  }

 private:
  // The random number keeps tests that run at the same time out of each other's folders.
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("product-" + std::to_string(std::random_device()()));
};

/// A sound file of one channel.
inline std::string FloatWav(int32_t rate, const std::vector<float>& samples) {
  const int32_t size = int32_t(samples.size() * 4);
  std::string bytes(44 + size_t(size), '\0');
  // Format 3 is floating point, with one channel. The dashes stand where the length of the file
  // belongs.
  std::memcpy(bytes.data(), "RIFF----WAVEfmt \x10\0\0\0\3\0\1\0", 24);
  std::memcpy(bytes.data() + 24, &rate, 4);
  std::memcpy(bytes.data() + 34, "\x20\0data", 6);
  std::memcpy(bytes.data() + 40, &size, 4);
  // The data pointer of an empty vector may be null, which memcpy must not get.
  if (size) std::memcpy(bytes.data() + 44, samples.data(), size_t(size));
  return bytes;
}
