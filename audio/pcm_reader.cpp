/*
 * Turns interleaved integer or float samples into separate float channels. PCMReader cuts each
 * request into parts that fit its byte buffer, reads a part from the stream and hands it to
 * ConvertSamples, which picks byte order, width and scale and ends in a Deinterleave loop. The
 * sample width has to pass CheckSampleWidth first, because the frame size and the choice of
 * conversion both rest on it.
 */
#include "audio/pcm_reader.h"

#include <bit>

#include "core/base/exception.h"
#include "dsp/math/vector_ops.h"

namespace {

template <int Bytes, bool BigEndian>
int32_t ReadSigned(const uint8_t* source) {
  // The bytes fill the number from the top, so that the arithmetic shift back down extends the
  // sign. Little-endian FE FF becomes 0xFFFE0000 and then -2.
  uint32_t number = 0;
  for (int i = 0; i < Bytes; i++) number |= uint32_t(source[BigEndian ? Bytes - 1 - i : i]) << (8 * (i + 4 - Bytes));
  return static_cast<int32_t>(number) >> (32 - 8 * Bytes);
}

/// One width and coding, with `convert` for a single sample.
template <int Bytes, class Convert>
void Deinterleave(float* const* channels, const uint8_t* source, int count, int channelCount, Convert convert) {
  for (int c = 0; c < channelCount; c++) {
    const uint8_t* from = source + c * Bytes;
    float* to = channels[c];
    for (int i = 0; i < count; i++, from += channelCount * Bytes) to[i] = convert(from);
  }
}

// The largest positive value becomes 1, so the most negative one falls slightly below -1: -128 /
// 127 is about -1.008.
constexpr float Scale8 = 1.0f / 127, Scale16 = 1.0f / 32767, Scale24 = 1.0f / 8388607;
constexpr double Scale32 = 1.0 / 2147483520;

template <bool BigEndian>
void ConvertIntegers(float* const* channels, const uint8_t* source, int count, int channelCount, int bytes) {
  // The width becomes a template argument, so that the inner loop is compiled for each one. Any
  // width but these four would leave the channels unwritten.
  auto run = [&]<int Bytes>(std::integral_constant<int, Bytes>, auto scale) {
    Deinterleave<Bytes>(channels, source, count, channelCount, [scale](const uint8_t* from) {
      return static_cast<float>(ReadSigned<Bytes, BigEndian>(from) * scale);
    });
  };
  if (bytes == 1) run(std::integral_constant<int, 1>(), Scale8);
  if (bytes == 2) run(std::integral_constant<int, 2>(), Scale16);
  if (bytes == 3) run(std::integral_constant<int, 3>(), Scale24);
  if (bytes == 4) run(std::integral_constant<int, 4>(), Scale32);
}

class PCMReader final : public ZAudioReader {
 public:
  PCMReader(std::unique_ptr<ZStream> source, const ZAudioFormat& audioFormat, ZSampleCoding coding, int64_t size,
            const char* shortMessage)
      : stream(std::move(source)), coding(coding), shortMessage(shortMessage) {
    format = audioFormat;
    frameBytes = format.bitsPerSample / 8 * format.channelCount;
    // Rounds down to whole frames: 10 bytes of 16-bit stereo give 2 samples per channel, and the
    // last 2 bytes stay unread.
    format.length = left = size / frameBytes;
    if (left * frameBytes > stream->GetSize() - stream->GetPosition()) ThrowInvalidFile(shortMessage);
  }

  int Read(float* const* channels, int count) override {
    count = static_cast<int>(std::min<int64_t>(count, left));
    // Counts whole frames, so that a part never splits one: 24-bit stereo takes up to 32768 / 6 =
    // 5461 frames at a time.
    const int most = static_cast<int>(buffer.size()) / frameBytes;
    std::array<float*, ZAudioFormat::MaxChannels> to;
    for (int done = 0; done < count;) {
      const int part = std::min(count - done, most);
      if (stream->Read(buffer.data(), part * frameBytes) < part * frameBytes) ThrowInvalidFile(shortMessage);
      for (int c = 0; c < format.channelCount; c++) to[c] = channels[c] + done;
      ConvertSamples(to.data(), buffer.data(), part, format.channelCount, format.bitsPerSample, coding);
      done += part;
    }
    left -= count;
    return count;
  }

 private:
  std::unique_ptr<ZStream> stream;
  ZSampleCoding coding;
  // Only the pointer is kept, so the text must outlive the reader, as a string literal does.
  const char* shortMessage;
  int frameBytes;
  int64_t left;  // samples of each channel
  std::array<uint8_t, 32768> buffer;
};

}  // namespace

void ThrowInvalidFile(const char* reason) {
  throw ZException(Translate("Invalid file contents. ") + Translate(reason), ZErrorCode::StreamData);
}

void CheckSampleWidth(int bitsPerSample) {
  if (bitsPerSample != 8 && bitsPerSample != 16 && bitsPerSample != 24 && bitsPerSample != 32)
    throw ZException("Invalid source bitrate.");
}

void ConvertSamples(float* const* channels, const uint8_t* source, int count, int channelCount, int bitsPerSample,
                    ZSampleCoding coding) {
  if (coding == ZSampleCoding::Aiff) {
    ConvertIntegers<true>(channels, source, count, channelCount, bitsPerSample / 8);
  } else if (bitsPerSample == 8) {
    // Byte 0 becomes -1, 127 becomes 0 and 254 becomes 1; 255 ends slightly above.
    Deinterleave<1>(channels, source, count, channelCount, [](const uint8_t* from) { return (*from - 127) * Scale8; });
  } else if (bitsPerSample == 32 && coding == ZSampleCoding::WavFloat) {
    Deinterleave<4>(channels, source, count, channelCount,
                    [](const uint8_t* from) { return std::bit_cast<float>(ReadSigned<4, false>(from)); });
    // Unlike integers, stored floats may be infinite or NaN.
    for (int c = 0; c < channelCount; c++) vec::makeFinite(channels[c], count);
  } else {
    ConvertIntegers<false>(channels, source, count, channelCount, bitsPerSample / 8);
  }
}

std::unique_ptr<ZAudioReader> MakePCMReader(std::unique_ptr<ZStream> stream, ZAudioFormat format, ZSampleCoding coding,
                                            int64_t size, const char* shortMessage) {
  return std::make_unique<PCMReader>(std::move(stream), format, coding, size, shortMessage);
}
