#include "audio/mpeg_program_stream.h"

// Everything begins with 00 00 01 and an identifier: packs (BA) with a clock, whose layout depends on the version, and
// packets of one track each, with their size. A packet of sound begins with a header of its own, which may hold times:
//
//   version 1: FF...  [01xxxxxx xx]  (0010xxxx + 4 bytes | 0011xxxx + 9 bytes | 0F)  sound
//   version 2: 10xxxxxx xx N  N bytes  sound

bool ZMpegProgramStream::Skip(int count) {
  uint8_t skipped[256];
  for (; count > 0; count -= 256)
    if (!TryRead(skipped, std::min(count, 256))) return false;
  return true;
}

bool ZMpegProgramStream::FindPacket() {
  constexpr int Sound = 0xC0, Pack = 0xBA, End = 0xB9;
  for (;;) {
    // Zeros may fill the space between packets.
    uint8_t byte;
    int zeros = 0;
    while (TryRead(&byte, 1) && byte == 0) zeros++;
    if (zeros < 2 || byte != 1 || !TryRead(&byte, 1) || byte == End || byte < End) return false;
    if (byte == Pack) {
      if (!TryRead(&byte, 1)) return false;
      uint8_t rest[9];
      if (byte >> 6 != 1) {
        if (!Skip(7)) return false;
      } else if (!TryRead(rest, 9) || !Skip(rest[8] & 7)) {
        return false;
      }
      continue;
    }
    uint8_t size[2];
    if (!TryRead(size, 2)) return false;
    int left = size[0] << 8 | size[1];
    if (byte != Sound) {
      if (!Skip(left)) return false;
      continue;
    }
    auto next = [&] { return left > 0 && TryRead(&byte, 1) && left--; };
    auto skip = [&](int count) {
      count = std::min(count, left);
      left -= count;
      return Skip(count);
    };
    if (!next()) continue;
    if (byte >> 6 == 2) {
      if (!next() || !next() || !skip(byte)) return false;
    } else {
      while (byte == 0xFF && next()) {
      }
      if (byte >> 6 == 1 && (!next() || !next())) return false;
      if (!skip(byte >> 4 == 2 ? 4 : byte >> 4 == 3 ? 9 : 0)) return false;
    }
    packetLeft = left;
    if (packetLeft > 0) return true;
  }
}

int64_t ZMpegProgramStream::Read(void* data, int64_t count) {
  int64_t done = 0;
  while (done < count && (packetLeft > 0 || FindPacket())) {
    const int64_t wanted = std::min<int64_t>(count - done, packetLeft);
    const int64_t got = source->Read(static_cast<uint8_t*>(data) + done, wanted);
    packetLeft -= static_cast<int>(got);
    done += got;
    if (got < wanted) break;
  }
  return done;
}
