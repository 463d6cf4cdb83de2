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
  /// Closes; an error here has nobody to tell, so whoever writes calls Close.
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
  /// Returns when the bytes are on the disk.
  void Sync();

  std::unique_ptr<Buffer> buffer;  // null while closed
  ZString path;
};

/// Replaces a file whole or not at all: writes beside it, flushes, checks, renames.
///
///     ZFileReplacement file(path);
///     document.Save(file.Stream());
///     file.Commit();    // without it, or after an exception, the old file stays as it was
///
/// Two who replace one file at once do not mix: the last one wins.
class ZFileReplacement {
 public:
  /// `isOnlyWriter`: nobody else replaces the file meanwhile. What a killed writer has left beside it then goes with
  /// the next one.
  explicit ZFileReplacement(const ZString& path, bool isOnlyWriter = false);
  ~ZFileReplacement();
  ZFileReplacement(const ZFileReplacement&) = delete;
  ZFileReplacement& operator=(const ZFileReplacement&) = delete;

  ZStream& Stream() { return stream; }
  void Commit();

 private:
  std::string path;
  std::string temporaryPath;  // empty when there is no such file any more
  ZStdFileStream stream;
};

/// Gives a file that can't be read another name beside the old one, "{name} damaged {number}", so that a new file can
/// take its place and nothing is lost. Throws when it can't be renamed.
void KeepDamagedFile(const ZString& path);
