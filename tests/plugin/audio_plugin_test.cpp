/*
 * Sends host blocks through a TestPlugin and compares what comes out, and what its effect was
 * given, with values worked out by hand. Each test sets format, latency or up-sampling, calls
 * InitProcessing and then ProcessHostBlock; a function put into `effect` takes the place of real
 * processing and can look at its buffers, parameters and time. In a TestBlock, slots 0 and 1 are
 * the main stereo pair and the side-chain starts at 8. Naming a slot gives it a buffer, which is
 * why bare expressions such as out[0] stand before the calls. Several tests use extra threads, as
 * locks treat their own holder differently.
 */
#include <gtest/gtest.h>

#include <climits>
#include <limits>
#include <numeric>
#include <thread>

#include "tests/plugin/test_plugin.h"

namespace {

constexpr int Frames = 64;

/// A channel that sounds like no other: 0.01 * (first + i).
void Fill(std::vector<float>& samples, int first) {
  for (size_t i = 0; i < samples.size(); i++) samples[i] = 0.01f * static_cast<float>(first + static_cast<int>(i));
}

// Stops at the first sample that differs, to keep a failure short. The assertion leaves only this
// function; the test that called it goes on.
void ExpectNear(const std::vector<float>& samples, const std::vector<float>& expected, const char* what = "") {
  ASSERT_EQ(samples.size(), expected.size()) << what;
  for (size_t i = 0; i < samples.size(); i++) ASSERT_NEAR(samples[i], expected[i], 1e-5) << what << " at " << i;
}

// The first `frames` samples are silence and as many are lost at the end. `frames` must not exceed
// the length.
std::vector<float> Delayed(const std::vector<float>& samples, int frames) {
  std::vector<float> result(samples.size());
  std::copy(samples.begin(), samples.end() - frames, result.begin() + frames);
  return result;
}

std::vector<float> Times(std::vector<float> samples, float gain) {
  for (float& sample : samples) sample *= gain;
  return samples;
}

/// Doubles all that the effect gets.
void Double(TestPlugin& plugin) {
  // The number of channels is read at each call and not here, so this may be set before
  // InitProcessing has decided it. The plug-in must outlive the function, which holds a reference
  // to it.
  plugin.effect = [&](const float* const* in, float* const* out, int frames) {
    for (int c = 0; c < plugin.channels; c++)
      for (int i = 0; i < frames; i++) out[c][i] = in[c][i] * 2;
  };
}

}  // namespace

TEST(AudioPlugin, NamesItsPins) {
  // Side-chains are numbered only when there is more than one. Surround pins are numbered from 0,
  // eight to a bus.
  struct {
    int buses;
    bool surround;
    const char* inputs;
  } cases[] = {
      {1, false, "In L,In R"},
      {2, false, "In L,In R,Sidechain L,Sidechain R"},
      {3, false, "In L,In R,Sidechain L 1,Sidechain R 1,Sidechain L 2,Sidechain R 2"},
      {2, true,
       "In 0,In 1,In 2,In 3,In 4,In 5,In 6,In 7,Sidechain 0,Sidechain 1,Sidechain 2,Sidechain 3,Sidechain 4,Sidechain "
       "5,"
       "Sidechain 6,Sidechain 7"},
  };
  for (auto& c : cases) {
    TestPlugin plugin(c.buses, c.surround);
    EXPECT_EQ(plugin.GetInputPinNames().Join(",").ToUTF8(), c.inputs);
    EXPECT_EQ(plugin.GetOutputPinNames().Count(), plugin.GetChannelsPerBus());
    EXPECT_EQ(plugin.GetInputBuses(), c.buses);
  }
}

TEST(AudioPlugin, ProcessesWhatTheHostGives) {
  for (bool replacing : {true, false}) {
    TestPlugin plugin;
    Double(plugin);
    ASSERT_TRUE(plugin.InitProcessing());
    TestBlock in(Frames), out(Frames);
    Fill(in[0], 1);
    Fill(in[1], 100);
    // Something that must vanish when the block replaces, and stay when it adds: the first sample
    // becomes 0.02 or 5.02.
    for (int c : {0, 1}) std::fill(out[c].begin(), out[c].end(), 5.0f);
    const auto left = in[0];
    plugin.ProcessHostBlock(in, out, Frames, replacing);
    auto expected = Times(left, 2);
    if (!replacing)
      for (float& sample : expected) sample += 5;
    ExpectNear(out[0], expected);
    EXPECT_EQ(in[0], left) << "the host's input stays";

    // In place, with the channels crossed.
    const float* inputs[] = {in[0].data(), in[1].data()};
    // The left output is the buffer of the right input and the other way round. Writing one
    // channel before both were read would destroy the other's input.
    float* outputs[] = {in[1].data(), in[0].data()};
    const auto right = in[1];
    plugin.ProcessHostBlock(inputs, outputs, Frames);
    ExpectNear(in[1], Times(left, 2));
    ExpectNear(in[0], Times(right, 2));
  }
}

