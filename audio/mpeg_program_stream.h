#pragma once

#include <memory>

#include "core/io/stream.h"

/// Demultiplexes the first audio track of an MPEG program stream (a video file): its bytes without the packet headers.
class ZMpegProgramStream final : public ZStream {
 public:
  explicit ZMpegProgramStream(std::unique_ptr<ZStream> source) : source(std::move(source)) {}

  /// Advances to the next audio packet, unless the current one has bytes left. False at the end of the stream, and at
  /// the first data that is not a packet.
  bool FindSound();
  int64_t Read(void* data, int64_t count) override;

 private:
  bool FindPacket();
  /// Skips the header of a packet with `left` bytes. Returns the size of its audio payload.
  int SkipSoundHeader(int left);
  bool TryRead(uint8_t* data, int64_t count) { return source->Read(data, count) == count; }
  void Skip(int count) { source->Seek(count, ZSeekOrigin::Current); }

  std::unique_ptr<ZStream> source;
  int packetLeft = 0;  // bytes of sound
  bool hasEnded = false;
};
