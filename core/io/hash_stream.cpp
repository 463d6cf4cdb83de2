#include "core/io/hash_stream.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "core/base/exception.h"
#include "core/io/hexa.h"
#include "core/io/memory_stream.h"

static_assert(std::endian::native == std::endian::little,
              "The digest reads and writes its words as they lie in memory.");

namespace {

constexpr std::array<uint32_t, 64> Sines = {
    0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
    0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
    0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
    0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
    0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
    0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
    0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
    0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391};
constexpr int Rotations[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

}  // namespace

void ZHashStream::Write(const void* data, int64_t count) {
  if (block.empty()) throw ZException(Translate("Cryptographic hash stream has not been initialized."));
  auto bytes = static_cast<const uint8_t*>(data);
  while (count > 0) {
    const size_t part = std::min(static_cast<size_t>(count), block.size() - fill);
    std::memcpy(block.data() + fill, bytes, part);
    fill = (fill + part) % block.size();
    if (fill == 0) TransformBlock(block.data());
    bytes += part;
    count -= static_cast<int64_t>(part);
  }
}

void ZHashStream::Finish() {
  if (fill > 0) WritePadding(static_cast<int64_t>(block.size() - fill));
}

ZString ZHashStream::GetDigestHex() const {
  ZMemoryStream digest;
  WriteDigest(digest);
  digest.Seek(0);
  return EncodeHexFromStream(digest, false);
}

void ZMD5Stream::TransformBlock(const uint8_t* bytes) {
  std::array<uint32_t, 16> words;
  std::memcpy(words.data(), bytes, sizeof words);
  auto [a, b, c, d] = state;
  for (unsigned i = 0; i < 64; i++) {
    uint32_t mixed;
    unsigned word;
    switch (i / 16) {
      case 0:
        mixed = (b & c) | (~b & d), word = i;
        break;
      case 1:
        mixed = (d & b) | (~d & c), word = 5 * i + 1;
        break;
      case 2:
        mixed = b ^ c ^ d, word = 3 * i + 5;
        break;
      default:
        mixed = c ^ (b | ~d), word = 7 * i;
        break;
    }
    uint32_t next = b + std::rotl(a + mixed + Sines[i] + words[word % 16], Rotations[i / 16][i % 4]);
    a = d, d = c, c = b, b = next;
  }
  state[0] += a, state[1] += b, state[2] += c, state[3] += d;
}

void ZMD5Stream::Write(const void* data, int64_t count) {
  ZHashStream::Write(data, count);
  size += static_cast<uint64_t>(std::max<int64_t>(count, 0));
}

void ZMD5Stream::Initialize() {
  ZHashStream::Initialize();
  state = InitialState;
  size = 0;
}

void ZMD5Stream::Finish() {
  uint64_t bits = size * 8;
  Write("\x80", 1);
  WritePadding(static_cast<int64_t>((56 - size % 64 + 64) % 64));
  Write(&bits, sizeof bits);
}
