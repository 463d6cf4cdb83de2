#pragma once

#include <memory>

#include "core/stream.h"

/// The first sound track of an MPEG program stream, as films have it: its bytes without the packets around them.
class ZMpegProgramStream final : public ZStream {
 public:
  explicit ZMpegProgramStream(std::unique_ptr<ZStream> source) : source(std::move(source)) {}

  int64_t Read(void* data, int64_t count) override;

 private:
  /// False at the end, also when what follows is no packet.
  bool FindPacket();
  bool TryRead(uint8_t* data, int64_t count) { return source->Read(data, count) == count; }
  bool Skip(int count);

  std::unique_ptr<ZStream> source;
  int packetLeft = 0;  // bytes of sound
};
