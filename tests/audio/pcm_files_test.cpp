/*
 * Checks the WAV, AIFF and ZAF readers on files put together in memory. The helpers build a header
 * that ends where the tests go on with chunks or samples, and they don't check what they are
 * given, so that they serve for valid and for impossible headers. Valid files are compared by
 * their samples, the others by the exact text of the exception.
 */
#include "audio/formats.h"
#include "tests/audio/sound_files.h"

namespace {

const std::string Invalid = "Invalid file contents. ";

// Ends behind the bit depth, so the format chunk has its 16 bytes and the next chunk may follow.
// The 6 zeros stand for byte rate and block size.
FileBytes WavHeader(int tag, int channels, int bits, int64_t rate = 44100) {
  FileBytes file;
  file.Text("RIFF").Little(0, 4).Text("WAVE").Text("fmt ").Little(16, 4);
  return file.Little(tag, 2).Little(channels, 2).Little(rate, 4).Zeros(6).Little(bits, 2);
}

std::string Wav(int tag, int channels, int bits, const std::string& data) {
  return WavHeader(tag, channels, bits).Text("data").Little(data.size(), 4).Text(data).bytes;
}

// The 18 bytes of COMM are 2 for the channels, 4 for the number of frames, 2 for the bits and 10
// for the rate, so `rate` must have 10 bytes. The number of frames stays 0: the length must come
// from SSND.
FileBytes AiffHeader(int channels, int bits, std::string_view rate) {
  FileBytes file;
  file.Text("FORM").Zeros(4).Text("AIFF").Text("COMM").Big(18, 4).Big(channels, 2).Zeros(4).Big(bits, 2);
  return file.Text(rate);
}
// 80-bit floats: an exponent with a bias of 16383, then the mantissa. 0x400E is 2^15, and 0xAC44
// is 44100 with its top bit worth 2^15. 0x400D halves 0xAC45, 44101, to 22050.5. The length is
// given because the text would end at its first zero.
constexpr std::string_view Rate44100("\x40\x0E\xAC\x44\0\0\0\0\0\0", 10),
    Rate22050_5("\x40\x0D\xAC\x45\0\0\0\0\0\0", 10);

// SSND counts 8 bytes more than the samples: an offset and a block size, both 0.
std::string Aiff(int channels, int bits, const std::string& data) {
  return AiffHeader(channels, bits, Rate44100).Text("SSND").Big(data.size() + 8, 4).Zeros(8).Text(data).bytes;
}

// A header of 60 bytes. The samples behind it are 32-bit integers that `peak` scales: with 2, 1 <<
// 29 is a quarter of full scale and becomes 0.5.
FileBytes Zaf(int rate, int channels, int length, float peak) {
  FileBytes file;
  file.Text("ZAF1").Zeros(32).Little(rate, 4).Little(channels, 4).Little(length, 4);
  return file.Little(std::bit_cast<int32_t>(peak), 4).Zeros(8);
}

}  // namespace

