#pragma once

#include "core/base/byte_buffer.h"
#include "core/io/stream.h"

/// A stream over bytes in memory, which grows as it is written.
class ZMemoryStream final : public ZStream {
 public:
  ZMemoryStream() = default;
  explicit ZMemoryStream(ZByteBuffer buffer) { SetBuffer(std::move(buffer)); }

  void Reset();
  /// Reads the caller's memory, which must outlive its use here. It is copied before the first change.
  void SetData(const void* data, int64_t size);
  /// Shares the buffer, copy-on-write.
  void SetBuffer(ZByteBuffer buffer);
  /// The whole content, shared, not copied.
  ZByteBuffer GetBuffer() const;

  /// All bytes, wherever the position is. Valid until the next change.
  std::span<const uint8_t> GetBytes() const { return bytes; }
  /// The unread bytes.
  std::span<const uint8_t> GetRemaining() const { return bytes.subspan(static_cast<size_t>(position)); }

  void Write(const void* data, int64_t count) override;
  int64_t Read(void* data, int64_t count) override;
  LineStatus ReadLine(char* buffer, int capacity) override;
  /// Clamps the position to the content.
  void Seek(int64_t offset, ZSeekOrigin origin = ZSeekOrigin::Begin) override;
  int64_t GetPosition() override { return position; }
  int64_t GetSize() override { return static_cast<int64_t>(bytes.size()); }
  bool IsEnd() override { return position >= GetSize(); }
  void Flush() override {}

 private:
  /// The buffer for writing, with all bytes in it.
  std::vector<uint8_t>& Own();

  ZByteBuffer buffer;              // empty while memory is attached
  std::span<const uint8_t> bytes;  // of the buffer, or attached memory
  int64_t position = 0;
};
