/*
 * Checks changes of sample rate and rendering into a target at another speed. Tones builds sines
 * that ToneAt gives by formula, so a resampled sound is compared with the same formula at the new
 * rate. Levels builds constant channels, so gains and channel mapping can be read off single
 * samples. MemoryReader hands a sound out in pieces, to compare resampling block by block with
 * converting the whole sound at once.
 */
#include "audio/resample.h"

#include "dsp/envelopes/envelope_computer.h"
#include "tests/audio/sound_files.h"
#include "tests/dsp/signals.h"

namespace {

ZAudioData Tones(int channels, int length, double rate) {
  ZAudioData sound;
  sound.sampleRate = rate;
  sound.SetFormat(channels, length);
  for (int c = 0; c < channels; c++)
    for (int i = 0; i < length; i++) sound.GetChannel(c)[i] = static_cast<float>(ToneAt(c, i, rate));
  return sound;
}

/// Each channel holds one value.
ZAudioData Levels(std::vector<float> levels, int length) {
  ZAudioData sound;
  sound.SetFormat(static_cast<int>(levels.size()), length);
  for (size_t c = 0; c < levels.size(); c++) std::fill_n(sound.GetChannel(int(c)), length, levels[c]);
  return sound;
}

// Only refers to the sound, which has to outlive the reader and keep its samples until the last
// Read. At the end Read returns 0.
class MemoryReader final : public ZAudioReader {
 public:
  explicit MemoryReader(const ZAudioData& sound) : sound(sound) {
    format.sampleRate = sound.sampleRate;
    format.channelCount = sound.GetChannelCount();
    format.length = sound.GetLength();
  }
  int Read(float* const* channels, int count) override {
    count = std::min(count, sound.GetLength() - position);
    for (int c = 0; c < sound.GetChannelCount(); c++) std::copy_n(sound.GetChannel(c) + position, count, channels[c]);
    position += count;
    return count;
  }

 private:
  const ZAudioData& sound;
  int position = 0;
};

}  // namespace

