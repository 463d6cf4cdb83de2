#include <mpg123.h>

#include "audio/formats.h"
#include "audio/mpeg_frames.h"
#include "audio/mpeg_program_stream.h"
#include "audio/pcm_reader.h"

namespace {

constexpr char InvalidContainer[] = "Invalid MPEG header in WAVe file.";

uint32_t ReadBigEndian(ZStream& stream) {
  uint8_t bytes[4];
  if (stream.Read(bytes, 4) < 4) ThrowInvalidFile(InvalidContainer);
  return uint32_t(bytes[0]) << 24 | uint32_t(bytes[1]) << 16 | uint32_t(bytes[2]) << 8 | bytes[3];
}

/// Moves the stream to the sound, which may lie behind a tag or in a container. Gives its size in bytes.
int64_t FindSound(std::unique_ptr<ZStream>& stream) {
  const int64_t start = stream->GetPosition(), end = stream->GetSize();
  auto skip = [&](int64_t count) {
    if (count > end - stream->GetPosition()) ThrowInvalidFile(InvalidContainer);
    stream->Seek(count, ZSeekOrigin::Current);
  };
  uint8_t head[4] = {};
  stream->Read(head, 4);
  auto begins = [&](const char* text, int count) { return std::memcmp(head, text, count) == 0; };
  if (begins("RIFF", 4)) {
    skip(8);
    for (;;) {
      const uint32_t id = ReadBigEndian(*stream);
      const uint32_t size = __builtin_bswap32(ReadBigEndian(*stream));
      if (id == 0x64617461)  // "data"
        return std::min<int64_t>(size, end - stream->GetPosition());
      skip(int64_t(size) + size % 2);
    }
  }
  if (begins("INFO", 4)) {
    skip(ReadBigEndian(*stream));
  } else if (begins("ID3", 3)) {
    // Some files have several tags, one after the other.
    int64_t behindTags;
    do {
      skip(2);
      const uint32_t size = ReadBigEndian(*stream);  // 7 bits of each byte
      skip((size >> 24 & 127) << 21 | (size >> 16 & 127) << 14 | (size >> 8 & 127) << 7 | (size & 127));
      behindTags = stream->GetPosition();
    } while (stream->Read(head, 4) == 4 && begins("ID3", 3));
    stream->Seek(behindTags);
    return end - behindTags;
  } else {
    stream->Seek(start);
  }
  const int64_t size = end - stream->GetPosition();
  constexpr char packStart[] = {0, 0, 1, '\xBA'};
  if (begins(packStart, 4)) {
    auto film = std::make_unique<ZMpegProgramStream>(std::move(stream));
    if (!film->FindSound()) ThrowInvalidFile("MPEG stream header error.");
    stream = std::move(film);
  }
  return size;
}

/// The decoder is fed with bytes, so that no error of the stream ever has to pass through it.
class MpegReader final : public ZAudioReader {
 public:
  explicit MpegReader(std::unique_ptr<ZStream> source) : stream(std::move(source)) {
    const int64_t soundBytes = bytesLeft = FindSound(stream);
    if (!decoder || mpg123_param(decoder.get(), MPG123_ADD_FLAGS, MPG123_QUIET, 0) != MPG123_OK ||
        mpg123_param(decoder.get(), MPG123_REMOVE_FLAGS, MPG123_AUTO_RESAMPLE, 0) != MPG123_OK ||
        mpg123_open_feed(decoder.get()) != MPG123_OK || mpg123_set_filesize(decoder.get(), bytesLeft) != MPG123_OK)
      ThrowInvalidFile(DecoderFailed);
    AllowFormats(MPG123_MONO | MPG123_STEREO);
    FeedFirstFrames();
    Decode();
    if (!started) ThrowInvalidFile(NoSound);
    // An estimate, unless the encoder noted the length in the first frame. No frame has more than 24 samples a byte.
    format.length = std::clamp<int64_t>(mpg123_length(decoder.get()), pcmLength > 0, 24 * soundBytes + 2304);
  }

  int Read(float* const* channels, int count) override {
    int done = 0;
    while (done < count) {
      if (pcmAt == pcmLength) Decode();
      if (pcmAt == pcmLength) break;
      const int part = std::min(count - done, pcmLength - pcmAt);
      std::array<float*, 2> to;
      for (int c = 0; c < format.channelCount; c++) to[c] = channels[c] + done;
      ConvertSamples(to.data(), pcm.data() + pcmAt * format.channelCount * 2, part, format.channelCount, 16,
                     ZSampleCoding::Wav);
      pcmAt += part;
      done += part;
    }
    return done;
  }

