#pragma once

#include <cstdint>
#include <span>

#include "core/base/string.h"

enum class ZSeekOrigin { Begin = 0, Current = 1, End = 2 };

/// The interface of all byte streams: files, memory, compressed data, sockets.
/// A service that a stream doesn't offer throws "Service "{0}" is not implemented.".
class ZStream {
 public:
  enum class LineStatus { Line = 0, BufferFull = 1, AtEnd = 2 };

  virtual ~ZStream() = default;

  /// The stream that this one filters.
  virtual ZStream& GetSubstream();

  /// Writes all bytes or throws.
  virtual void Write(const void* data, int64_t count);
  /// Bytes delivered: fewer than `count`, also 0, only at the end of the data. Failures throw.
  virtual int64_t Read(void* data, int64_t count);
  /// Reads up to a line feed or a 0 byte, drops carriage returns, and ends the buffer with a 0.
  /// `capacity` counts that 0.
  virtual LineStatus ReadLine(char* buffer, int capacity);

  /// The default skips forward by reading.
  virtual void Seek(int64_t offset, ZSeekOrigin origin = ZSeekOrigin::Begin);
  virtual int64_t GetPosition();
  virtual int64_t GetSize();
  virtual bool IsEnd();
  virtual void Flush();
  virtual void Truncate();
  virtual bool IsOpen() { return true; }

  void WritePadding(int64_t count);
  /// As UTF-8, without byte-order mark, length or terminator.
  void WriteString(const ZString& text);
  /// The text and a line feed.
  void WriteLine(const ZString& text);

  /// Throws "Could not read required data from stream." when fewer bytes come.
  void ReadExact(void* data, int64_t count);
  /// A whole line of any length. False when nothing was left to read.
  bool ReadTextLine(ZString& result);
  /// Throws "Could not load a line from stream." at the end.
  ZString ReadLineRequired();
  /// The rest of this stream, as it is.
  std::string ReadRest();
  /// The rest as UTF-8 text. Of the characters below 32 only tabs and line feeds stay; 0 becomes a line feed.
  ZString ReadAllText();
  /// Copies the rest of this stream.
  void CopyTo(ZStream& target);
};

/// Reverses the bytes of each whole unit of `width` 2, 3 or 4 bytes. Other widths change nothing.
void SwapByteOrder(std::span<uint8_t> bytes, int width);
