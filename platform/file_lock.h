#pragma once

#include <cstdint>
#include <string>

/// Keeps others out of what a file stands for: other threads, other processes, other copies of this library. The file
/// itself is empty and stays. A process that dies gives its locks back.
class FileLock {
 public:
  FileLock() = default;
  ~FileLock();
  FileLock(const FileLock&) = delete;
  FileLock& operator=(const FileLock&) = delete;

  /// Makes the file when it is missing, and waits for whoever holds it. False: not locked; LastErrorText() in
  /// platform/error_text.h says why.
  [[nodiscard]] bool Lock(const std::string& path, uint32_t timeoutMilliseconds);

 private:
  int handle = -1;
};
