#pragma once

#include <cstdint>
#include <string>

// Paths are UTF-8. A result of false or -1 is a failure, and LastErrorText() in platform/error_text.h says why.

/// An open, unbuffered file: each call is a system call. One thread at a time.
class File {
 public:
  enum class Mode {
    Read,
    ReadWrite,  // an existing file
    Create,     // a new file, or an old one emptied; a write-protected one is replaced
    CreateNew,  // fails when the name is taken, also by a link
  };

  File() = default;
  File(File&& other) noexcept;
  File& operator=(File&& other) noexcept;
  /// Closes the file and ignores errors. Writers call Close first to learn of them.
  ~File();

  /// Closes what was open before. Folders and pipes cannot be opened, nor devices for reading.
  [[nodiscard]] bool Open(const std::string& path, Mode mode);
  /// A new file that appears under its name only when Close succeeds, and takes the place of what has that name then.
  /// Nothing is left of it when it is destroyed before, nor when the process dies. False where the system has no such
  /// files.
  [[nodiscard]] bool OpenUnseen(const std::string& path);
  bool IsOpen() const { return handle >= 0; }
  /// False: bytes written before may be lost. The file is closed in any case.
  [[nodiscard]] bool Close();

  /// The number of bytes read, fewer than `count` only at the end of the file. -1 is a failure.
  [[nodiscard]] int64_t Read(void* data, int64_t count);
  /// Writes all or fails.
  [[nodiscard]] bool Write(const void* data, int64_t count);

  /// `position` counts from the start and may lie behind the end.
  [[nodiscard]] bool Seek(int64_t position);
  int64_t GetPosition() const;
  int64_t GetSize() const;
  /// Sets the file's size.
  [[nodiscard]] bool Truncate(int64_t size);
  /// Flushes to disk (fsync).
  [[nodiscard]] bool Sync();

 private:
  int handle = -1;
  std::string laterPath;  // of an unseen file
};

/// Deletes a file, also a read-only one. Never a folder.
[[nodiscard]] bool DeleteFile(const std::string& path);

/// Atomically renames `from` over `to`: after a crash the old file is there or the new one, never a mix.
/// Both are on one volume, best in one folder. The old file's permissions stay, and for root its owner.
/// `sync` waits until the new name is on the disk. False: nothing changed, as for pipes and devices.
[[nodiscard]] bool ReplaceFile(const std::string& from, const std::string& to, bool sync = true);

/// Absolute. Empty when it has been deleted or cannot be read.
std::string GetCurrentFolder();
