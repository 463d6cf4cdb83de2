#pragma once

#include <memory>

#include "core/io/stream.h"

/// The first sound track of an MPEG program stream, as films have it: its bytes without the packets around them.
class ZMpegProgramStream final : public ZStream {
 public:
  explicit ZMpegProgramStream(std::unique_ptr<ZStream> source) : source(std::move(source)) {}

  /// Goes on to the next packet of sound, unless some is left. False at the end, also when what follows is no packet:
  /// the end of the sound, whatever stands behind it.
  bool FindSound();
  int64_t Read(void* data, int64_t count) override;

 private:
  bool FindPacket();
  /// Of a packet with `left` bytes. Gives how many of them are sound.
  int SkipSoundHeader(int left);
  bool TryRead(uint8_t* data, int64_t count) { return source->Read(data, count) == count; }
  void Skip(int count) { source->Seek(count, ZSeekOrigin::Current); }

  std::unique_ptr<ZStream> source;
  int packetLeft = 0;  // bytes of sound
  bool hasEnded = false;
};
