/*
 * Finds the byte where MPEG sound begins, near the start of the given data. Other bytes can look
 * like a header by chance, so BeginsSound follows the frame sizes from a candidate and wants
 * further headers of the same format. ReadHeader computes these sizes, and MeasureFreeFrame
 * searches for the size where the header gives none.
 */
#include "audio/mpeg_frames.h"

#include <algorithm>
#include <string_view>

namespace {

using Bytes = std::span<const uint8_t>;

constexpr size_t FarthestStart = 1024, HeaderSize = 4;
constexpr int FramesToConfirm = 3;

struct Header {
  int format;   // version, layer, sample rate and channel count: the same in all frames
  size_t size;  // of the frame without padding; 0 in a stream of free bit rate
  size_t padding;
};

std::optional<Header> ReadHeader(Bytes data, size_t at) {
  // `at` may lie behind the data, so the bounds come first. A header begins with 11 set bits.
  if (at + HeaderSize > data.size() || data[at] != 0xFF || data[at + 1] < 0xE0) return std::nullopt;
  const int version = data[at + 1] >> 3 & 3;  // 3: MPEG-1, 2: MPEG-2, 0: MPEG-2.5
  const int layer = 4 - (data[at + 1] >> 1 & 3);
  const int bitRateIndex = data[at + 2] >> 4, rateIndex = data[at + 2] >> 2 & 3;
  // Reserved values; the last two would also index beyond the tables below.
  if (version == 1 || layer == 4 || bitRateIndex == 15 || rateIndex == 3) return std::nullopt;
  if (bitRateIndex == 0 && layer != 3) return std::nullopt;  // quiet PCM is full of these

  static constexpr int Kilobits[5][15] = {{0, 32, 64, 96, 128, 160, 192, 224, 256, 288, 320, 352, 384, 416, 448},
                                          {0, 32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384},
                                          {0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320},
                                          {0, 32, 48, 56, 64, 80, 96, 112, 128, 144, 160, 176, 192, 224, 256},
                                          {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160}};
  static constexpr int Rates[] = {44100, 48000, 32000};
  const bool isFirstVersion = version == 3, isMono = data[at + 3] >> 6 == 3;
  const int bitRate = 1000 * Kilobits[isFirstVersion ? layer - 1 : layer == 1 ? 3 : 4][bitRateIndex];
  const int rate = Rates[rateIndex] / (isFirstVersion ? 1 : version == 2 ? 2 : 4);
  const int samples = layer == 1 ? 384 : layer == 2 || isFirstVersion ? 1152 : 576;
  const int slot = layer == 1 ? 4 : 1;  // bytes
  return Header{version << 5 | layer << 3 | rateIndex << 1 | isMono, size_t(samples / 8 / slot * bitRate / rate * slot),
                size_t((data[at + 2] >> 1 & 1) * slot)};
}

/// Frames of free bit rate tell no size: it is the distance to the next header. 0 without one.
size_t MeasureFreeFrame(Bytes data, size_t at, const Header& first) {
  constexpr size_t Smallest = 24, Largest = 3456;
  for (size_t size = Smallest; size <= Largest; size++)
    if (const auto next = ReadHeader(data, at + size + first.padding);
        next && next->format == first.format && !next->size)
      return size;
  // BeginsSound refuses a frame of size 0.
  return 0;
}

// `at` must not exceed the size of the data, or the subtraction wraps around; BeginsSound returns
// before that.
bool IsEndOfSound(Bytes data, size_t at) {
  const std::string_view rest(reinterpret_cast<const char*>(data.data()) + at, data.size() - at);
  return rest.empty() || std::ranges::any_of(std::initializer_list<const char*>{"TAG", "ID3", "APETAGEX", "LYRICS"},
                                             [rest](const char* tag) { return rest.starts_with(tag); });
}

bool BeginsSound(Bytes data, size_t at) {
  const std::optional<Header> first = ReadHeader(data, at);
  if (!first) return false;
  const size_t freeSize = first->size ? 0 : MeasureFreeFrame(data, at, *first);
  for (int frame = 0; frame < FramesToConfirm; frame++) {
    if (frame > 0 && IsEndOfSound(data, at)) return true;
    const std::optional<Header> header = ReadHeader(data, at);
    // With a variable bit rate the sizes differ from frame to frame, so the format alone has to
    // agree.
    const size_t size = header && header->size ? header->size : freeSize;
    if (!header || header->format != first->format || size == 0) return false;
    at += size + header->padding;
    // With frames of 417 bytes and 800 bytes of data, the second header agrees and its frame ends
    // at 834: accepted. With 400 bytes there is just the first header: refused.
    if (at > data.size()) return frame > 0;  // a file that was cut
  }
  return true;
}

}  // namespace

std::optional<size_t> FindFirstMpegFrame(Bytes head) {
  for (size_t at = 0; at <= FarthestStart; at++)
    if (BeginsSound(head, at)) return at;
  return std::nullopt;
}
