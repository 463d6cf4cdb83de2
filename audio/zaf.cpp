/*
 * Reads sound whose channels are stored one after the other as 32-bit integers. The constructor
 * checks the header and that the stream is long enough for all samples. Read then seeks to the
 * same position within each channel in turn, and moves that position on once all channels are
 * done.
 */
#include "audio/formats.h"
#include "audio/pcm_reader.h"
#include "dsp/math/vector_ops.h"

namespace {

constexpr char ShortMessage[] = "Could not load samples.";

/// The samples stand channel after channel, so each block is gathered from several places.
class ZafReader final : public ZAudioReader {
 public:
  explicit ZafReader(std::unique_ptr<ZStream> source) : stream(std::move(source)) {
    struct {
      char magic[4], unused[32];
      int32_t rate, channels, length;
      float peakScale;
      char unused2[8];
    } header;
    // The struct is filled with raw bytes, so padding between its fields would shift them.
    static_assert(sizeof header == 60);
    if (stream->Read(&header, sizeof header) < int64_t(sizeof header)) ThrowInvalidFile("No ZAF header found.");
    if (std::memcmp(header.magic, "ZAF1", 4) != 0 || header.channels < 1 ||
        header.channels > ZAudioFormat::MaxChannels || header.length < 1 || header.rate < 1)
      ThrowInvalidFile("Invalid ZAF header.");
    start = stream->GetPosition();
    // In 64 bits, because channels times length times 4 can exceed an int.
    if (int64_t(header.channels) * header.length * 4 > stream->GetSize() - start) ThrowInvalidFile(ShortMessage);
    format.sampleRate = header.rate;
    format.channelCount = header.channels;
    format.length = header.length;
    format.bitsPerSample = 32;
    format.peakScale = header.peakScale;
  }

  int Read(float* const* channels, int count) override {
    count = static_cast<int>(std::min<int64_t>(count, format.length - position));
    if (count < 1) return 0;
    // The largest integer becomes peakScale, so samples may lie above 1.
    const double factor = double(format.peakScale) / 2147483647.0;
    for (int c = 0; c < format.channelCount; c++) {
      // With 1000 samples per channel and 200 already read, channel 1 goes on at sample 1200, 4800
      // bytes behind the start.
      stream->Seek(start + (c * format.length + position) * 4);
      for (int done = 0; done < count;) {
        const int part = std::min<int>(count - done, buffer.size());
        if (stream->Read(buffer.data(), part * 4) < part * 4) ThrowInvalidFile(ShortMessage);
        for (int i = 0; i < part; i++) channels[c][done + i] = static_cast<float>(buffer[i] * factor);
        done += part;
      }
      // The factor comes from the file and may itself be infinite or NaN.
      vec::makeFinite(channels[c], count);
    }
    position += count;
    return count;
  }

 private:
  std::unique_ptr<ZStream> stream;
  int64_t start;         // of the samples, in the stream
  int64_t position = 0;  // samples of each channel that were read
  std::array<int32_t, 4096> buffer;
};

}  // namespace

std::unique_ptr<ZAudioReader> OpenZaf(std::unique_ptr<ZStream> stream) {
  return std::make_unique<ZafReader>(std::move(stream));
}