TEST(PCMFiles, ConvertEveryBitDepth) {
  const std::string big = FileBytes().Big(0x7FFFFFFF, 4).Big(INT32_MIN, 4).bytes;
  // The highest integer becomes 1, so the lowest 16-bit one is -32768 / 32767 = -1.0000305. WAV
  // has unsigned 8-bit samples, with 0x7F as zero here: 0xFF is (255 - 127) / 127. Those of AIFF
  // are signed: 0x81 is -127, thus -1. Floats may pass 1, but NaN, as a sample or as the peak of a
  // ZAF file, gives 0.
  struct {
    const char* name;
    ZAudioData data;
    std::vector<float> samples;
  } cases[] = {
      {"WAV 8", ReadBytes(OpenWav, Wav(1, 1, 8, {"\x7F\0\xFF", 3})), {0, -1, 128 / 127.0f}},
      {"WAV 16", ReadBytes(OpenWav, Wav(1, 1, 16, {"\xFF\x7F\0\x80\1\0", 6})), {1, -1.0000305f, 1 / 32767.0f}},
      {"WAV 24", ReadBytes(OpenWav, Wav(1, 1, 24, {"\xFF\xFF\x7F\0\0\x80", 6})), {1, -1.0000001f}},
      {"WAV 32",
       ReadBytes(OpenWav, Wav(1, 1, 32, FileBytes().Little(1 << 30, 4).Little(-1 << 30, 4).bytes)),
       {0.5, -0.5}},
      {"WAV float", ReadBytes(OpenWav, Wav(3, 1, 32, {"\0\0\x80\x3E\0\0\0\xC0\0\0\xC0\x7F", 12})), {0.25, -2, 0}},
      {"AIFF 8", ReadBytes(OpenAiff, Aiff(1, 8, {"\0\x7F\x81", 3})), {0, 1, -1}},
      {"AIFF 16", ReadBytes(OpenAiff, Aiff(1, 16, {"\x7F\xFF\0\1", 4})), {1, 1 / 32767.0f}},
      {"AIFF 24", ReadBytes(OpenAiff, Aiff(1, 24, "\x12\x34\x56")), {0x123456 / 8388607.0f}},
      {"AIFF 32", ReadBytes(OpenAiff, Aiff(1, 32, big)), {1, -1}},
      {"ZAF", ReadBytes(OpenZaf, Zaf(48000, 1, 2, 2).Little(0x7FFFFFFF, 4).Little(1 << 29, 4).bytes), {2, 0.5}},
      {"ZAF without scale", ReadBytes(OpenZaf, Zaf(48000, 1, 1, NAN).Little(1, 4).bytes), {0}},
  };
  for (auto& c : cases) {
    ASSERT_EQ(c.data.GetLength(), int(c.samples.size())) << c.name;
    for (size_t i = 0; i < c.samples.size(); i++) EXPECT_FLOAT_EQ(c.data.GetChannel(0)[i], c.samples[i]) << c.name;
  }
}

TEST(PCMFiles, DeinterleaveAnyNumberOfChannels) {
  constexpr int Length = 70'000;  // longer than any buffer on the way
  for (int channels : {2, 5, 8}) {
    // With a peak of 32768 and samples shifted up by 16 bits, ZAF gives back the plain numbers: (v
    // << 16) / 2^31 * 32768 = v.
    FileBytes wav, aiff, zaf = Zaf(44100, channels, Length, 32768);
    // The number tells the channel and the place within a period of 1000, so a swap shows. The
    // highest, 999 * 8 + 7 = 7999, fits 16 bits.
    for (int i = 0; i < Length; i++)
      for (int c = 0; c < channels; c++) wav.Little(i % 1000 * 8 + c, 2), aiff.Big(i % 1000 * 8 + c, 2);
    // ZAF holds one channel after the other, not interleaved.
    for (int c = 0; c < channels; c++)
      for (int i = 0; i < Length; i++) zaf.Little((i % 1000 * 8 + c) << 16, 4);
    const ZAudioData sounds[] = {ReadBytes(OpenWav, Wav(1, channels, 16, wav.bytes)),
                                 ReadBytes(OpenAiff, Aiff(channels, 16, aiff.bytes)), ReadBytes(OpenZaf, zaf.bytes)};
    for (const ZAudioData& sound : sounds) {
      const float unit = &sound == &sounds[2] ? 1 : 1 / 32767.0f;
      ASSERT_EQ(sound.GetChannelCount(), channels);
      ASSERT_EQ(sound.GetLength(), Length);
      EXPECT_EQ(sound.sampleRate, 44100);
      // Counted, so that a wrong order gives one failure, not up to 560,000.
      int wrong = 0;
      for (int c = 0; c < channels; c++)
        for (int i = 0; i < Length; i++)
          wrong += std::abs(sound.GetChannel(c)[i] - (i % 1000 * 8 + c) * unit) > 0.01f * unit;
      EXPECT_EQ(wrong, 0);
    }
  }
}