 private:
  static constexpr char NoSound[] = "Error initializing MPEG decoder.",
                        DecoderFailed[] = "Error decompressing MPEG stream.";

  struct Delete {
    void operator()(mpg123_handle* handle) const { mpg123_delete(handle); }
  };

  void FeedFirstFrames() {
    const int64_t count = stream->Read(bytes.data(), std::min<int64_t>(bytes.size(), bytesLeft));
    bytesLeft -= count;
    const auto head = std::span(bytes).first(static_cast<size_t>(count));
    const std::optional<size_t> start = FindFirstMpegFrame(head);
    if (!start) ThrowInvalidFile(NoSound);
    // What follows the first frame was checked just now, and a file may have only one. But the decoder has to see the
    // next frame of a free bit rate to know how long the first one is.
    const bool hasFreeBitRate = head[*start + 2] >> 4 == 0;
    if (!hasFreeBitRate) mpg123_param(decoder.get(), MPG123_ADD_FLAGS, MPG123_NO_READAHEAD, 0);
    if (mpg123_feed(decoder.get(), &head[*start], head.size() - *start) != MPG123_OK) ThrowInvalidFile(NoSound);
  }

  /// What the decoder may give: every rate, but 16 bits only.
  void AllowFormats(int channels) {
    const long* rates;
    size_t count;
    mpg123_rates(&rates, &count);
    mpg123_format_none(decoder.get());
    for (size_t i = 0; i < count; i++) mpg123_format(decoder.get(), rates[i], channels, MPG123_ENC_SIGNED_16);
  }

  /// The first good frame tells the format. Damage may look like frames of another rate, whose sound is left out. The
  /// decoder could convert it, but takes longer for that with each frame before.
  void TakeFormat() {
    long rate;
    int channels, encoding;
    if (mpg123_getformat(decoder.get(), &rate, &channels, &encoding) != MPG123_OK) ThrowInvalidFile(DecoderFailed);
    isForeign = started && (rate != format.sampleRate || channels != format.channelCount);
    if (started) return;
    started = true;
    format.sampleRate = static_cast<double>(rate);
    format.channelCount = channels;
    AllowFormats(channels);
    // From here on tags and damage between frames are passed over.
    mpg123_param(decoder.get(), MPG123_RESYNC_LIMIT, -1, 0);
  }

  /// Fills `pcm`. It stays empty at the end of the sound.
  void Decode() {
    constexpr int64_t MostWithoutSound = 1 << 24;  // bytes; longer than any picture in a tag
    pcmAt = pcmLength = 0;
    for (int64_t fed = 0; fed < MostWithoutSound;) {
      size_t size = 0;
      const int result = mpg123_read(decoder.get(), pcm.data(), pcm.size(), &size);
      if (result == MPG123_NEW_FORMAT) TakeFormat();
      if (size > 0 && !isForeign) {
        pcmLength = static_cast<int>(size) / 2 / format.channelCount;
        return;
      }
      if (result == MPG123_NEED_MORE) {
        const int64_t count = stream->Read(bytes.data(), std::min<int64_t>(bytes.size(), bytesLeft));
        if (count < 1) return;
        bytesLeft -= count;
        fed += count;
        if (mpg123_feed(decoder.get(), bytes.data(), static_cast<size_t>(count)) != MPG123_OK) break;
      } else if (result == MPG123_DONE) {
        return;
      } else if (result != MPG123_OK && result != MPG123_NEW_FORMAT) {
        break;
      }
    }
    ThrowInvalidFile(started ? DecoderFailed : NoSound);
  }

  std::unique_ptr<ZStream> stream;
  std::unique_ptr<mpg123_handle, Delete> decoder{mpg123_new(nullptr, nullptr)};
  int64_t bytesLeft;
  bool started = false;
  bool isForeign = false;  // the sound that comes now
  std::array<uint8_t, 16384> bytes;
  std::array<uint8_t, 32768> pcm;
  int pcmLength = 0, pcmAt = 0;  // samples of each channel
};

}  // namespace

std::unique_ptr<ZAudioReader> OpenMpeg(std::unique_ptr<ZStream> stream) {
  return std::make_unique<MpegReader>(std::move(stream));
}
