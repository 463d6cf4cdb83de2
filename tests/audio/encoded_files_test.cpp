/*
 * Checks the FLAC and MPEG readers on files held in memory. FLAC files are encoded here from
 * ToneAt, so that each sample read back has a known value; MP3 files come as base64 text and are
 * judged by how near they are to a sine. From these the tests derive wrapped, cut and damaged
 * variants by editing bytes.
 */
#include <FLAC/stream_encoder.h>

#include <random>

#include "audio/formats.h"
#include "tests/audio/small_mp3.h"
#include "tests/audio/sound_files.h"

namespace {

std::string FromBase64(std::string_view text) {
  std::string bytes;
  uint32_t bits = 0;
  int count = 0;
  for (char letter : text) {
    auto value = std::string_view("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/").find(letter);
    if (value == std::string_view::npos) continue;  // a line's end, or the filling behind the last byte
    // Each letter adds 6 bits, and a byte leaves as soon as 8 are there. With "TWE=", T and W give
    // 12 bits: 'M' goes out and 4 stay; E makes them 10: 'a' goes out, and the last 2 are dropped.
    // Bits already used needn't be cleared, since the cast keeps the low 8.
    bits = bits << 6 | static_cast<uint32_t>(value);
    if ((count += 6) < 8) continue;
    count -= 8;
    bytes += static_cast<char>(bits >> count);
  }
  return bytes;
}

/// The tones of ToneAt.
std::string EncodeFlac(int channels, int bits, int rate, int length) {
  std::string file;
  size_t position = 0;
  // The encoder takes plain function pointers, so the callbacks can't capture: they reach the file
  // and the position through the client pointer.
  struct Target {
    std::string& file;
    size_t& position;
  } target{file, position};
  auto write = [](const FLAC__StreamEncoder*, const FLAC__byte* data, size_t count, uint32_t, uint32_t, void* client) {
    auto& to = *static_cast<Target*>(client);
    // After a seek back, a write lands inside what is there, so the file grows only where the data
    // reach past its end.
    to.file.resize(std::max(to.file.size(), to.position + count));
    std::copy_n(data, count, to.file.begin() + to.position);
    to.position += count;
    return FLAC__STREAM_ENCODER_WRITE_STATUS_OK;
  };
  auto seek = [](const FLAC__StreamEncoder*, FLAC__uint64 offset, void* client) {
    static_cast<Target*>(client)->position = offset;
    return FLAC__STREAM_ENCODER_SEEK_STATUS_OK;
  };
  auto tell = [](const FLAC__StreamEncoder*, FLAC__uint64* offset, void* client) {
    *offset = static_cast<Target*>(client)->position;
    return FLAC__STREAM_ENCODER_TELL_STATUS_OK;
  };
  FLAC__StreamEncoder* encoder = FLAC__stream_encoder_new();
  FLAC__stream_encoder_set_channels(encoder, channels);
  FLAC__stream_encoder_set_bits_per_sample(encoder, bits);
  FLAC__stream_encoder_set_sample_rate(encoder, rate);
  FLAC__stream_encoder_set_streamable_subset(encoder, false);
  EXPECT_EQ(FLAC__stream_encoder_init_stream(encoder, write, seek, tell, nullptr, &target), 0);
  std::vector<FLAC__int32> samples;
  for (int i = 0; i < length; i++)
    for (int c = 0; c < channels; c++)
      samples.push_back(static_cast<int32_t>(std::lround(std::ldexp(ToneAt(c, i, rate), bits - 1))));
  FLAC__stream_encoder_process_interleaved(encoder, samples.data(), length);
  // Writes the last frame and goes back to complete the stream information at the start, so `file`
  // is whole only from here on.
  FLAC__stream_encoder_finish(encoder);
  FLAC__stream_encoder_delete(encoder);
  return file;
}

/// A sound at half of full scale: how far it is from a sine of that frequency, whose phase may be any.
double DistanceFromSine(const ZAudioData& sound, int channel, double frequency) {
  // Correlating with both a sine and a cosine makes the phase irrelevant. For amplitude A over n
  // samples the squares of the sums add up to (A n / 2)^2 and the power is A^2 n / 2, so the first
  // term is 1 - 1 = 0 for a pure tone. The second compares the mean power with 0.5^2 / 2 = 0.125.
  // Silence gives NaN, which fails EXPECT_LT. The sound must be longer than the 4000 samples left
  // out at the ends.
  double sine = 0, cosine = 0, power = 0;
  const int from = 2000, to = sound.GetLength() - 2000;
  for (int i = from; i < to; i++) {
    const double angle = 2 * 3.14159265358979 * frequency * i / sound.sampleRate, x = sound.GetChannel(channel)[i];
    sine += x * std::sin(angle);
    cosine += x * std::cos(angle);
    power += x * x;
  }
  return std::abs(1 - 2 * (sine * sine + cosine * cosine) / (to - from) / power) +
         std::abs(power / (to - from) - 0.125);
}

void ExpectSmallMP3(const std::string& file, const char* what) {
  ZAudioData sound;
  EXPECT_EQ(MessageOf([&] { sound = ReadBytes(OpenMpeg, file); }), "no exception") << what;
  EXPECT_EQ(sound.sampleRate, 32000) << what;
  ASSERT_EQ(sound.GetChannelCount(), 2) << what;
  ASSERT_EQ(sound.GetLength(), 9600) << what;
  EXPECT_LT(DistanceFromSine(sound, 0, 1000), 0.05) << what;
  EXPECT_LT(DistanceFromSine(sound, 1, 500), 0.05) << what;
}

}  // namespace

