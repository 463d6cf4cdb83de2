#pragma once

#include "core/byte_buffer.h"
#include "core/stream.h"

/// A stream over bytes in memory, which grows as it is written.
class ZMemoryStream final : public ZStream {
 public:
  ZMemoryStream() = default;
  explicit ZMemoryStream(ZByteBuffer buffer) { SetBuffer(std::move(buffer)); }

  void Reset();
  /// Reads the caller's memory, which must outlive its use here. It is copied before the first change.
  void SetData(const void* data, int64_t size);
  /// Shares the buffer; a change here copies it first.
  void SetBuffer(ZByteBuffer buffer);
  /// The whole content, shared, not copied.
  ZByteBuffer GetBuffer() const;

  /// All bytes, wherever the position is. Valid until the next change.
  std::span<const uint8_t> GetBytes() const { return {data, static_cast<size_t>(length)}; }
  std::span<const uint8_t> GetRemaining() const { return GetBytes().subspan(static_cast<size_t>(position)); }

  void Write(const void* bytes, int64_t count) override;
  int64_t Read(void* bytes, int64_t count) override;
  LineStatus ReadLine(char* buffer, int capacity) override;
  /// Held to the content.
  void Seek(int64_t offset, ZSeekOrigin origin = ZSeekOrigin::Begin) override;
  int64_t GetPosition() override { return position; }
  int64_t GetSize() override { return length; }
  bool IsEnd() override { return position >= length; }
  void Flush() override {}

 private:
  ZByteBuffer buffer;               // its size is the room, unless memory is attached
  const uint8_t* data = nullptr;    // the buffer's bytes, or attached memory
  int64_t length = 0;
  int64_t position = 0;
  bool attached = false;
};