TEST(Resample, KeepsTonesAndLengths) {
  struct {
    int length;
    double from, to;
    int newLength;
  } cases[] = {
      {44100, 44100, 48000, 48000}, {48000, 48000, 44100, 44099}, {96000, 96000, 48000, 48000}, {9, 8000, 192000, 216}};
  for (auto& c : cases)
    for (bool highQuality : {false, true}) {
      ZAudioData sound = Tones(2, c.length, c.from);
      sound.Resample(c.to, highQuality);
      ASSERT_EQ(sound.GetLength(), c.newLength);
      EXPECT_EQ(sound.sampleRate, c.to);
      // Compared 100 samples away from both ends. The 9-sample case checks its length and rate
      // alone, though its 216 samples would leave 100 to 115.
      for (int i = 100; i < c.newLength - 100 && c.length > 9; i++)
        ASSERT_NEAR(sound.GetChannel(1)[i], ToneAt(1, i, c.to), highQuality ? 2e-4 : 1e-3) << c.from << " at " << i;
    }
  // 100,000 samples at 1 Hz would become 4.8 billion at 48 kHz, more than an int can count. The
  // call has to fail and leave the length as it was.
  ZAudioData slow = Tones(1, 100'000, 1);
  EXPECT_EQ(MessageOf([&] { slow.Resample(48000); }), "Out of memory.");
  EXPECT_EQ(slow.GetLength(), 100'000);
}

TEST(Resample, ReadsBorrowedSamplesAndLeavesThemAlone) {
  constexpr int Length = 1000;
  ZAudioData owner = Tones(2, Length, 44100);
  std::vector<int16_t> integers[2] = {std::vector<int16_t>(Length + 2), std::vector<int16_t>(Length + 2)};
  for (int c = 0; c < 2; c++)
    for (int i = 0; i < Length; i++) {
      integers[c][i + 1] = static_cast<int16_t>(std::lround(owner.GetChannel(c)[i] * 32768));
      // The float takes the value of its rounded word. Dividing by a power of two is exact, so
      // both forms agree and the results below are compared for equality.
      owner.GetChannel(c)[i] = integers[c][i + 1] / 32768.0f;
    }
  const ZAudioData before = owner;
  float* const floats[] = {owner.GetChannel(0), owner.GetChannel(1)};
  const int16_t* const words[] = {&integers[0][1], &integers[1][1]};

  for (const bool highQuality : {false, true}) {
    ZAudioData expected = before, fromFloats, fromWords;
    fromFloats.Borrow(floats, Length);
    fromWords.Borrow(words, Length);
    for (ZAudioData* sound : {&expected, &fromFloats, &fromWords}) sound->Resample(48000, highQuality);
    EXPECT_EQ(Samples(fromFloats, 1), Samples(expected, 1));
    EXPECT_EQ(Samples(fromWords, 1), Samples(expected, 1));
  }
  ZAudioData cut;
  cut.Borrow(floats, Length);
  cut.SetLength(500);
  // Neither this write nor Clear below may reach the lender; the last line of the test checks
  // channel 0 for both.
  cut.GetChannel(0)[0] = 9;
  EXPECT_EQ(cut.GetChannel(1)[499], before.GetChannel(1)[499]);
  cut.Borrow(floats, Length);
  cut.Clear();
  EXPECT_EQ(Samples(owner, 0), Samples(before, 0));
}

TEST(Resample, GivesTheSameBlockByBlock) {
  struct {
    int length;
    double from, to;
  } cases[] = {{50'000, 44100, 48000}, {50'000, 96000, 44100}, {0, 8000, 44100},
               {1, 8000, 44100},       {2, 8000, 44100},       {3, 44100, 8000},
               {100'000, 2e9, 44100},  {9000, 88200, 44100},   {50'001, 192000, 11025}};
  for (auto& c : cases) {
    ZAudioData whole = Tones(3, c.length, c.from);
    // The reader refers to whole, so it has to be read to its end before whole is itself resampled
    // below.
    auto reader = ResampleReader(std::make_unique<MemoryReader>(whole), c.to);
    // Odd blocks, so that their ends fall everywhere.
    std::vector<float> blocks[3];
    float part[3][1000];
    float* const to[] = {part[0], part[1], part[2]};
    // Runs through 1, 8, 57, 400, 801, 608 and so on, within the 1000 samples of part. A count of
    // 0 ends the loop, so an empty sound needs one Read.
    for (int wanted = 1, count = 1; count > 0; wanted = wanted * 7 % 1000 + 1) {
      count = reader->Read(to, wanted);
      for (int i = 0; i < 3; i++) blocks[i].insert(blocks[i].end(), part[i], part[i] + count);
    }
    whole.Resample(c.to);
    for (int i = 0; i < 3; i++) {
      ASSERT_EQ(int(blocks[i].size()), whole.GetLength()) << c.from;
      EXPECT_LT(LargestDifference(blocks[i], {whole.GetChannel(i), blocks[i].size()}), 1e-5) << c.from;
    }
  }
}

TEST(Render, IsSilentOutsideTheSource) {
  const ZAudioData source = Levels({1}, 100);
  ZAudioData target = Levels({5}, 120);
  // Writes target frames 10 to 114, frame i from source position i - 12.5. Frame 12 stands at
  // -0.5, before the source, and is silent. The result 98.5 is the position of frame 111, which is
  // silent again.
  EXPECT_EQ(RenderAudioData(target, 10, 105, source, -2.5, 1), 98.5);
  for (int i : {0, 9, 115, 119}) EXPECT_EQ(target.GetChannel(0)[i], 5) << i;
  for (int i : {10, 12, 111, 114}) EXPECT_EQ(target.GetChannel(0)[i], 0) << i;
  for (int i : {14, 50, 109}) EXPECT_FLOAT_EQ(target.GetChannel(0)[i], 1) << i;
  target = Levels({5}, 100);
  RenderAudioData(target, 0, 100, source, 0, 1);
  EXPECT_EQ(target.GetChannel(0)[98], 1);
  EXPECT_EQ(target.GetChannel(0)[99], 0);
}

TEST(Render, MapsAndBalancesChannels) {
  // A mono target takes the first channel alone; a wider one repeats the source channels in turn.
  // The balance moves a share of one side to the other: with 0.25, left keeps 0.75 of 1 and right
  // gets 2 + 0.25, doubled by the gain to 1.5 and 4.5.
  struct {
    std::vector<float> source;
    float gain, balance;
    std::vector<float> target;
  } cases[] = {
      {{1, 2, 3}, 2, 0, {2}},         {{3}, 1, 0, {3, 3}},
      {{1, 2, 3}, 1, 0, {1, 2}},      {{1, 2, 3, 4}, 1, 0, {1, 2, 3, 4, 1, 2}},
      {{1, 2}, 1, 1e-21f, {1, 2}},    {{1, 2}, 1, -1, {3, 0}},
      {{1, 2}, 2, 0.25f, {1.5, 4.5}}, {{2}, 1, 0.5f, {1, 3}},
      {{1, 2, 3}, 1, 1, {1, 2, 3}},  // only stereo has a balance
  };
  for (auto& c : cases) {
    ZAudioData target = Levels(c.target, 300);
    // No case expects 9, so a sample left unwritten shows.
    for (size_t i = 0; i < c.target.size(); i++) std::fill_n(target.GetChannel(int(i)), 300, 9.f);
    RenderAudioData(target, 0, 300, Levels(c.source, 1000), 5, 1.5, {c.gain, c.balance});
    for (size_t i = 0; i < c.target.size(); i++)
      for (int k : {0, 299}) EXPECT_FLOAT_EQ(target.GetChannel(int(i))[k], c.target[i]) << &c - cases;
  }
}

TEST(Render, FollowsAnEnvelope) {
  ZEnvelope fade;
  fade.MaxX = 1000;
  fade.AddEndPoints(0, 1);
  ZEnvelopeComputer envelope(fade);
  ZAudioData mono = Levels({0}, 256), stereo = Levels({0, 0}, 256);
  for (int again = 0; again < 2; again++) {  // the second time, the envelope has to go back
    RenderAudioData(mono, 0, 256, Levels({1}, 1000), 100, 0.5, {2, 0, &envelope});
    RenderAudioData(stereo, 0, 256, Levels({1}, 1000), 100, 0.5, {1, 1, &envelope});
    for (int i : {0, 100, 255}) {
      // The envelope moves on by one per target frame, not by the source's 0.5: at i = 255 it
      // stands at 355, which a gain of 2 turns into 0.71.
      EXPECT_NEAR(mono.GetChannel(0)[i], 2 * (100 + i) / 1000.0, 1e-5);
      EXPECT_NEAR(stereo.GetChannel(1)[i], 2 * (100 + i) / 1000.0, 1e-5);
    }
  }
}