TEST(Flac, ReadsEveryBitDepthAndChannel) {
  constexpr int Length = 9001;
  struct {
    int channels, bits, rate;
  } cases[] = {{1, 8, 11025}, {2, 12, 44100}, {2, 16, 44100}, {3, 20, 48000}, {6, 24, 96000}, {8, 16, 192000}};
  for (auto& c : cases) {
    ZAudioData sound = ReadBytes(OpenFlac, EncodeFlac(c.channels, c.bits, c.rate, Length));
    ASSERT_EQ(sound.GetChannelCount(), c.channels);
    ASSERT_EQ(sound.GetLength(), Length);
    EXPECT_EQ(sound.sampleRate, c.rate);
    EXPECT_EQ(sound.bitsPerSample, c.bits);
    // Half a step of 2^(1 - bits), with a little room: about 0.004 for 8 bits. At 24 bits this is
    // near 6e-8, where the precision of a float counts too, hence 1e-7 more.
    const double rounding = std::ldexp(0.51, 1 - c.bits) + 1e-7;
    for (int channel = 0; channel < c.channels; channel++)
      for (int i = 0; i < Length; i++)
        ASSERT_NEAR(sound.GetChannel(channel)[i], ToneAt(channel, i, c.rate), rounding) << c.bits << " bits";
  }
}

TEST(Flac, PassesOverDamage) {
  const std::string good = EncodeFlac(2, 16, 44100, 20000);
  const ZAudioData whole = ReadBytes(OpenFlac, good);
  std::string damaged = good, shorter = good;
  // One flipped bit breaks the checksum of its frame, which is then dropped whole. It lies near
  // sample 10000, so number 5000 stays in place and later ones move up.
  damaged[good.size() / 2] ^= 1;
  // 20000 is 0x4E20; one less in its second lowest byte declares 19744, yet all 20000 must be
  // read.
  shorter[24]--;  // the number of samples in the stream information
  for (const std::string& file : {good + "TAG and other things", damaged, shorter}) {
    const ZAudioData sound = ReadBytes(OpenFlac, file);
    const int missing = 20000 - sound.GetLength();
    EXPECT_EQ(missing, file == damaged ? 4096 : 0);  // one frame
    for (int i : {0, 5000, 19999 - missing})
      EXPECT_EQ(sound.GetChannel(1)[i], whole.GetChannel(1)[i > 5000 ? i + missing : i]);
  }
}