TEST(AudioPlugin, FillsMissingInputs) {
  struct {
    const char* what;
    int hostInputs;
    std::vector<int> given;
    int left, right, side;  // which slot the effect hears; -1: silence
  } cases[] = {
      {"stereo with side-chain", 2, {0, 1, 8, 9}, 0, 1, 8},
      {"mono", 1, {0, 8}, 0, 0, 8},
      {"right channel missing", 2, {0}, 0, 0, -1},
      {"nothing connected", 0, {}, -1, -1, -1},
      {"only a side-chain", 2, {8}, -1, -1, 8},
  };
  for (auto& c : cases) {
    TestPlugin plugin(2);
    plugin.SetProcessingFormat(c.hostInputs, 2);
    plugin.InitProcessing();
    TestBlock in(Frames), out(Frames);
    // Each slot holds its own number plus 1, and silence is 0. So the sample heard minus 1 names
    // the slot, with -1 for none.
    for (int slot : c.given) std::fill(in[slot].begin(), in[slot].end(), 1.0f + slot);
    out[0], out[1];
    float heard[3] = {};
    plugin.effect = [&](const float* const* inputs, float* const*, int) {
      // The third value is the left side-chain channel, in slot 8.
      for (int i = 0; i < 3; i++) heard[i] = inputs[i == 2 ? 8 : i][5];
    };
    plugin.ProcessHostBlock(in, out, Frames);
    EXPECT_FLOAT_EQ(heard[0], c.left + 1) << c.what;
    EXPECT_FLOAT_EQ(heard[1], c.right + 1) << c.what;
    EXPECT_FLOAT_EQ(heard[2], c.side + 1) << c.what;
  }
  TestPlugin plugin;
  plugin.InitProcessing();
  TestBlock out(Frames);
  std::fill(out[0].begin(), out[0].end(), 1.0f);
  // No input array at all, as opposed to missing channels. The 1.0 written into the output before
  // must be replaced.
  plugin.ProcessHostBlock(nullptr, out, Frames);
  EXPECT_NEAR(out[0][9], 0, 1e-10);
}

TEST(AudioPlugin, IsSilentWhileBusyOrUnprepared) {
  TestPlugin plugin;
  TestBlock in(Frames), out(Frames);
  // Fills the buffers anew each time, so that silence has to be written by the plug-in and is not
  // left over. Returns one sample of both channels added up.
  const auto process = [&](bool replacing = true) {
    Fill(in[0], 1);
    for (int c : {0, 1}) std::fill(out[c].begin(), out[c].end(), 1.0f);
    plugin.ProcessHostBlock(in, out, Frames, replacing);
    return out[0][5] + out[1][5];
  };
  EXPECT_EQ(process(), 0) << "not prepared";
  plugin.InitProcessing();
  EXPECT_NE(process(), 0);

  plugin.calls = 0;
  // The lock is held by one thread and the blocks come from another. From the holder's own thread
  // the plug-in would not count as busy.
  std::thread([&] {
    ZSynchronizerGuard busy(plugin.processingLock);
    std::thread([&] {
      for (int i = 0; i < 4; i++) process();  // fades out
      EXPECT_EQ(process(), 0) << "busy";
      // In adding mode, silence leaves the host's 1 in both channels, which makes 2.
      EXPECT_EQ(process(false), 2) << "adds nothing";
    }).join();
  }).join();
  // Even the blocks that faded out were made without the effect, whose settings may be half
  // changed at that time.
  EXPECT_EQ(plugin.calls, 0);
}

