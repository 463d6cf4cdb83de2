/*
 * Gives a test a randomly named folder below the system's temporary directory, and removes it with
 * everything in it when the object goes.
 */
#pragma once

#include <filesystem>
#include <fstream>
#include <random>

#include "core/base/string.h"

/// A folder for the files of a test.
class TemporaryFolder {
 public:
  TemporaryFolder() { std::filesystem::create_directories(folder); }
  ~TemporaryFolder() { std::filesystem::remove_all(folder); }
  TemporaryFolder(const TemporaryFolder&) = delete;

  ZString GetPath(const std::string& name) const { return ZString::FromUTF8((folder / name).string()); }
  ZString Write(const std::string& name, const std::string& bytes) const {
    // The stream closes with this statement, before the path is returned.
    std::ofstream(folder / name, std::ios::binary) << bytes;
    return GetPath(name);
  }

 private:
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("brenvik-test-" + std::to_string(std::random_device()()));
};