TEST(Flac, RefusesTruncatedFiles) {
  const std::string good = EncodeFlac(2, 16, 44100, 20000), cut = good.substr(0, good.size() - 100);
  for (const std::string& file :
       {cut, std::string("fLaC"), std::string(100'000, '\0'), std::string(), EncodeFlac(1, 16, 8000, 20000)})
    EXPECT_EQ(ReadError(OpenFlac, file), "Could not load flac file.");
}

TEST(Mpeg, ReadsFreeBitRates) {
  const ZAudioData sound = ReadBytes(OpenMpeg, FromBase64(FreeMP3));
  EXPECT_EQ(sound.sampleRate, 48000);
  ASSERT_EQ(sound.GetChannelCount(), 1);
  EXPECT_NEAR(sound.GetLength(), 9600, 2000);  // and what the encoder adds
  EXPECT_LT(DistanceFromSine(sound, 0, 1000), 0.05);
}

TEST(Mpeg, FindsTheSoundInEveryContainer) {
  const std::string tagged = FromBase64(SmallMP3);
  ExpectSmallMP3(tagged, "tags before and after");
  // An ID3v2 tag has a header of 10 bytes and gives its size with 7 bits to a byte; the two lower
  // bytes suffice below 16384. The tag at the end takes 128 bytes.
  const int tagSize = 10 + (tagged[8] << 7 | tagged[9]);
  const std::string sound = tagged.substr(tagSize, tagged.size() - tagSize - 128);
  const auto size = static_cast<int64_t>(sound.size());
  ExpectSmallMP3(sound, "raw");
  ExpectSmallMP3(std::string(300, 'x') + sound, "behind other bytes");
  ExpectSmallMP3(sound + std::string(50'000, 'x'), "before other bytes");
  ExpectSmallMP3(FileBytes().Text("INFO").Big(5, 4).Zeros(5).Text(sound).bytes, "INFO");
  FileBytes riff;
  riff.Text("RIFF").Zeros(4).Text("WAVE").Text("fmt ").Little(17, 4).Zeros(18).Text("data").Little(size, 4);
  ExpectSmallMP3(riff.Text(sound).Text("LIST").bytes, "RIFF");

  // Films: packs, packets of other tracks, and the sound cut into pieces. The header of a packet has two versions.
  FileBytes films[2];
  for (int i = 0; i < size; i += 500) {
    const std::string part = sound.substr(i, 500);
    const auto length = static_cast<int64_t>(part.size());
    // '!' is 0x21, whose upper bits 0010 mark a pack header of version 1, with 8 bytes behind the
    // start code. The packet 0x1E0 is video and must be passed over with its 3 bytes.
    films[0].Big(0x1BA, 4).Text("!1234567").Big(0x1E0, 4).Big(3, 2).Text("abc").Big(0x1C0, 4);
    // The length counts what stands before the sound too: 2 stuffing bytes, 2 for the buffer size
    // and 5 for the time stamp make 9.
    films[0]
        .Big(length + 9, 2)
        .Text(
            "\xFF\xFF\x40\x20\x21"
            "1234")
        .Text(part);
    // 'D' is 0x44, whose upper bits 01 mark version 2. The low three bits of 0xFA say that 2
    // stuffing bytes follow, here "12".
    films[1]
        .Big(0x1BA, 4)
        .Text(
            "D12345678\xFA"
            "12")
        .Big(0x1BB, 4)
        .Big(6, 2)
        .Zeros(6)
        .Big(0x1C0, 4);
    // 3 bytes of flags and header length, and the 5 they announce, make 8. The zeros at the end
    // belong to no packet and must be skipped.
    films[1]
        .Big(length + 8, 2)
        .Text(
            "\x80\x80\x05"
            "12345")
        .Text(part)
        .Zeros(20);
  }
  // 0x1B9 ends the film: a second copy behind it must not add to the 9600 samples.
  const std::string film = films[0].Big(0x1B9, 4).bytes;
  ExpectSmallMP3(film, "film, version 1");
  ExpectSmallMP3(film + film, "film with another behind its end");
  ExpectSmallMP3(films[1].bytes, "film, version 2");
}

TEST(Mpeg, RejectsDataThatIsNotAudio) {
  // Layer II at 44.1 kHz and 64 kbit/s, mono and silent; and one at 48 kHz.
  const std::string frame = FileBytes().Big(0xFFFD40C0, 4).Zeros(204).bytes;
  const std::string foreign = FileBytes().Big(0xFFFD44C0, 4).Zeros(188).bytes;
  const std::string frames = frame + frame + frame + frame, gap(100, 'x');
  std::mt19937 random(1);
  std::string noise(200'000, 0), quietPCM;
  for (char& byte : noise) byte = static_cast<char>(random());
  for (int i = 0; i < 50'000; i++) quietPCM += FileBytes().Little(static_cast<int>(random() % 41) - 20, 2).bytes;
  // 1025 bytes before the first frame are too many, while 1024 are accepted below. Frames with
  // gaps or frames of another rate between them are refused, though a single frame alone is
  // accepted.
  for (const std::string& file : {noise, quietPCM, std::string(1025, 'x') + frames,
                                  frame + gap + frame + gap + frame + gap, frame + foreign + frame + foreign + gap})
    EXPECT_EQ(ReadError(OpenMpeg, file), "Invalid file contents. Error initializing MPEG decoder.") << file.size();

  // The size holds 7 bits to a byte: 0x1000 means 16 * 128 = 2048, the number of zeros.
  const std::string tag = FileBytes().Text("ID3").Big(0x030000, 3).Big(0x1000, 4).Zeros(2048).bytes;
  const std::pair<std::string, int> sounds[] = {{std::string(1024, 'x') + frames, 4},
                                                {frame, 1},
                                                {frame + frame + "TAG" + std::string(125, ' '), 2},
                                                {tag + tag + frames, 4}};
  for (const auto& [file, count] : sounds) {
    int length = 0;
    EXPECT_EQ(MessageOf([&] { length = ReadBytes(OpenMpeg, file).GetLength(); }), "no exception") << file.size();
    EXPECT_EQ(length, count * 1152) << file.size();
  }
}

TEST(Mpeg, PassesOverDamage) {
  const std::string good = FromBase64(SmallMP3);
  std::string damaged = good;
  damaged.replace(good.size() / 2, 200, 200, 'x');
  const int length = ReadBytes(OpenMpeg, damaged).GetLength();
  EXPECT_GT(length, 4000);
  EXPECT_LE(length, 9600);
  // But it doesn't search for the next frame for ever.
  const std::string message = "Invalid file contents. Error decompressing MPEG stream.";
  EXPECT_EQ(ReadError(OpenMpeg, good + std::string(20'000'000, '\0')), message);
}

TEST(Mpeg, DoesNotBelieveEveryLength) {
  EXPECT_EQ(OpenMpeg(AsStream(FromBase64(SmallMP3)))->GetFormat().length, 9600);
  auto reader = OpenMpeg(AsStream(FromBase64(LyingMP3)));
  EXPECT_LT(reader->GetFormat().length, 100'000);
  EXPECT_LT(ReadWhole(*reader).GetLength(), 10'000);
}

TEST(Mpeg, TellsWhatIsWrong) {
  const std::string invalid = "Invalid file contents. ", container = invalid + "Invalid MPEG header in WAVe file.";
  // The length -8 would lead back to the start of its own chunk, again and again. The lengths that
  // begin with 0x7F reach far past the end.
  struct {
    std::string file, message;
  } cases[] = {
      {"", invalid + "Error initializing MPEG decoder."},
      {std::string(100'000, 'x'), invalid + "Error initializing MPEG decoder."},
      {FileBytes().Big(0x1BA, 4).Zeros(99).bytes, invalid + "MPEG stream header error."},
      {"RIFF----WAVE", container},
      {FileBytes().Text("RIFF----WAVELIST").Little(-8, 4).Zeros(99).bytes, container},
      {"INFO\x7F---", container},
      {"ID3----\x7F\x7F\x7F", container},
  };
  for (auto& c : cases) EXPECT_EQ(ReadError(OpenMpeg, c.file), c.message) << &c - cases;
}
