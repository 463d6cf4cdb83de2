// The road of a block through the built library: what its settings promise, measured in the sound. The audio thread
// does nothing forbidden on any of it.

#include <fstream>
#include <thread>

#include "tests/built/built_plugin.h"
#include "tests/dsp/signals.h"
#include "tests/support/audio_thread_guard.h"

namespace {

constexpr int Rate = 48000, Block = 480;

struct Road : testing::Test {
  /// A plug-in with these settings, and `gain` dB at 1 kHz.
  void Open(const std::string& attributes, double gain = 0, double rate = Rate) {
    plugin = ZLoadedPlugin::Open(BuiltLibrary());
    plugin->Prepare(rate, Block);
    // x is the logarithm of the frequency: 3 stands for 1000 Hz.
    const std::string state = "<settings " + attributes + "><Graph><point x=\"3\" q=\"1\" type=\"Peak\" y=\"" +
                              std::to_string(gain) + "\"/></Graph></settings>";
    ASSERT_TRUE(plugin->LoadState({reinterpret_cast<const uint8_t*>(state.data()), state.size()}));
  }
  void Play(const Channels& in, Channels& out, int block = Block) {
    const int frames = static_cast<int>(in.samples[0].size());
    // The pointers are gathered before the guard starts, since filling these vectors allocates
    // memory, which would be blamed on the plug-in.
    std::vector<std::vector<float*>> from, to;
    for (int at = 0; at < frames; at += block) from.push_back(in.From(at)), to.push_back(out.From(at));
    std::string forbidden;
    {
      // Its scope covers the calls of Process alone and ends before `forbidden` is read.
      AudioThreadGuard guard(forbidden, 2);
      for (size_t i = 0; i < from.size(); i++)
        plugin->Process(from[i].data(), to[i].data(), std::min(block, frames - static_cast<int>(i) * block));
    }
    if (AudioThreadGuard::IsAvailable()) {
      EXPECT_EQ(forbidden, "");
    }
  }
  // The tone starts at phase 0. At 48000 Hz its period is 48 frames, so a buffer of whole periods
  // can be played twice without a jump.
  static void FillWithTone(Channels& in, float left, float right, double rate = Rate) {
    for (size_t i = 0; i < in.samples[0].size(); i++) {
      const auto tone = static_cast<float>(std::sin(2 * M_PI * 1000 * static_cast<double>(i) / rate));
      in.samples[0][i] = left * tone;
      in.samples[1][i] = right * tone;
    }
  }
  /// Amplitude of the tone in the last `frames`.
  static double Level(const Channels& out, int channel, int frames = Rate / 10) {
    // A sine's mean power is half its squared amplitude. The default 4800 frames are 100 whole
    // periods at 48000 Hz, and taking the end leaves out latency and settling.
    return std::sqrt(2 * out.Power(channel, static_cast<int>(out.samples[0].size()) - frames));
  }

