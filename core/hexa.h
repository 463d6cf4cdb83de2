#pragma once

#include "core/stream.h"

// Binary data as text: two upper-case digits a byte, no separators, mostly of zlib data.

/// The rest of the stream as hexadecimal text.
ZString EncodeHexFromStream(ZStream& source, bool compress);
/// Throws on anything that is not such text, before the target has seen a byte of it.
void DecodeHexToStream(const ZString& text, ZStream& target, bool decompress);

/// Reads and writes hexadecimal text on another stream, which it doesn't own.
class ZHexaStream final : public ZStream {
 public:
  explicit ZHexaStream(ZStream& target) : target(&target) {}

  ZStream& GetSubstream() override { return *target; }
  void Write(const void* data, int64_t count) override;
  int64_t Read(void* data, int64_t count) override;
  void Flush() override { target->Flush(); }

 private:
  ZStream* target;
  int pendingDigit = -1;    // the first half of a byte whose second half has not come yet
};
