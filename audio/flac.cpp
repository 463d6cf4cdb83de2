/*
 * Decodes FLAC with libFLAC and hands it out as floats, in blocks of the size that the caller asks
 * for. Read calls DecodeFrame, which lets the decoder run; the decoder calls back ReadBytes for
 * the file's bytes and TakeFrame with the decoded samples. These wait in `frame` until Read has
 * used them up. The constructor has the metadata decoded first, since TakeMetadata fills the
 * `format` that frames are checked against.
 */
#include <FLAC/stream_decoder.h>

#include "audio/formats.h"
#include "core/base/exception.h"
#include "dsp/math/vector_ops.h"

namespace {

[[noreturn]] void ThrowCouldNotLoad() {
  throw ZException("Could not load flac file.");
}

/// The decoder hands over one frame at a time, through callbacks that let no exception out: the decoder is written in
/// C. It passes over damaged frames.
class FlacReader final : public ZAudioReader {
 public:
  explicit FlacReader(std::unique_ptr<ZStream> source) : stream(std::move(source)) {
    if (!decoder) throw ZException("Error allocating flac decoder.");
    // The four null callbacks are those for seeking, position, size and end; the decoder reads
    // strictly forward without them. It keeps `this` for the other callbacks, so the reader must
    // stay at its address.
    if (FLAC__stream_decoder_init_stream(decoder.get(), ReadBytes, nullptr, nullptr, nullptr, nullptr, TakeFrame,
                                         TakeMetadata, TakeError, this) != FLAC__STREAM_DECODER_INIT_STATUS_OK)
      throw ZException("Error initializing flac decoder.");
    if (!FLAC__stream_decoder_process_until_end_of_metadata(decoder.get()) || !IsSupported()) ThrowCouldNotLoad();
  }

  int Read(float* const* channels, int count) override {
    int done = 0;
    // With frames of 4096 samples, a call for 10000 takes 4096, 4096 and 1808; the other 2288 wait
    // for the next call.
    while (done < count && (frameAt < frameLength || DecodeFrame())) {
      const int part = std::min(count - done, frameLength - frameAt);
      for (int c = 0; c < format.channelCount; c++) vec::copy(channels[c] + done, frame[c].data() + frameAt, part);
      frameAt += part;
      delivered += part;
      done += part;
    }
    return done;
  }

 private:
  struct Delete {
    void operator()(FLAC__StreamDecoder* decoder) const { FLAC__stream_decoder_delete(decoder); }
  };

  /// Without stream information there is no length.
  bool IsSupported() const {
    // FLAC notes an unknown length as 0 samples, so such a stream is refused as well.
    return format.bitsPerSample >= 8 && format.bitsPerSample <= 32 && format.length >= 1 &&
           format.length <= INT32_MAX && format.sampleRate >= 11000 && format.sampleRate <= 9999999 &&
           format.channelCount >= 1 && format.channelCount <= ZAudioFormat::MaxChannels;
  }

  /// False at the end of the sound.
  bool DecodeFrame() {
    // TakeFrame sets the length again, which tells the loop that a frame came; a step of the
    // decoder may also end without one.
    frameAt = frameLength = 0;
    while (frameLength == 0) {
      const bool isGood = FLAC__stream_decoder_process_single(decoder.get());
      const FLAC__StreamDecoderState state = FLAC__stream_decoder_get_state(decoder.get());
      // The states behind END_OF_STREAM are errors, among them the abort that a callback asked
      // for.
      if (!isGood || state > FLAC__STREAM_DECODER_END_OF_STREAM) ThrowCouldNotLoad();
      // At the end the decoder reports success without doing anything, so the loop would never
      // stop.
      if (state == FLAC__STREAM_DECODER_END_OF_STREAM) break;
    }
    // Read has used up the frames before, so `delivered` is complete here. Frames that were passed
    // over also leave it short, which is why damage excuses the difference.
    if (frameLength == 0 && delivered < format.length && !damaged) ThrowCouldNotLoad();  // the file was cut
    return frameLength > 0;
  }

  static FlacReader& Get(void* client) { return *static_cast<FlacReader*>(client); }

  static FLAC__StreamDecoderReadStatus ReadBytes(const FLAC__StreamDecoder*, FLAC__byte* buffer, size_t* count,
                                                 void* client) {
    FlacReader& self = Get(client);
    if (*count == 0) return FLAC__STREAM_DECODER_READ_STATUS_ABORT;
    try {
      *count = static_cast<size_t>(self.stream->Read(buffer, static_cast<int64_t>(*count)));
    } catch (...) {
      // The stream's own message is lost here: the constructor or DecodeFrame notices the abort
      // and throws the general one.
      return FLAC__STREAM_DECODER_READ_STATUS_ABORT;
    }
    return *count ? FLAC__STREAM_DECODER_READ_STATUS_CONTINUE : FLAC__STREAM_DECODER_READ_STATUS_END_OF_STREAM;
  }

  static void TakeMetadata(const FLAC__StreamDecoder*, const FLAC__StreamMetadata* metadata, void* client) {
    if (metadata->type != FLAC__METADATA_TYPE_STREAMINFO) return;
    ZAudioFormat& format = Get(client).format;
    const auto& info = metadata->data.stream_info;
    format.length = static_cast<int64_t>(info.total_samples);
    format.sampleRate = info.sample_rate;
    format.channelCount = static_cast<int>(info.channels);
    format.bitsPerSample = static_cast<int>(info.bits_per_sample);
  }

  static FLAC__StreamDecoderWriteStatus TakeFrame(const FLAC__StreamDecoder*, const FLAC__Frame* source,
                                                  const FLAC__int32* const* samples, void* client) {
    FlacReader& self = Get(client);
    const auto& header = source->header;
    try {
      // Read and the scale go by the format from the metadata, so a frame that differs from it
      // ends the decoding.
      if (static_cast<int>(header.channels) == self.format.channelCount &&
          static_cast<int>(header.bits_per_sample) == self.format.bitsPerSample) {
        // 2^-31, and what moves the samples up to 32 bits.
        const float scale = std::ldexp(4.656613428e-10f, 32 - self.format.bitsPerSample);
        self.frameLength = static_cast<int>(header.blocksize);
        for (int c = 0; c < self.format.channelCount; c++) {
          self.frame[c].resize(header.blocksize);
          // At 16 bits the scale is 2^-31 * 2^16 = 2^-15, which makes 0.5 of a sample of 16384.
          vec::toFloat(self.frame[c].data(), samples[c], scale, self.frameLength);
        }
        return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
      }
    } catch (...) {
    }
    return FLAC__STREAM_DECODER_WRITE_STATUS_ABORT;
  }

  static void TakeError(const FLAC__StreamDecoder*, FLAC__StreamDecoderErrorStatus, void* client) {
    Get(client).damaged = true;
  }

  std::unique_ptr<ZStream> stream;
  // Declared after the stream and therefore destroyed before it.
  std::unique_ptr<FLAC__StreamDecoder, Delete> decoder{FLAC__stream_decoder_new()};
  bool damaged = false;   // frames were left out
  int64_t delivered = 0;  // samples of each channel
  std::array<std::vector<float>, ZAudioFormat::MaxChannels> frame;
  int frameLength = 0, frameAt = 0;
};

}  // namespace

std::unique_ptr<ZAudioReader> OpenFlac(std::unique_ptr<ZStream> stream) {
  return std::make_unique<FlacReader>(std::move(stream));
}
