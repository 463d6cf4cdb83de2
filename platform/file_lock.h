#pragma once

#include <cstdint>
#include <string>

/// An exclusive advisory lock on a lock file, against other threads, processes and copies of this library. The file is
/// empty and is never deleted. The lock is released when its process dies. Where the file system has no locks, as on
/// some network shares, everyone gets one: saving must work there too.
class FileLock {
 public:
  FileLock() = default;
  ~FileLock();
  FileLock(const FileLock&) = delete;
  FileLock& operator=(const FileLock&) = delete;

  /// Makes the file when it is missing, and waits for whoever holds it. False: not locked; LastErrorText() in
  /// platform/error_text.h says why.
  [[nodiscard]] bool Lock(const std::string& path, uint32_t timeoutMilliseconds);
  /// After Lock: false where the file system has no locks, so that others may hold it too.
  bool IsExclusive() const { return exclusive; }

 private:
  int handle = -1;
  bool exclusive = false;
};
