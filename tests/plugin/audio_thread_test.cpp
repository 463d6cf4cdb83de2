/*
 * Checks that audio processing does nothing a real-time thread must avoid, such as allocating
 * memory or waiting for a lock. The first test proves that the guard reports such actions, so that
 * the second can rely on an empty report after whole blocks. Both are skipped where the guard is
 * unavailable.
 */
#include <gtest/gtest.h>

#include <cstdio>

#include "tests/plugin/test_plugin.h"
#include "tests/support/audio_thread_guard.h"

TEST(AudioThreadGuard, NoticesWhatIsForbidden) {
  if (!AudioThreadGuard::IsAvailable()) GTEST_SKIP();
  ZLock named, other;
  std::string text;
  // The cases share text and must run in this order: the second frees the buffer of 1000
  // characters that the first one left there.
  struct {
    const char* expected;
    std::function<void()> work;
  } cases[] = {
      {"allocates", [&] { text.assign(1000, 'a'); }},
      {"frees", [&] { std::string().swap(text); }},
      {"opens a file", [] { std::fclose(std::fopen("/dev/null", "r")); }},
      {"takes a lock", [&] { ZSynchronizerGuard hold(other); }},
      {"", [&] { ZSynchronizerGuard hold(named); }},
      {"",
       [&] {
         // Trying a lock does not wait, so it is allowed even for a lock that the guard was not
         // told about.
         if (other.TryLock()) other.Unlock();
       }},
  };
  for (auto& c : cases) {
    std::string forbidden;
    {
      AudioThreadGuard guard(forbidden, {&named});
      c.work();
    }
    EXPECT_EQ(forbidden.empty(), !*c.expected) << forbidden;
    // An empty expectation is found at position 0 of any string, so those cases rest on the check
    // above.
    EXPECT_NE(forbidden.find(c.expected), forbidden.npos) << forbidden;
  }
}

TEST(AudioPlugin, BlocksAreRealTimeSafe) {
  if (!AudioThreadGuard::IsAvailable()) GTEST_SKIP();
  for (int factor : {1, 2, 3, 4})
    for (bool highQuality : {true, false})
      for (ZChannelMode mode : {ZChannelMode::LeftRight, ZChannelMode::Stereo, ZChannelMode::Surround}) {
        TestPlugin plugin(2, mode == ZChannelMode::Surround);
        ZParameterRecord record = MakeNumberParameter("Gain", "", "", 0, 1, 0);
        record.smoothed = true;
        CreateCustomParameter(plugin, record, "", 0);
        plugin.UpdateAutomationAdapters();
        plugin.SetMaxBlockSize(512);
        plugin.effectLatency = 100;
        plugin.highQualityUpsampling = highQuality;
        plugin.gainCompensation = true;
        plugin.channelMode = mode;
        plugin.surroundChannels[1] = false;
        plugin.SetUpsamplingFactor(factor);
        ASSERT_TRUE(plugin.InitProcessing());
        TestBlock in(1200), out(1200);
        for (int channel = 0; channel < plugin.GetChannelsPerBus(); channel++)
          in[channel], in[8 + channel], out[channel];

        std::string forbidden;
        {
          AudioThreadGuard guard(forbidden, {&plugin.channelCountLock});
          // The bypass flips after each block, so three of the six blocks run in each state.
          for (int frames : {1, 512, 1200, 0, 37, 1200}) {  // also more than was announced
            plugin.SetParameter(0, frames / 1200.0);
            plugin.ProcessMIDIEvent(0, {0x90, 60, 100});
            plugin.ProcessHostBlock(in, out, frames);
            plugin.SetBypass(!plugin.IsBypassed());
          }
        }
        EXPECT_EQ(forbidden, "") << factor << highQuality << EnumText(mode).ToUTF8();
      }
}
