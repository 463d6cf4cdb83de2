#pragma once

#include <array>
#include <memory>
#include <string_view>

class ZStream;

// Small buffers in front of a stream that takes its time for every call. They don't own the stream.

/// Collects bytes and passes them on when the buffer is full, and at the end.
///
///     ZStreamWriter writer(file);
///     codec.WriteLine(writer, "<settings>");
///     writer.Close();    // reports failures; the destructor can't
class ZStreamWriter {
 public:
  explicit ZStreamWriter(ZStream& target) : target(&target) {}
  /// Passes pending bytes on. A failure is lost here: whoever needs to know calls Close first.
  ~ZStreamWriter();
  ZStreamWriter(const ZStreamWriter&) = delete;
  ZStreamWriter& operator=(const ZStreamWriter&) = delete;

  /// Throws when it was closed.
  void Write(std::string_view bytes);
  /// Passes pending bytes on in one piece, and detaches the stream.
  void Close();
  /// Passes pending bytes on and frees the buffer, also when the stream throws. The next Write makes a new one.
  void ReleaseBuffer();

 private:
  static constexpr size_t Capacity = 1024;

  /// Bytes that the stream refused are not sent again.
  void Flush();

  ZStream* target;
  std::unique_ptr<std::array<char, Capacity>> buffer;
  size_t fill = 0;
};

/// Reads ahead, so that single bytes cost little. The stream's own position is therefore further on.
class ZStreamReader {
 public:
  explicit ZStreamReader(ZStream& source) : source(source) {}

  /// Reads `count` bytes, 1024 at most. False at the end of the data, where fewer are left; those are dropped.
  /// Failures of the stream pass to the caller.
  bool Read(char* bytes, size_t count);

 private:
  ZStream& source;
  std::array<char, 1024> buffer;
  size_t position = 0;
  size_t fill = 0;
};
