/*
 * Opens a WAV stream: checks the RIFF header, walks the chunks up to the samples and leaves the
 * conversion to the PCM reader. ReadFormat takes over right behind the identifier of a format
 * chunk and skips what it doesn't need, so that the walk can go on. The format has to come before
 * the samples, since the walk ends at the data chunk.
 */
#include "audio/formats.h"
#include "audio/pcm_reader.h"

namespace {

template <class T>
T Number(const uint8_t* bytes) {
  T number;
  // Copied, because the bytes need not be aligned for T. Their order stays that of the file,
  // little-endian, so the machine must share it.
  std::memcpy(&number, bytes, sizeof number);
  return number;
}

bool TryRead(ZStream& stream, void* data, int64_t count) {
  return stream.Read(data, count) == count;
}

/// The chunk that says what the samples are, from behind its identifier to its end.
ZAudioFormat ReadFormat(ZStream& stream) {
  constexpr int PCM = 1, Float = 3, Extended = 0xFFFE;
  constexpr char NoFormat[] = "No format chunk found.", InvalidFormat[] = "Invalid WAVe file format tag contents.";
  uint8_t chunk[20];
  if (!TryRead(stream, chunk, 20)) ThrowInvalidFile(NoFormat);
  // The 20 bytes are the chunk's size and 16 bytes of format. Computed in 64 bits, so that a size
  // near INT32_MIN cannot overflow.
  int64_t rest = int64_t(Number<int32_t>(chunk)) - 16;
  if (rest < 0) ThrowInvalidFile(NoFormat);
  int tag = Number<uint16_t>(chunk + 4);
  if (tag == Extended && rest >= 10) {
    uint8_t extension[10];  // ends with the tag that the file would have without it
    if (!TryRead(stream, extension, 10)) ThrowInvalidFile(NoFormat);
    tag = Number<uint16_t>(extension + 8);
    rest -= 10;
  }
  if (tag != PCM && tag != Float) ThrowInvalidFile(InvalidFormat);
  ZAudioFormat format;
  format.isFloat = tag == Float;
  format.channelCount = Number<int16_t>(chunk + 6);
  format.sampleRate = Number<int32_t>(chunk + 8);
  format.bitsPerSample = Number<int16_t>(chunk + 18);
  if (format.channelCount < 1 || format.channelCount > ZAudioFormat::MaxChannels || format.sampleRate < 1)
    ThrowInvalidFile(InvalidFormat);
  stream.Seek(rest, ZSeekOrigin::Current);
  return format;
}

}  // namespace

std::unique_ptr<ZAudioReader> OpenWav(std::unique_ptr<ZStream> stream) {
  uint8_t header[12], id[4];
  int32_t size;
  if (!TryRead(*stream, header, 12)) ThrowInvalidFile("No WAVe header found.");
  if (std::memcmp(header, "RIFF", 4) != 0) ThrowInvalidFile("The stream is not a RIFF standard file.");
  if (std::memcmp(header + 8, "WAVE", 4) != 0) ThrowInvalidFile("Note a WAVe file.");

  std::optional<ZAudioFormat> format;
  for (;;) {
    if (!TryRead(*stream, id, 4)) ThrowInvalidFile("No chunk identifier found.");
    if (std::memcmp(id, "data", 4) == 0) break;
    if (std::memcmp(id, "fmt ", 4) == 0) {
      format = ReadFormat(*stream);
      continue;
    }
    if (!TryRead(*stream, &size, 4) || size < 0) ThrowInvalidFile("No unknown chunk length found.");
    // Chunks are padded to an even size: 5 bytes take up 6.
    stream->Seek((int64_t(size) + 1) / 2 * 2, ZSeekOrigin::Current);
  }
  if (!TryRead(*stream, &size, 4)) ThrowInvalidFile("No data chunk length found.");
  if (size <= 0) ThrowInvalidFile("Invalid data chunk length.");
  if (!format) ThrowInvalidFile("No format chunk found.");
  // Needed before the reader is made, which divides by the bytes per frame: 4 bits would make that
  // 0.
  CheckSampleWidth(format->bitsPerSample);
  return MakePCMReader(std::move(stream), *format, format->isFloat ? ZSampleCoding::WavFloat : ZSampleCoding::Wav, size,
                       "Could not load WAV samples.");
}
