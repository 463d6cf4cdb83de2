#include "audio/formats.h"
#include "audio/pcm_reader.h"

namespace {

constexpr char NoAiff[] = "The stream is not an AIFF standard file.";

uint32_t BigEndian(const uint8_t* bytes, int count) {
  uint32_t number = 0;
  for (int i = 0; i < count; i++) number = number << 8 | bytes[i];
  return number;
}

/// Always the whole four bytes, else the stream throws.
uint32_t ReadNumber(ZStream& stream) {
  uint8_t bytes[4];
  stream.ReadExact(bytes, 4);
  return BigEndian(bytes, 4);
}

constexpr uint32_t Identifier(const char (&text)[5]) {
  return uint32_t(text[0]) << 24 | uint32_t(text[1]) << 16 | uint32_t(text[2]) << 8 | uint32_t(text[3]);
}

/// Rounds a floating-point number of 80 bits to a whole one: sign and exponent, then the mantissa with its leading 1.
double RoundExtended(const uint8_t* bytes) {
  int exponent = static_cast<int>(BigEndian(bytes, 2) & 0x7FFF);
  if (exponent == 0x7FFF) return HUGE_VAL;
  double value = std::ldexp(BigEndian(bytes + 2, 4), exponent - 16383 - 31) +
                 std::ldexp(BigEndian(bytes + 6, 4), exponent - 16383 - 63);
  return std::floor((bytes[0] & 0x80 ? -value : value) + 0.5);
}

}  // namespace

std::unique_ptr<ZAudioReader> OpenAiff(std::unique_ptr<ZStream> stream) {
  if (ReadNumber(*stream) != Identifier("FORM")) ThrowInvalidFile(NoAiff);
  ReadNumber(*stream);  // the size of the rest
  if (ReadNumber(*stream) != Identifier("AIFF")) ThrowInvalidFile(NoAiff);

  ZAudioFormat format;
  format.channelCount = 0;  // until there is a common chunk
  for (;;) {
    uint32_t id = ReadNumber(*stream);
    int64_t size = static_cast<int32_t>(ReadNumber(*stream));
    if (size < 0) ThrowInvalidFile(NoAiff);
    if (id == Identifier("SSND")) {
      int64_t offset = ReadNumber(*stream);
      ReadNumber(*stream);  // the size of blocks, for those who align them
      if (format.channelCount == 0) ThrowInvalidFile(NoAiff);
      CheckSampleWidth(format.bitsPerSample);
      stream->Seek(offset, ZSeekOrigin::Current);
      return MakePCMReader(std::move(stream), format, ZSampleCoding::Aiff, std::max<int64_t>(size - offset - 8, 0),
                           "Could not load AIFF samples.");
    }
    if (id == Identifier("COMM")) {
      uint8_t chunk[18];  // channels, length, width, rate
      if (size < 18) ThrowInvalidFile(NoAiff);
      stream->ReadExact(chunk, 18);
      format.channelCount = static_cast<int16_t>(BigEndian(chunk, 2));
      format.bitsPerSample = static_cast<int16_t>(BigEndian(chunk + 6, 2));
      format.sampleRate = RoundExtended(chunk + 8);
      if (format.channelCount < 1 || format.channelCount > ZAudioFormat::MaxChannels ||
          !(format.sampleRate >= 1 && format.sampleRate <= INT32_MAX))
        ThrowInvalidFile(NoAiff);
      stream->Seek(size - 18, ZSeekOrigin::Current);
    } else {
      stream->Seek(size + size % 2, ZSeekOrigin::Current);
    }
  }
}
