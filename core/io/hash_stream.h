#pragma once

#include <array>

#include "core/io/stream.h"

/// The MD5 digest of all that is written. One use: write, Finish, read the digest.
/// It proves nothing against someone who wants to forge: it only finds accidents.
class ZMD5Stream final : public ZStream {
 public:
  void Write(const void* data, int64_t count) override;
  void Finish();
  /// 32 upper-case hexadecimal digits, after Finish.
  ZString GetDigestHex() const;

 private:
  void TransformBlock(const uint8_t* bytes);

  std::array<uint32_t, 4> state{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
  std::array<uint8_t, 64> block;  // bytes that fill no whole block yet
  uint64_t size = 0;
};
