#pragma once

#include <memory>

#include "core/io/stream.h"

/// A buffered file. Disk errors are reported where they happen, at the latest by Close.
class ZStdFileStream final : public ZStream {
 public:
  enum class Mode {
    Read = 1,
    ReadWrite,  // an existing file
    Create,     // a new file in the place of an old one
  };

  ZStdFileStream();
  /// Opens at once.
  ZStdFileStream(const ZString& path, Mode mode);
  /// Closes the file and ignores errors. Writers call Close first to learn of them.
  ~ZStdFileStream() override;

  /// Closes what was open. An empty path opens the last file again.
  /// Throws "File "{0}" could not be open. Make sure it exists.", or that it could not be created.
  void Open(const ZString& path, Mode mode);
  void Close();
  const ZString& GetPath() const { return path; }

  void Write(const void* data, int64_t count) override;
  int64_t Read(void* data, int64_t count) override;
  void Seek(int64_t offset, ZSeekOrigin origin = ZSeekOrigin::Begin) override;
  int64_t GetPosition() override;
  int64_t GetSize() override;
  bool IsEnd() override;
  void Flush() override;
  void Truncate() override;
  bool IsOpen() override;

 private:
  friend class ZFileReplacement;
  struct Buffer;

  /// Opens `systemPath`; messages name `path`.
  void OpenFile(const std::string& systemPath, Mode mode);
  Buffer& GetBuffer();
  void WriteBuffer();
  /// Flushes to disk (fsync).
  void Sync();

  std::unique_ptr<Buffer> buffer;  // null while closed
  ZString path;
};

/// Replaces a file atomically: writes a temporary file beside it, flushes, checks and renames.
///
///     ZFileReplacement file(path);
///     document.Save(file.Stream());
///     file.Commit();    // without it, or after an exception, the old file stays as it was
///
/// Concurrent replacements of one file never mix: the last one wins.
class ZFileReplacement {
 public:
  /// `isOnlyWriter` promises that nobody else replaces the file meanwhile. The temporary file then has a fixed name, so
  /// one left by a killed process is cleaned up by the next writer.
  explicit ZFileReplacement(const ZString& path, bool isOnlyWriter = false);
  ~ZFileReplacement();
  ZFileReplacement(const ZFileReplacement&) = delete;
  ZFileReplacement& operator=(const ZFileReplacement&) = delete;

  ZStream& Stream() { return stream; }
  /// Brings the new file to the disk, beside the old one. Commit does it too; separately, it tells of a full disk
  /// before anything else depends on the new file.
  void Finish();
  void Commit();
  /// For what nobody would miss after a power failure. Commit waits for the disk, which may take seconds while a host
  /// records.
  void CommitWithoutSync();

 private:
  void Replace(bool sync);

  std::string path;
  std::string temporaryPath;  // empty when there is no such file any more
  ZStdFileStream stream;
};

/// Renames an unreadable file to "{name} damaged {number}", so that a new file can replace it without data loss. Throws
/// when it can't be renamed.
void KeepDamagedFile(const ZString& path);