// A block that came while settings are replaced would be a hole in the sound.
TEST(AudioPlugin, SettingsAreReplacedRightBehindABlock) {
  TestPlugin plugin;
  plugin.InitProcessing();
  const auto countBlocks = [&] {
    // The player counts while it holds this lock, so the number is never read in the middle of a
    // block.
    const ZSynchronizerGuard hold(plugin.processingLock);
    return plugin.calls;
  };
  std::atomic<bool> isOver = false;
  std::thread player([&] {
    TestBlock in(Frames), out(Frames);
    Fill(out[0], 0);
    while (!isOver) {
      plugin.ProcessHostBlock(in, out, Frames);
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
  });
  constexpr int Gaps = 10;
  int behindBlocks = 0;
  // Waits for a block that has not been seen yet and then asks for a gap. If the count has grown
  // once the gap is granted, the gap was held back until one more block had passed.
  for (int i = 0, before = 0; i < Gaps; i++) {
    while (countBlocks() == before) std::this_thread::yield();
    before = countBlocks();
    // The second gap lies within the first on the same thread. It must be granted at once, as no
    // block can come while the first is held.
    const ZAudioPlugin::BlockGap gap(plugin), within(plugin);
    if (plugin.calls > before) behindBlocks++;
  }
  isOver = true;
  player.join();
  // Half is enough, because when the threads get to run is not certain.
  EXPECT_GE(behindBlocks, Gaps / 2);
}

TEST(AudioPlugin, KeepsFailuresFromTheHost) {
  TestPlugin plugin;
  plugin.InitProcessing();
  TestBlock in(Frames), out(Frames);
  Fill(in[0], 1);
  out[0], out[1];
  plugin.effect = [](const float* const*, float* const*, int) { throw std::runtime_error("effect"); };
  plugin.ProcessHostBlock(in, out, Frames);
  EXPECT_EQ(out[0][5], 0);

  // The next block works: no lock was left behind. Nothing but numbers goes in and out.
  in[0][3] = std::numeric_limits<float>::quiet_NaN();
  in[0][4] = std::numeric_limits<float>::infinity();
  // Writes 9 where it was given something that is not a number, and divides by zero at sample 7.
  // The checks below thus cover both directions: the input is cleaned before the effect, the
  // output after it.
  plugin.effect = [](const float* const* inputs, float* const* outputs, int frames) {
    for (int i = 0; i < frames; i++)
      outputs[0][i] = std::isfinite(inputs[0][i]) ? 1 / (inputs[0][i] - inputs[0][7]) : 9;
  };
  // The thread that met the exception might take a forgotten lock a second time without trouble.
  // Another thread would find it taken and give silence.
  std::thread([&] { plugin.ProcessHostBlock(in, out, Frames); }).join();
  EXPECT_NE(out[0][3], 9);
  EXPECT_NE(out[0][5], 0);
  for (float sample : out[0]) EXPECT_TRUE(std::isfinite(sample));
}

TEST(AudioPlugin, BypassesWithItsLatency) {
  TestPlugin plugin;
  Double(plugin);
  plugin.effectLatency = 3;
  plugin.InitProcessing();
  EXPECT_EQ(plugin.GetLatencySamples(), 3);
  TestBlock in(Frames), out(Frames);
  Fill(in[0], 1);
  Fill(in[1], 50);
  out[0], out[1];
  plugin.ProcessHostBlock(in, out, Frames);
  plugin.SetBypass(true);
  // The crossfade has to be over, and the delay filled with the same block, before samples can be
  // compared exactly.
  for (int i = 0; i < 5; i++) plugin.ProcessHostBlock(in, out, Frames);  // fades over
  plugin.calls = 0;
  plugin.ProcessHostBlock(in, out, Frames);
  auto expected = Delayed(in[0], 3);
  // The same input is repeated, so the three delayed samples at the start are the last three of an
  // identical block.
  std::copy_n(in[0].end() - 3, 3, expected.begin());  // the end of the block before
  EXPECT_EQ(out[0], expected) << "bit for bit";
  // Starting a new sound must empty the bypass delay, so its first three samples are silence this
  // time.
  plugin.BeginSound();
  plugin.InitProcessing();
  plugin.ProcessHostBlock(in, out, Frames);
  EXPECT_EQ(out[0], Delayed(in[0], 3)) << "nothing is left of the sound before";
  // Counted since before the last fully bypassed block: during a bypass the effect gets no work,
  // also after a new preparation.
  EXPECT_EQ(plugin.calls, 0);
}

TEST(AudioPlugin, ABypassedSoundOutlastsAChangeOfLatency) {
  TestPlugin plugin;
  // 1000 frames take nearly 16 blocks of 64 to come through the delay, so the level is checked
  // from block 21 on.
  plugin.effectLatency = 1000;
  plugin.SetBypass(true);
  plugin.InitProcessing();
  TestBlock in(Frames), out(Frames);
  std::ranges::fill(in[0], 0.25f);
  out[0], out[1];
  for (int block = 0; block < 100; block++) {
    // First a shorter and later a longer latency. The longer one needs older input than the delay
    // was asked for before, and a hole there would pull the minimum below 0.25.
    if (block == 40) plugin.effectLatency = 900, plugin.InitProcessing();
    if (block == 70) plugin.effectLatency = 1100, plugin.InitProcessing();
    plugin.ProcessHostBlock(in, out, Frames);
    if (block <= 20) continue;
    ASSERT_NEAR(*std::ranges::min_element(out[0]), 0.25f, 1e-3) << block;
  }
}

TEST(AudioPlugin, InterruptsItsSoundWithoutAClick) {
  for (const auto& [factor, highQuality] : {std::pair(1, true), std::pair(2, true), std::pair(4, false)}) {
    TestPlugin plugin;
    Double(plugin);
    plugin.WishUpsamplingFactor(factor);
    plugin.highQualityUpsampling = highQuality;
    TestBlock in(Frames), out(Frames);
    for (int c : {0, 1}) std::fill(in[c].begin(), in[c].end(), 0.25f), out[c];
    // Starts at 0.5, the doubled input, so without up-sampling the very first sample would show a
    // fade-in as a step.
    float last = 0.5f, steepest = 0;
    const auto play = [&] {
      for (int block = 0; block < 40; block++) {
        plugin.ProcessHostBlock(in, out, Frames);
        // The exchange remembers this sample and gives back the one before it, also across the
        // border of two blocks.
        for (float sample : out[1]) steepest = std::max(steepest, std::abs(sample - std::exchange(last, sample)));
      }
      return last;
    };

    plugin.InitProcessing();
    EXPECT_NEAR(play(), 0.5, 1e-4);
    if (factor == 1) {
      EXPECT_LT(steepest, 1e-6) << "a new sound begins at once";
    }
    // With up-sampling the first sound rises while the filters fill. That is not an interruption,
    // so the measurement starts anew.
    steepest = 0;
    plugin.SetBypass(true);
    // Exactly equal: after the fade the bypassed input comes through without any arithmetic that
    // would change it.
    EXPECT_EQ(play(), 0.25f);
    plugin.SetBypass(false);
    EXPECT_NEAR(play(), 0.5, 1e-4);
    {
      // Held by this thread while another plays: the sound has to fade to silence and come back
      // afterwards without a jump.
      ZSynchronizerGuard busy(plugin.processingLock);
      std::thread([&] { EXPECT_EQ(play(), 0); }).join();
    }
    EXPECT_NEAR(play(), 0.5, 1e-4);
    plugin.InitProcessing();
    EXPECT_NEAR(play(), 0.5, 1e-4);
    plugin.SetUpsamplingFactor(1);
    EXPECT_NEAR(play(), 0.5, 1e-4);
    // A hard switch between processed and bypassed sound would be a step of 0.25, and one to
    // silence 0.5.
    EXPECT_LT(steepest, 0.005) << factor;
  }
}

// Until the filters of the up-sampling have filled up, the bypassed sound stays.
TEST(AudioPlugin, TheEndOfABypassComesAsSoonInLongBlocks) {
  // The same 8192 frames come once as 128 blocks and once as two. If the bypass could end only at
  // a block's border, the long blocks would lose far more of the processed sound.
  for (const int frames : {64, 4096}) {
    TestPlugin plugin;
    Double(plugin);
    plugin.WishUpsamplingFactor(2);
    plugin.SetMaxBlockSize(frames);
    plugin.SetBypass(true);
    plugin.InitProcessing();
    TestBlock in(frames), out(frames);
    std::ranges::fill(in[0], 0.25f);
    out[0], out[1];
    for (int done = 0; done < 8192; done += frames) plugin.ProcessHostBlock(in, out, frames);
    plugin.SetBypass(false);
    int heard = 0;
    for (int done = 0; done < 8192; done += frames) {
      plugin.ProcessHostBlock(in, out, frames);
      heard += std::ranges::count_if(out[0], [](float sample) { return sample > 0.49f; });
    }
    // A sample above 0.49 is processed, as the bypassed one is 0.25. At most 30 ms may pass first,
    // 1323 frames at 44100 Hz, so more than 6869 must be heard.
    EXPECT_GT(heard, 8192 - 0.03 * 44100) << frames;
  }
}

TEST(AudioPlugin, ProcessesTheChannelsOfItsMode) {
  TestBlock in(Frames);
  Fill(in[0], 1);
  Fill(in[1], 100);
  const auto left = in[0], right = in[1];
  std::vector<float> mid(Frames), side(Frames);
  // Left is mid plus side and right is mid minus side. The first samples, 0.01 and 1.00, give
  // 0.505 and -0.495.
  for (int i = 0; i < Frames; i++) {
    mid[i] = (left[i] + right[i]) / 2;
    side[i] = (left[i] - right[i]) / 2;
  }
  const auto mix = [](std::vector<float> a, const std::vector<float>& b, float gain) {
    for (size_t i = 0; i < a.size(); i++) a[i] += b[i] * gain;
    return a;
  };
  struct {
    ZChannelMode mode;
    int channels;
    // The expected sound with a latency of 4. A channel that is processed is doubled without a
    // delay, as the effect has none in truth; the part that passes it by comes 4 frames late. In
    // the mode Mono the mid is doubled and the side passes, in Stereo it is the other way round.
    std::vector<float> left, right;  // with an effect that doubles
  } cases[] = {
      {ZChannelMode::LeftRight, 2, Times(left, 2), Times(right, 2)},
      {ZChannelMode::Left, 1, Times(left, 2), Delayed(right, 4)},
      {ZChannelMode::Right, 1, Delayed(left, 4), Times(right, 2)},
      {ZChannelMode::Mono, 1, mix(Times(mid, 2), Delayed(side, 4), 1), mix(Times(mid, 2), Delayed(side, 4), -1)},
      {ZChannelMode::Stereo, 1, mix(Delayed(mid, 4), side, 2), mix(Delayed(mid, 4), side, -2)},
      {ZChannelMode::MonoStereo, 2, Times(left, 2), Times(right, 2)},
      {ZChannelMode::LeftRightNegative, 2, Times(left, 2), Times(right, -2)},
      {ZChannelMode::Surround, 2, Times(left, 2), Times(right, 2)},
  };
  for (auto& c : cases) {
    TestPlugin plugin;
    Double(plugin);
    plugin.effectLatency = 4;  // it claims to: what passes it by is delayed
    plugin.channelMode = c.mode;
    plugin.InitProcessing();
    TestBlock out(Frames);
    out[0], out[1];
    plugin.ProcessHostBlock(in, out, Frames);
    const std::string name = EnumText(c.mode).ToUTF8();
    EXPECT_EQ(plugin.channels, c.channels) << name;
    ExpectNear(out[0], c.left, name.c_str());
    ExpectNear(out[1], c.right, name.c_str());

    // One buffer for both channels is no reason to leave one out.
    const float* same[] = {in[0].data(), in[0].data()};
    plugin.ProcessHostBlock(same, out, Frames);
    EXPECT_NE(out[1][Frames - 1], 0) << name;
  }
}

// A key that is equal on both sides would be silence in the mode "Side".
TEST(AudioPlugin, ASideChainIsStereoAlsoWhenOneChannelIsProcessed) {
  using enum ZChannelMode;
  for (const int hostChannels : {1, 2})
    for (const int factor : {1, 2})
      for (const ZChannelMode mode : {Left, Right, Mono, Stereo, LeftRight}) {
        TestPlugin plugin(2);
        plugin.channelMode = mode;
        plugin.highQualityUpsampling = false;
        plugin.WishUpsamplingFactor(factor);
        plugin.SetProcessingFormat(hostChannels, hostChannels);
        plugin.InitProcessing();
        float left = 0, right = 0;
        plugin.effect = [&](const float* const* inputs, float* const*, int frames) {
          left = inputs[8][frames - 1];
          // The pointer to the right side-chain channel may be null; the 0 then fails the check
          // for 0.9.
          right = inputs[8 + 1] ? inputs[8 + 1][frames - 1] : 0;
        };
        // Long enough for the up-sampling filters to settle before the last frame, which is the
        // one that is read.
        TestBlock in(4096), out(4096);
        // The main channels get other values than the side-chain, 0 and 0.1 against 0.8 and 0.9,
        // so a mix-up would show.
        for (int slot : {0, 1, 8, 9}) std::ranges::fill(in[slot], 0.1f * static_cast<float>(slot));
        out[0], out[1];
        plugin.ProcessHostBlock(in, out, 4096);
        EXPECT_NEAR(left, 0.8, 1e-3) << EnumText(mode).ToUTF8() << hostChannels << factor;
        EXPECT_NEAR(right, 0.9, 1e-3) << EnumText(mode).ToUTF8() << hostChannels << factor;
      }
}

TEST(AudioPlugin, ProcessesTheChosenSurroundChannels) {
  struct {
    int hostChannels;
    std::vector<int> chosen;
    int channels;
  } cases[] = {{6, {1, 2, 7}, 2}, {8, {0, 1, 2, 3, 4, 5, 6, 7}, 8}, {8, {}, 0}, {2, {0}, 1}};
  for (auto& c : cases) {
    TestPlugin plugin(2, true);
    Double(plugin);
    plugin.effectLatency = 2;
    plugin.channelMode = ZChannelMode::Surround;
    // Clears what is chosen by default, so only the channels of the case count.
    for (auto& channel : plugin.surroundChannels) channel = false;
    for (int channel : c.chosen) plugin.surroundChannels[channel] = true;
    plugin.SetProcessingFormat(c.hostChannels, c.hostChannels);
    plugin.InitProcessing();
    TestBlock in(Frames), out(Frames);
    for (int channel = 0; channel < c.hostChannels; channel++) {
      Fill(in[channel], channel * 100);
      out[channel];
    }
    plugin.ProcessHostBlock(in, out, Frames);
    EXPECT_EQ(plugin.channels, c.channels);
    EXPECT_EQ(plugin.calls, c.channels > 0);
    // Channels that were not chosen still come out, delayed by the latency the effect claims, to
    // stay in step with the others.
    for (int channel = 0; channel < c.hostChannels; channel++)
      ExpectNear(out[channel], plugin.surroundChannels[channel] ? Times(in[channel], 2) : Delayed(in[channel], 2));
  }
}

TEST(AudioPlugin, CutsBlocks) {
  struct {
    const char* what;
    int frames, hostMaximum, limit;
    // What the effect should be given. The smaller of the host's maximum and the effect's limit
    // cuts the block, and the rest comes last: 300 at 128 is 128, 128 and 44. A limit of 0 is no
    // usable length, and pieces of 256 are taken instead.
    std::vector<int> blocks;
  } cases[] = {
      {"whole", 1000, 1024, 0x7FFFFFFF, {1000}},
      {"longer than announced", 300, 128, 0x7FFFFFFF, {128, 128, 44}},
      {"limited by the effect", 70, 1024, 32, {32, 32, 6}},
      {"bad limit", 300, 1024, 0, {256, 44}},
      {"no frames", 0, 1024, 32, {0}},
  };
  for (auto& c : cases) {
    TestPlugin plugin;
    plugin.SetMaxBlockSize(c.hostMaximum);
    plugin.maximumSubBlock = c.limit;
    plugin.InitProcessing();
    // At 60 beats a minute one beat is one second, so the position grows by frames / 44100.
    plugin.time.tempo = 60;
    plugin.time.position = 8;
    TestBlock in(c.frames), out(c.frames);
    Fill(in[0], 1);
    out[0], out[1];
    float sample = 0;  // a block without frames still has buffers
    const float* noInputs[] = {&sample, &sample};
    // With no frames the pointers must still be valid. The effect is called once all the same,
    // with a length of 0.
    float* noOutputs[] = {&sample, &sample};
    if (c.frames > 0)
      plugin.ProcessHostBlock(in, out, c.frames);
    else
      plugin.ProcessHostBlock(noInputs, noOutputs, 0);
    ASSERT_EQ(plugin.calls, static_cast<int>(c.blocks.size())) << c.what;
    int start = 0;
    for (int i = 0; i < plugin.calls; i++) {
      EXPECT_EQ(plugin.blocks[i], c.blocks[i]) << c.what;
      // Each piece gets the time of its own start: the third of 128, 128 and 44 is at 8 + 256 /
      // 44100.
      EXPECT_NEAR(plugin.positions[i], 8 + start / 44100.0, 1e-12) << c.what;
      start += c.blocks[i];
    }
    // The host's time is put back after the pieces, so it does not drift by the length of the
    // block.
    EXPECT_EQ(plugin.time.position, 8);
    ExpectNear(out[0], in[0], c.what);
  }
}

// Up-sampling brings the sound later to the effect; what the host has sent for it waits.
TEST(AudioPlugin, HostsChangeSwitchesWithinABlock) {
  // The delay is counted in frames at the effect's rate. Twice up-sampled, host frame 1300 is the
  // effect's frame 2 * 1300 + 768 = 3368.
  for (const auto& [factor, delay] : {std::pair(1, 0), {2, 768}})
    for (const int frames : {64, 1024}) {
      TestPlugin plugin;
      ZParameterRecord record;
      record.kind = ZParameterKind::Boolean;
      record.name = "Switch";
      CreateCustomParameter(plugin, record, "", 0);
      plugin.UpdateAutomationAdapters();
      plugin.time.tempo = 60;
      plugin.SetUpsamplingFactor(factor);
      plugin.InitProcessing();
      int done = 0, changed = -1;
      double position = 0;
      plugin.effect = [&](const float* const*, float* const*, int count) {
        // Remembers only the first piece in which the switch is on; `done` is then the number of
        // frames the effect got before it.
        if (changed < 0 && record.IsOn()) changed = done, position = plugin.time.position;
        done += count;
      };
      TestBlock block(frames);
      block[0], block[1];
      for (int start = 0; start < 3072; start += frames) {
        plugin.time.position = start / 44100.0;
        // Sent with the one block that contains frame 1300: at offset 20 in the block from 1280,
        // or at 276 in the one from 1024.
        if (start <= 1300 && start + frames > 1300) plugin.SetParameterAt(1300 - start, 0, 1);
        plugin.ProcessHostBlock(block, block, frames);
      }
      EXPECT_EQ(changed, 1300 * factor + delay) << frames;
      // The song position belongs to the host's frame, so the delay of the up-sampling must not
      // show in it.
      EXPECT_NEAR(position, 1300 / 44100.0, 1e-9) << frames;
    }
}

// Exports have long blocks, and must sound as what was heard.
TEST(AudioPlugin, ParametersFollowTheHostsLinesInAllBlocks) {
  // The line a host would draw: 0 up to frame 1000, up to 1 at 5000, down to 0.25 at 8000 and
  // level from there. Its slope is at most 1 / 4000 per frame.
  const auto draw = [](double frame) {
    return frame < 5000 ? std::max(frame - 1000, 0.0) / 4000 : std::max(1 - (frame - 5000) / 4000, 0.25);
  };
  for (const auto& [factor, delay] : {std::pair(1, 0), {2, 768}})
    for (const std::vector<int>& blocks : {std::vector{16}, {100}, {4096}, {64, 2048, 500}}) {
      SCOPED_TRACE(testing::Message() << factor << "x, blocks of " << blocks[0]);
      TestPlugin plugin;
      ZParameterRecord record = MakeNumberParameter("Gain", "", "", 0, 1, 0);
      record.smoothed = true;
      CreateCustomParameter(plugin, record, "", 0);
      plugin.UpdateAutomationAdapters();
      plugin.SetMaxBlockSize(4096);
      plugin.SetUpsamplingFactor(factor);
      plugin.InitProcessing();
      int done = 0;
      double largest = 0;
      plugin.effect = [&](const float* const*, float* const*, int count) {
        // Compares the value the record has during a step with the line at each frame of that
        // step. The effect's frames are first turned into the host's by taking off the delay and
        // dividing by the factor.
        for (const int end = done + count; done < end; done++)
          largest = std::max(largest, std::abs(record.Current() - draw(double(done - delay) / factor)));
      };
      const auto process = [&](int frames) {
        TestBlock block(frames);
        block[0], block[1];
        plugin.ProcessHostBlock(block, block, frames);
      };
      int start = 0;
      for (int i = 0; start < 12000; i++) {
        const int frames = blocks[i % blocks.size()];
        if (i % 2) plugin.SetParameterAt(0, 0, draw(start));  // some hosts repeat where the last block has ended
        // The line's corners within the block, and its last frame, in ascending order. A block
        // thus says where it ends up, and the plug-in has to draw what lies between.
        for (const int corner : {1000, 5000, 8000, start + frames - 1})
          if (corner > start && corner < start + frames) plugin.SetParameterAt(corner - start, 0, draw(corner));
        process(frames);
        start += frames;
      }
      // 18 frames at the steepest slope: the value may lag behind or run ahead of the line by no
      // more, however long the host's blocks are.
      EXPECT_LT(largest, 18 / 4000.0);

      // A single value does not overtake the line before it.
      plugin.effect = nullptr;
      plugin.SetParameterAt(0, 0, 0.75);
      // Three blocks are more than the delay and the rest of the line need, so the single value
      // has to be reached exactly.
      for (int i = 0; i < 3; i++) process(1024);
      EXPECT_EQ(record.Current(), 0.75);
    }
}

// With each block, many hosts repeat the value of a lane that stands still. Short steps would only take time.
TEST(AudioPlugin, ARepeatedValueDoesNotCutTheBlock) {
  TestPlugin plugin;
  ZParameterRecord record = MakeNumberParameter("Gain", "", "", -12, 12, 0);
  record.smoothed = true;
  CreateCustomParameter(plugin, record, "", 0);
  plugin.UpdateAutomationAdapters();
  plugin.InitProcessing();
  int steps = 0;
  plugin.effect = [&](const float* const*, float* const*, int) { steps++; };
  TestBlock block(Frames);
  block[0], block[1];
  for (int i = 0; i < 4; i++) {
    plugin.SetParameterAt(Frames - 1, 0, 0.3);
    steps = 0;
    plugin.ProcessHostBlock(block, block, Frames);
    // The first 0.3 is a change from the middle and does cut the block. The later ones repeat what
    // is there already and must leave one call for the whole block.
    EXPECT_EQ(steps == 1, i > 0) << i;
  }
}

TEST(AudioPlugin, HostsBypassWithinABlock) {
  TestPlugin plugin;
  Double(plugin);
  plugin.InitProcessing();
  TestBlock in(1024), out(1024);
  std::ranges::fill(in[0], 0.25f);
  out[0], out[1];
  plugin.SetBypassAt(500, true);
  plugin.ProcessHostBlock(in, out, 1024);
  // The frame of the switch itself is still the processed sound, as the fade starts there. Soon
  // after, it is on its way to the bypassed 0.25, which it reaches within the block.
  EXPECT_EQ(out[0][500], 0.5f);
  EXPECT_LT(out[0][520], 0.5f);
  EXPECT_EQ(out[0][1023], 0.25f);
}

TEST(AudioPlugin, BypassThatEndsWithinABlockLeavesTheSongInItsPlace) {
  TestPlugin plugin;
  plugin.time.valid = true;
  plugin.time.tempo = 60;
  // Set before the sound begins, so the plug-in starts bypassed and the effect's first call is the
  // one after the bypass ends.
  plugin.SetBypassAt(0, true);
  plugin.InitProcessing();
  TestBlock block(1024);
  block[0], block[1];
  plugin.SetBypassAt(500, false);
  plugin.ProcessHostBlock(block, block, 1024);
  ASSERT_GT(plugin.calls, 0);
  // The effect starts at frame 500 and must be told the time of that frame, not that of the
  // block's start.
  EXPECT_NEAR(plugin.positions[0], 500 / 44100.0, 1e-9);
}

TEST(AudioPlugin, RampsSmoothedParameters) {
  TestPlugin plugin;
  ZParameterRecord record = MakeNumberParameter("Gain", "", "", 0, 1, 0.2);
  record.smoothed = true;
  CreateCustomParameter(plugin, record, "", 0);
  plugin.UpdateAutomationAdapters();
  plugin.InitProcessing();
  std::vector<double> heard;
  // Notes the value once for each piece the block is cut into, so the list shows both the steps
  // and their number.
  plugin.effect = [&](const float* const*, float* const*, int) { heard.push_back(record.Current()); };
  const auto process = [&](int frames) {
    TestBlock in(frames), out(frames);
    in[0], out[0], out[1];
    heard.clear();
    plugin.ProcessHostBlock(in, out, frames);
    return heard;
  };
  const auto expect = [](const std::vector<double>& values, const std::vector<double>& expected, const char* what) {
    ASSERT_EQ(values.size(), expected.size()) << what;
    for (size_t i = 0; i < values.size(); i++) EXPECT_NEAR(values[i], expected[i], 1e-9) << what << i;
  };

  plugin.SetParameter(0, 0.1);
  expect(process(1024), {0.1}, "the first block takes what it finds");
  plugin.SetParameter(0, 0.2);
  expect(process(100), {0.2}, "a short block");
  plugin.SetParameter(0, 0.6);
  // 1024 frames are four steps of 256 here. From 0.2 to 0.6 each adds 0.1, and the target itself
  // is reached only as the next block begins.
  expect(process(1024), {0.2, 0.3, 0.4, 0.5}, "a ramp from the short block's value");
  EXPECT_EQ(plugin.updates, 5);
  expect(process(1024), {0.6}, "its end");

  // A change during the ramp is where the next one goes.
  plugin.SetParameter(0, 0.2);
  plugin.effect = [&](const float* const*, float* const*, int) {
    // Set during each step, yet the ramp that is under way keeps its target 0.2. Only the next
    // block heads for 1, in steps of 0.2.
    plugin.SetParameter(0, 1);
    heard.push_back(record.Current());
  };
  expect(process(1024), {0.6, 0.5, 0.4, 0.3}, "down");
  expect(process(1024), {0.2, 0.4, 0.6, 0.8}, "up again");

  // A modulator's value counts at once, also in the middle of a ramp.
  plugin.SetParameter(0, 0);
  plugin.effect = [&](const float* const*, float* const*, int) {
    heard.push_back(record.Current());
    // On the way from 1 to 0 the first two steps are 1 and 0.75. The driven 0.9 then replaces the
    // rest of the ramp.
    if (heard.size() == 2) plugin.DriveParameter(0, 0.9);
  };
  expect(process(1024), {1, 0.75, 0.9, 0.9}, "driven");
  expect(process(1024), {0.9}, "and not ramped after it");
  plugin.SetParameter(0, 0.1);
  // Without this the next block would ramp from 0.9 to 0.1, and settings just loaded would glide
  // in.
  plugin.ResetInterpolation();
  plugin.effect = [&](const float* const*, float* const*, int) { heard.push_back(record.Current()); };
  expect(process(1024), {0.1}, "after a state was loaded");

  plugin.SetBypassAt(0, true);
  process(1024);
  plugin.SetParameter(0, 0.2);
  // Played while bypassed, so that 0.2 is taken over silently. When the effect returns it must
  // begin there and not ramp from 0.1.
  process(1024);
  plugin.SetBypassAt(0, false);
  expect(process(1024), {0.2}, "what was set during a bypass");
}

TEST(AudioPlugin, ReadsARampedParameterOnlyWhenItHasChanged) {
  // Counts how often its value is asked for. GetStorage hands out the number itself, so the
  // plug-in can see a change without a call, and an idle parameter should cost no reads.
  struct Counting final : AutomationAdapter {
    void SetValue(int, double next, bool) override { value = next; }
    double GetValue(int) const override { return reads++, value.Get(); }
    bool IsInterpolated(int) const override { return true; }
    void SetRamp(int, double next) override { steps.push_back(next); }
    const ZRelaxed<double>* GetStorage(int) const override { return &value; }
    ZRelaxed<double> value{0.25};
    mutable int reads = 0;
    std::vector<double> steps;
  } parameter;
  TestPlugin plugin;
  plugin.AddAutomationAdapter(parameter);
  plugin.UpdateAutomationAdapters();
  plugin.InitProcessing();
  using Steps = std::vector<double>;
  const auto process = [&](int frames) {
    TestBlock in(frames), out(frames);
    in[0], out[0], out[1];
    parameter.reads = 0;
    plugin.ProcessHostBlock(in, out, frames);
    // Hands over the steps of this block and leaves the list empty for the next.
    return std::exchange(parameter.steps, {});
  };

  process(16);
  process(16);
  EXPECT_EQ(parameter.reads, 0);

  // Editors and presets write the number itself, and tell nobody.
  parameter.value = 0.75;
  // 512 frames make two steps: from 0.25 to 0.75 they are 0.25 and 0.5.
  EXPECT_EQ(process(512), (Steps{0.25, 0.5}));
  parameter.value = 0.25;
  EXPECT_EQ(process(512), (Steps{0.75, 0.5}));
  // The first of these blocks arrives at 0.25 and the second has nothing to do. The count is
  // cleared for each block, so the check is about the second alone.
  process(512);
  process(512);
  EXPECT_EQ(parameter.reads, 0);

  // A modulator moves the start of the next ramp, even when the number is back before the next block.
  plugin.effect = [&](const float* const*, float* const*, int) { plugin.DriveParameter(0, 0.75); };
  process(16);
  plugin.effect = nullptr;
  parameter.value = 0.25;
  EXPECT_EQ(process(512), (Steps{0.75, 0.5}));
}

TEST(AudioPlugin, PreparesOnlyWhenItMust) {
  TestPlugin plugin;
  plugin.SetHostSampleRate(48000);
  EXPECT_EQ(plugin.preparedRate, 0);
  plugin.SetProcessingFormat(2, 2);
  EXPECT_EQ(plugin.preparedRate, 0) << "InitProcessing has not been called";
  plugin.InitProcessing();
  EXPECT_EQ(plugin.preparedRate, 48000);
  // Serves as a mark: any new preparation would overwrite the 0.
  plugin.preparedRate = 0;
  // Fewer host inputs, and a factor that is already in use, change nothing for the effect. The
  // next call changes the outputs, and with them the number of channels.
  plugin.SetProcessingFormat(1, 2);
  plugin.SetUpsamplingFactor(1);
  EXPECT_EQ(plugin.preparedRate, 0);
  plugin.SetProcessingFormat(1, 1);
  EXPECT_EQ(plugin.preparedRate, 48000);
  EXPECT_EQ(plugin.channels, 1);
  // Not a number is refused, and the rate set before stays.
  plugin.SetHostSampleRate(NAN);
  EXPECT_EQ(plugin.GetHostSampleRate(), 48000);
  plugin.SetHostSampleRate(1e14);  // buffers of some seconds must still have a length
  // 100 seconds of sound must still have a length that fits into an int.
  EXPECT_LE(plugin.GetHostSampleRate() * 100, INT_MAX);
}

TEST(AudioPlugin, IsUsedByManyThreads) {
  TestPlugin plugin(2);
  ZParameterRecord record = MakeNumberParameter("Gain", "", "", 0, 1, 0);
  record.smoothed = true;
  CreateCustomParameter(plugin, record, "", 0);
  plugin.UpdateAutomationAdapters();
  plugin.InitProcessing();

  std::atomic<bool> done{false};
  std::thread host([&] {
    for (int i = 0; !done; i++) {
      plugin.SetParameter(0, i % 10 / 10.0);
      plugin.SetBypass(i % 7 == 0);
      plugin.GetParameterValueName(0);
      plugin.GetLatencySamples();
    }
  });
  std::thread editor([&] {
    for (int i = 0; !done; i++) {
      // Changes what blocks depend on while they are played. Modes, formats and factors have
      // cycles of different lengths, so many combinations come up.
      plugin.channelMode = static_cast<ZChannelMode>(i % 8);
      plugin.gainCompensation = i % 3 == 0;
      plugin.SetUpsamplingFactor(1 + i % 3);
      plugin.SetProcessingFormat(1 + i % 2, 1 + i % 2);
      plugin.UpdateEditors();
    }
  });
  TestBlock in(700), out(700);
  for (int channel : {0, 1}) {
    Fill(in[channel], 1);
    out[channel];
  }
  int sounding = 0;
  // Blocks are silent while the plug-in is being prepared. The loop goes on beyond 2000 until at
  // least one has sounded, or the test would prove little.
  for (int i = 0; i < 2000 || sounding == 0; i++) {
    plugin.ProcessHostBlock(in, out, 700);
    sounding += out[0][699] != 0;
    for (float sample : out[1]) ASSERT_TRUE(std::isfinite(sample));
  }
  done = true;
  host.join();
  editor.join();
}

TEST(AudioPlugin, CompensatesAGeneratorToAFixedLoudness) {
  TestPlugin plugin(0);
  plugin.gainCompensation = true;
  plugin.effect = [](const float* const*, float* const* outputs, int frames) {
    // Ten whole periods in a block of 1000, so the sine goes on without a jump from block to
    // block.
    for (int i = 0; i < frames; i++) outputs[0][i] = outputs[1][i] = static_cast<float>(std::sin(2 * M_PI * i / 100));
  };
  ASSERT_TRUE(plugin.InitProcessing());
  TestBlock block(1000);
  for (int slot : {0, 1}) block[slot];
  for (int i = 0; i < 30; i++) plugin.ProcessHostBlock(nullptr, block, 1000);
  // The mean square of a full sine is 0.5 and the fixed loudness aimed at is 0.05, so the gain is
  // the root of 0.1, about 0.316. The thirty blocks before give it time to settle.
  EXPECT_NEAR(plugin.GetCompensationGain(), std::sqrt(0.05 / 0.5), 0.005);
}
