#include "audio/mpeg_program_stream.h"

// Everything begins with 00 00 01 and an identifier: packs (BA) with a clock, whose layout depends on the version, and
// packets of one track each, with their size. A packet of sound begins with a header of its own, which may hold times:
//
//   version 1: FF...  [01xxxxxx xx]  (0010xxxx + 4 bytes | 0011xxxx + 9 bytes | 0F)  sound
//   version 2: 10xxxxxx xx N  N bytes  sound

int ZMpegProgramStream::SkipSoundHeader(int left) {
  uint8_t byte = 0;
  auto next = [&] { return left > 0 && TryRead(&byte, 1) && left--; };
  auto skip = [&](int count) {
    count = std::min(count, left);
    Skip(count);
    left -= count;
  };
  do {
    if (!next()) return 0;
  } while (byte == 0xFF);
  if (byte >> 6 == 2) {
    if (!next() || !next()) return 0;
    skip(byte);
  } else {
    if (byte >> 6 == 1 && (!next() || !next())) return 0;
    skip(byte >> 4 == 2 ? 4 : byte >> 4 == 3 ? 9 : 0);
  }
  return left;
}

bool ZMpegProgramStream::FindSound() {
  hasEnded = hasEnded || !FindPacket();
  return !hasEnded;
}

bool ZMpegProgramStream::FindPacket() {
  constexpr int Sound = 0xC0, Pack = 0xBA, End = 0xB9;
  while (packetLeft == 0) {
    // Zeros may fill the space between packets.
    uint8_t byte;
    int64_t zeros = 0;
    while (TryRead(&byte, 1) && byte == 0) zeros++;
    if (zeros < 2 || byte != 1 || !TryRead(&byte, 1) || byte <= End) return false;
    if (byte == Pack) {
      uint8_t clock[10];
      if (!TryRead(clock, 8)) return false;
      if (clock[0] >> 6 != 1) continue;
      if (!TryRead(clock + 8, 2)) return false;
      Skip(clock[9] & 7);
    } else {
      uint8_t size[2];
      if (!TryRead(size, 2)) return false;
      const int left = size[0] << 8 | size[1];
      if (byte == Sound)
        packetLeft = SkipSoundHeader(left);
      else
        Skip(left);
    }
  }
  return true;
}

int64_t ZMpegProgramStream::Read(void* data, int64_t count) {
  int64_t done = 0;
  while (done < count && FindSound()) {
    const int64_t wanted = std::min<int64_t>(count - done, packetLeft);
    const int64_t got = source->Read(static_cast<uint8_t*>(data) + done, wanted);
    packetLeft -= static_cast<int>(got);
    done += got;
    if (got < wanted) break;
  }
  return done;
}