TEST(PCMFiles, PassOverOtherChunks) {
  // An odd chunk has one more byte; the format chunk may be longer; a rest that fills no sample of all channels is
  // left.
  FileBytes wav;
  wav.Text("RIFF").Zeros(4).Text("WAVE").Text("LIST").Little(13, 4).Zeros(14).Text("fmt ").Little(18, 4);
  wav.Little(1, 2).Little(2, 2).Little(96000, 4).Zeros(6).Little(16, 2).Zeros(2);
  // A sample of both channels takes 4 bytes, so 7 hold one and a rest of 3. Channel 1 is "34", low
  // byte first: 0x3433.
  wav.Text("data").Little(7, 4).Text("1234");  // cut within the rest
  ZAudioData sound = ReadBytes(OpenWav, wav.bytes);
  EXPECT_EQ(sound.GetLength(), 1);
  EXPECT_EQ(sound.sampleRate, 96000);
  EXPECT_FLOAT_EQ(sound.GetChannel(1)[0], 0x3433 / 32767.0f);

  FileBytes aiff = AiffHeader(1, 16, Rate22050_5);
  // The 4 behind the length of SSND is an offset: "pad:" must be passed over before the sample.
  aiff.Text("NAME").Big(3, 4).Zeros(4).Text("SSND").Big(8 + 4 + 2, 4).Big(4, 4).Zeros(4).Text("pad:").Big(32767, 2);
  sound = ReadBytes(OpenAiff, aiff.bytes);
  EXPECT_EQ(Samples(sound, 0), std::vector<float>{1});
  EXPECT_EQ(sound.sampleRate, 22051);
}

TEST(PCMFiles, ReadExtendedWav) {
  FileBytes file;
  // 0xFFFE says that the real tag stands further on: the 22 extra bytes are 2 for the valid bits,
  // 4 for the speakers and 16 for an identifier, whose first two bytes hold the tag 1.
  file.Text("RIFF").Zeros(4).Text("WAVE").Text("fmt ").Little(40, 4).Little(0xFFFE, 2).Little(1, 2).Little(48000, 4);
  file.Zeros(6).Little(16, 2).Little(22, 2).Little(16, 2).Little(4, 4).Little(1, 2).Zeros(14);
  file.Text("data").Little(2, 4).Little(32767, 2);
  EXPECT_EQ(Samples(ReadBytes(OpenWav, file.bytes), 0), std::vector<float>{1});
}