  std::unique_ptr<ZLoadedPlugin> plugin;
};

TEST_F(Road, DelayEqualsReportedLatency) {
  struct {
    double rate;
    const char* settings;
    int latency;
  } cases[] = {{48000, "upsampling=\"1\"", 0},    {48000, "upsampling=\"2\"", 768},
               {48000, "upsampling=\"3\"", 512},  {48000, "upsampling=\"4\"", 384},
               {96000, "upsampling=\"2\"", 768},  {96000, "upsampling=\"3\"", 2048},
               {96000, "upsampling=\"4\"", 1536}, {48000, "upsampling=\"4\" hqupsampling=\"0\"", 0}};
  for (const auto& c : cases) {
    // At 0 dB the band changes nothing, so what is left to see is the delay.
    Open(c.settings, 0, c.rate);
    EXPECT_EQ(plugin->GetLatency(), c.latency) << c.settings;
    Channels in(4, 20000), out(2, 20000);
    FillWithTone(in, 0.5f, 0.25f, c.rate);
    Play(in, out);
    EXPECT_NEAR(Level(out, 0), 0.5, 0.001) << c.settings;
    if (std::string(c.settings).find("hq") != std::string::npos) continue;  // its filters turn the phase
    // The second half only: it lies well beyond the longest latency, 2048, and the start of the
    // sound. The right channel has its own level, so swapped channels would show too.
    for (int i = 10000; i < 20000; i++)
      ASSERT_NEAR(out.samples[1][i], in.samples[1][i - c.latency], 0.001) << c.settings << " at " << i;

    // A bypass is as late, bit for bit.
    Open(std::string(c.settings) + " Bypass=\"1\"", 12, c.rate);
    // The band has 12 dB here, so equality also proves that the filter is left out.
    Play(in, out);
    for (int i = c.latency; i < 20000; i++) ASSERT_EQ(out.samples[0][i], in.samples[0][i - c.latency]) << c.settings;
  }
}

TEST_F(Road, ChannelModesSelectProcessedChannels) {
  const double g = std::pow(10, 0.6);  // 12 dB
  // Mono and Stereo work on half the sum, 0.07, and half the difference, 0.03. Mono gives 3.98 *
  // 0.07 + 0.03 = 0.309 on the left and 0.249 on the right. Stereo turns the right one negative,
  // 0.07 - 0.119, hence the absolute value: a level has no sign.
  const double L = 0.1, R = 0.04, M = (L + R) / 2, S = (L - R) / 2;
  struct {
    const char* mode;
    double left, right;
  } cases[] = {{"Left + Right", g * L, g * R},
               {"Left", g * L, R},
               {"Right", L, g * R},
               {"Mono", g * M + S, g * M - S},
               {"Stereo", M + g * S, std::abs(M - g * S)},
               {"Mono + Stereo", g * L, g * R},
               {"Left + Right (neg)", g * L, g * R},
               {"Surround", g * L, g * R}};  // there are but two channels
  for (const char* factor : {"1", "3"})
    for (const auto& c : cases) {
      Open("upsampling=\"" + std::string(factor) + "\" ChannelMode=\"" + c.mode + "\"", 12);
      Channels in(4, Rate / 2), out(2, Rate / 2);
      FillWithTone(in, L, R);
      Play(in, out);
      EXPECT_NEAR(Level(out, 0), c.left, 0.001) << c.mode << " x" << factor;
      EXPECT_NEAR(Level(out, 1), c.right, 0.001) << c.mode << " x" << factor;
    }
}

TEST_F(Road, GainCompensationMatchesInputLoudness) {
  for (const char* factor : {"1", "2"})
    for (double gain : {-12, 12}) {
      Open("AGC=\"1\" upsampling=\"" + std::string(factor) + "\"", gain);
      // It turns down at once, and up only after a while.
      for (const auto& [seconds, level] : {std::pair(0.3, gain > 0 ? 0.1 : 0.1 * std::pow(10, -0.6)), {1.5, 0.1}}) {
        const auto frames = static_cast<int>(seconds * Rate);
        Channels in(4, frames), out(2, frames);
        FillWithTone(in, 0.1f, 0.1f);
        Play(in, out);
        EXPECT_NEAR(Level(out, 0), level, 0.002) << gain << ", " << seconds << " s";
      }
    }
}

TEST_F(Road, LongBlocksRampAgainstZipperNoise) {
  constexpr int Long = 4800;
  Open("");
  // Open has prepared for 480 frames, and the longer block needs room of its own.
  plugin->Prepare(Rate, Long);
  const int gain = plugin->FindParameter("Band 1 gain");
  Channels in(4, Long), out(2, Long);
  FillWithTone(in, 0.1f, 0.1f);
  // Settles at 0 dB first, so the next block holds the whole way to 12 dB.
  Play(in, out, Long);
  plugin->SetText(gain, "12 dB");
  Play(in, out, Long);
  for (int i = 0; i < Long; i += 480) {
    // 48 frames are one period, enough to find the peak. At frame 480 the glide has covered 480 -
    // 240 frames, which makes 12 * 240 / 4800 = 0.6 dB; a gain set at once would be at 12 dB.
    const double peak = GetPeak(std::span(out.samples[0]).subspan(i, 48));
    const double glided = std::max(i - 0.005 * Rate, 0.0);                   // settings glide 5 ms behind
    EXPECT_NEAR(20 * std::log10(peak / 0.1), 12 * glided / Long, 0.6) << i;  // the filter itself takes its time
  }
}

// Hosts load projects, record and automate from threads of their own.
TEST_F(Road, ChangesWhileItPlays) {
  Open("");
  std::vector<std::vector<uint8_t>> states;
  for (const char* settings :
       {"", "upsampling=\"2\" AGC=\"1\"", "ChannelMode=\"Stereo\" upsampling=\"3\" hqupsampling=\"0\""}) {
    std::string state = std::string("<settings ") + settings + "><LFOs>";
    const char* const modes[] = {"Normal", "Envelope", "MIDI Envelope", "Pitch"};
    const char* const moved[] = {"Gain", "Frequency", "Q", "Dynamics"};
    // One LFO for each mode, each moving another parameter of band 4, so every state loads all
    // four at work.
    for (int i = 0; i < 4; i++) {
      const std::string item = "LFO" + std::to_string(i);
      state += "<" + item + " Enabled=\"1\" Mode=\"" + modes[i] + "\"><Parameter ParameterName=\"Equalizer band 4 - " +
               moved[i] + " 4\"/></" + item + ">";
    }
    state += "</LFOs></settings>";
    states.emplace_back(state.begin(), state.end());
  }
  std::atomic<bool> done{false};
  // This thread decides how long the test lasts: after 60 loads `done` ends the other two loops.
  std::thread project([&] {
    for (size_t i = 0; i < 60; i++) EXPECT_TRUE(plugin->LoadState(states[i % states.size()]));
    done = true;
  });
  std::thread automation([&] {
    for (int i = 0; !done; i++) {
      // Steps of 7 spread the changes over the parameters, with the values 0, 0.25, 0.5, 0.75 and
      // 1 in turn.
      const int index = i * 7 % static_cast<int>(plugin->GetParameters().size());
      plugin->SetValue(index, i % 5 / 4.0);
      plugin->GetText(index);
      plugin->SaveState();
    }
  });
  Channels in(4, Block), out(2, Block);
  in.FillWithNoise();
  for (int i = 0; !done; i++) {
    // Note on in odd rounds, note off in even ones, to give the MIDI envelope something to follow.
    plugin->SendMIDI(0, i & 1 ? 0x90 : 0x80, 60, 100);
    plugin->Process(in.pointers.data(), out.pointers.data(), Block);
    EXPECT_TRUE(out.IsFinite());
  }
  project.join();
  automation.join();
}

TEST_F(Road, SurroundHasEightChannelsOnceTheUserWantsIt) {
  const std::filesystem::path file = GetUserFile("ZPluginConfiguration.xml");
  // Must be written before Open, where the plug-in picks it up, and is removed right after so that
  // other tests don't find it.
  std::ofstream(file) << "<Configuration Surround=\"1\"/>";
  Open("ChannelMode=\"Surround\" SurroundChannelsEnable=\"10111110\"", 12);
  std::filesystem::remove(file);
  // These stop the test on a mismatch, as the buffers below have exactly 16 and 8 channels.
  ASSERT_EQ(plugin->GetInputChannels(), 16);
  ASSERT_EQ(plugin->GetOutputChannels(), 8);
  Channels in(16, Rate / 2), out(8, Rate / 2);
  FillWithTone(in, 0.1f, 0.1f);
  for (int c = 2; c < 8; c++) in.samples[c] = in.samples[0];
  Play(in, out);
  for (int c = 0; c < 8; c++)
    EXPECT_NEAR(20 * std::log10(Level(out, c) / 0.1), c == 1 || c == 7 ? 0 : 12, 0.05) << "channel " << c;
}

}  // namespace
