#pragma once

#include <memory>

#include "core/io/stream.h"

/// Compresses what is written into another stream, or inflates what that stream holds. The other stream is not owned.
class ZZLibStream final : public ZStream {
 public:
  ZZLibStream();
  ~ZZLibStream() override;

  /// A guard against decompression bombs: longer data is not inflated, and so not compressed either.
  static constexpr int64_t LargestSize = 64 << 20;

  /// Quality 0 to 100. Throws "Could not initialize deflating.".
  void OpenForWriting(ZStream& target, int quality = 100);
  void OpenForReading(ZStream& source);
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