TEST(PCMFiles, TellWhatIsWrong) {
  using Opener = std::unique_ptr<ZAudioReader> (*)(std::unique_ptr<ZStream>);
  const Opener wav = OpenWav, aiff = OpenAiff, zaf = OpenZaf;
  auto chunk = [](const char* id, int64_t size) {
    return FileBytes().Text("RIFF").Zeros(4).Text("WAVE").Text(id).Little(size, 4).Zeros(16).bytes;
  };
  // `size` is only what the header claims, while 64 bytes follow in any case. So 66 is more than
  // there is.
  auto data = [](FileBytes file, int64_t size) { return file.Text("data").Little(size, 4).Zeros(64).bytes; };
  auto common = [](int channels, int bits, std::string_view rate) {
    return AiffHeader(channels, bits, rate).Text("SSND").Big(16, 4).Zeros(16).bytes;
  };
  const std::string Short = "Could not read required data from stream.",
                    NoAiff = Invalid + "The stream is not an AIFF standard file.";
  // The ZAF header with 9 channels has its 36 bytes of samples, so only the count is wrong.
  // INT32_MAX samples in 8 channels exceed 32 bits when counted in bytes. The two odd AIFF rates
  // are infinity and a negative number.
  struct {
    Opener open;
    std::string file, message;
  } cases[] = {
      {wav, "RIFF", Invalid + "No WAVe header found."},
      {wav, "RIFX----WAVE", Invalid + "The stream is not a RIFF standard file."},
      {wav, "RIFF----AVI ", Invalid + "Note a WAVe file."},
      {wav, "RIFF----WAVE", Invalid + "No chunk identifier found."},
      {wav, "RIFF----WAVEfmt ", Invalid + "No format chunk found."},
      {wav, "RIFF----WAVEdata", Invalid + "No data chunk length found."},
      {wav, chunk("data", 16), Invalid + "No format chunk found."},
      {wav, chunk("fmt ", 8), Invalid + "No format chunk found."},
      {wav, chunk("LIST", -24), Invalid + "No unknown chunk length found."},  // would go back for ever
      {wav, chunk("LIST", INT32_MAX), Invalid + "No chunk identifier found."},
      {wav, data(WavHeader(0x55, 1, 16), 64), Invalid + "Invalid WAVe file format tag contents."},
      {wav, data(WavHeader(1, 9, 16), 64), Invalid + "Invalid WAVe file format tag contents."},
      {wav, data(WavHeader(1, -1, 16), 64), Invalid + "Invalid WAVe file format tag contents."},
      {wav, data(WavHeader(1, 1, 16, 0), 64), Invalid + "Invalid WAVe file format tag contents."},
      {wav, data(WavHeader(1, 1, 12), 64), "Invalid source bitrate."},
      {wav, data(WavHeader(1, 1, 0), 64), "Invalid source bitrate."},
      {wav, data(WavHeader(1, 1, 16), 0), Invalid + "Invalid data chunk length."},
      {wav, data(WavHeader(1, 1, 16), -2), Invalid + "Invalid data chunk length."},
      {wav, data(WavHeader(1, 1, 16), 66), Invalid + "Could not load WAV samples."},
      {aiff, "FORM----AIFC", NoAiff},
      {aiff, "FORM----AIFF", Short},
      {aiff, AiffHeader(1, 16, Rate44100).bytes, Short},
      {aiff, FileBytes().Text("FORM----AIFFSSND").Big(10, 4).Zeros(10).bytes, NoAiff},
      {aiff, FileBytes().Text("FORM----AIFFNAME").Big(-8, 4).bytes, NoAiff},
      {aiff, FileBytes().Text("FORM----AIFFCOMM").Big(10, 4).Zeros(20).bytes, NoAiff},
      {aiff, common(0, 16, Rate44100), NoAiff},
      {aiff, common(9, 16, Rate44100), NoAiff},
      {aiff, common(1, 4, Rate44100), "Invalid source bitrate."},
      {aiff, common(1, 16, {"\x7F\xFF\x80\0\0\0\0\0\0\0", 10}), NoAiff},
      {aiff, common(1, 16, {"\xC0\x0E\xAC\x44\0\0\0\0\0\0", 10}), NoAiff},
      {aiff, AiffHeader(1, 16, Rate44100).Text("SSND").Big(12, 4).Zeros(8).Big(1, 2).bytes,
       Invalid + "Could not load AIFF samples."},
      {zaf, std::string(59, 'Z'), Invalid + "No ZAF header found."},
      {zaf, Zaf(0, 1, 1, 1).Zeros(4).bytes, Invalid + "Invalid ZAF header."},
      {zaf, Zaf(44100, 9, 1, 1).Zeros(36).bytes, Invalid + "Invalid ZAF header."},
      {zaf, Zaf(44100, 1, 0, 1).Zeros(4).bytes, Invalid + "Invalid ZAF header."},
      {zaf, Zaf(44100, 8, INT32_MAX, 1).Zeros(99).bytes, Invalid + "Could not load samples."},
  };
  for (auto& c : cases) EXPECT_EQ(ReadError(c.open, c.file), c.message) << &c - cases;
}
