#pragma once

#include <memory>

#include "core/io/stream.h"

/// Compresses what is written into another stream, or inflates what that stream holds. The other stream is not owned.
class ZZLibStream final : public ZStream {
 public:
  ZZLibStream();
  ~ZZLibStream() override;

  /// Quality 0 to 100. Throws "Could not initialize deflating.".
  void OpenForWriting(ZStream& target, int quality = 100);
  /// Inflates at most `sizeLimit` bytes, then throws: a guard against decompression bombs.
  void OpenForReading(ZStream& source, int64_t sizeLimit = 64 << 20);
  /// Writes the end of the compressed data. Without it the data is truncated.
  void Finish();
  void Close();

  ZStream& GetSubstream() override;
  void Write(const void* data, int64_t count) override;
  int64_t Read(void* data, int64_t count) override;
  int64_t GetPosition() override;
  bool IsEnd() override;
  void Flush() override;
  bool IsOpen() override;

 private:
  struct Codec;
  std::unique_ptr<Codec> codec;
};
