// Streams that compute a message digest of all that is written: write, Finish, read the digest.
#pragma once

#include <array>
#include <vector>

#include "core/io/stream.h"

/// Collects written bytes into blocks and hands each full block to the subclass.
class ZHashStream : public ZStream {
 public:
  /// Throws "Cryptographic hash stream has not been initialized." when the block size is 0.
  void Write(const void* data, int64_t count) override;

  /// Starts a new digest.
  virtual void Initialize() { fill = 0; }
  /// Pads an incomplete last block with zeros.
  virtual void Finish();
  virtual void WriteDigest(ZStream& target) const = 0;
  /// In bytes.
  virtual int GetDigestSize() const = 0;
  /// Two upper-case hexadecimal digits a byte, after Finish.
  ZString GetDigestHex() const;

 protected:
  explicit ZHashStream(size_t blockSize) : block(blockSize) {}
  virtual void TransformBlock(const uint8_t* /*bytes*/) {}

 private:
  std::vector<uint8_t> block;
  size_t fill = 0;  // bytes waiting in the block
};

/// MD5. It detects accidental corruption, but is not cryptographically secure.
class ZMD5Stream final : public ZHashStream {
 public:
  ZMD5Stream() : ZHashStream(64) {}

  void Write(const void* data, int64_t count) override;
  void Initialize() override;
  void Finish() override;
  void WriteDigest(ZStream& target) const override { target.Write(state.data(), sizeof state); }
  int GetDigestSize() const override { return sizeof state; }

 private:
  static constexpr std::array<uint32_t, 4> InitialState{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};

  void TransformBlock(const uint8_t* bytes) override;

  std::array<uint32_t, 4> state = InitialState;
  uint64_t size = 0;  // bytes written
};
