#pragma once

#include "core/io/stream.h"

// Binary data as text: two upper-case digits a byte, no separators, mostly of zlib data.
// The text does not record whether the data was compressed: the reader must know.

/// The whole stream as hexadecimal text, wherever its position is.
ZString EncodeHexFromStream(ZStream& source, bool compress);
ZString EncodeHex(std::span<const uint8_t> bytes, bool compress);

/// Writes the bytes to the target and seeks back to their start, ready for reading. Invalid text throws before anything
/// is written.
void DecodeHexToStream(const ZString& text, ZStream& target, bool decompress);
/// Fills the memory with the first bytes. A plain text may be shorter and leaves the rest as it was.
/// Throws "Value doesn't have correct format." when compressed data is shorter.
void DecodeHexToMemory(const ZString& text, std::span<uint8_t> target, bool decompress);

/// Reads and writes hexadecimal text on another stream, which it doesn't own.
class ZHexaStream final : public ZStream {
 public:
  explicit ZHexaStream(ZStream& target) : target(&target) {}

  ZStream& GetSubstream() override { return *target; }
  void Write(const void* data, int64_t count) override;
  int64_t Read(void* data, int64_t count) override;
  /// In the target's units, two digits a byte, unlike GetPosition and GetSize.
  void Seek(int64_t offset, ZSeekOrigin origin = ZSeekOrigin::Begin) override;
  int64_t GetPosition() override { return target->GetPosition() / 2; }
  int64_t GetSize() override { return target->GetSize() / 2; }
  bool IsEnd() override { return target->IsEnd(); }
  void Flush() override { target->Flush(); }

 private:
  ZStream* target;
  int pendingDigit = -1;  // the first half of a byte whose second half has not come yet
};
